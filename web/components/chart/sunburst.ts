/*
 * Draws nested nodes as a sunburst, coloured by value along a scale from 0 to 10. The nodes come
 * from the rows or, with bdev set, from the invented examples in the reader's language; without
 * nodes the drawing is empty. The space left under the title decides centre and radius.
 */
import type { ChartOption } from '@/kit/chart/option'
import { sunburstParts } from '@/kit/chart/parts/sunburst'
import { textOf } from '@/lib/format/text'
import { inLanguage } from '@/lib/translated-data'
import { chartView } from './chart-view'
import type { ChartSource, Drawing } from './drawing'
import { freeArea, heightOf, title } from './frame'
import { labelLayout } from './labels'
import { rootNodes, type ChartNode } from './nodes'
import { entries, settingsOf } from './settings'

const defaultColours = ['#2F93C8', '#AEC48F', '#FFDB5C', '#F98862']

/** Nested nodes as rings around each other. */
export function drawSunburst({ config, rows, bdev, width = Infinity }: ChartSource): Drawing {
  const settings = settingsOf(config)
  const data = bdev ? inLanguage(examples) : rootNodes(rows)
  if (!data.length) return {}

  const colours = entries(settings, 'mapcolor').map(({ color }) => textOf(color))
  // This chart has no legend, so a stored one must not take room from the rings.
  const { top } = freeArea({ ...settings, legend: undefined })
  // Never below 0, since the radius comes from it. A height of 400 with 40 taken on top leaves
  // 360: the centre is at 220 and, in a wide chart, the radius is 162.
  const height = Math.max(0, heightOf(settings) - top)
  const option = {
    title: title(settings, width),
    visualMap: {
      type: 'continuous',
      min: 0,
      max: 10,
      itemWidth: 10,
      itemHeight: 80,
      inRange: { color: colours.length ? colours : defaultColours },
    },
    series: [
      {
        type: 'sunburst',
        center: ['50%', top + height / 2],
        radius: [0, Math.min(width, height) * 0.45],
        label: { rotate: 'radial', minAngle: 8 },
        labelLayout,
        data,
      },
    ],
  } as ChartOption
  return { option }
}

const leaf = (name: string, value: number): ChartNode => ({ name, value })

/**
 * Nodes without a value get the sum of their children from the library. 上海 has 15 over children
 * that sum to 13, so part of its arc stays bare outside.
 */
const examples: ChartNode[] = [
  {
    name: '华东',
    children: [
      {
        name: '上海',
        value: 15,
        children: [
          leaf('门店', 2),
          { name: '网店', children: [leaf('自营', 5), leaf('代销', 2)] },
          leaf('批发', 4),
        ],
      },
      {
        name: '杭州',
        value: 10,
        children: [leaf('门店', 5), { ...leaf('网店', 1), itemStyle: { color: 'red' } }],
      },
    ],
  },
  {
    name: '华南',
    children: [{ name: '广州', children: [leaf('门店', 1), leaf('网店', 2)] }, leaf('深圳', 3)],
  },
  {
    name: '华北',
    children: [
      { name: '北京', children: [leaf('门店', 4), leaf('批发', 2)] },
      { name: '天津', children: [leaf('门店', 1)] },
    ],
  },
]

export default chartView(drawSunburst, sunburstParts)
