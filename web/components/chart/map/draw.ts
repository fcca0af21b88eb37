import type { ChartOption } from '@/kit/chart/option'
import { isLight } from '@/kit/chart/parts/map'
import { measured } from '@/lib/format/numbers'
import { textOf } from '@/lib/format/text'
import { asStored, type RowWords } from '@/components/host/row-words'
import type { ChartSource } from '../drawing'
import { readable } from '../frame'
import { labelLayout } from '../labels'
import { rowList } from '../rows'
import { given, group, isOn, number, numberNot0, place, text } from '../settings'
import { regionFinder } from './names'
import type { Region } from './outlines'

const examples = [
  { name: '青岛市', value: 20057.34 },
  { name: '济南市', value: 15477.48 },
]

export interface RegionDrawing {
  option: ChartOption
  points: readonly { name: string; value: unknown }[]
}

/** The parts of a region, coloured by the values of the data set. */
export function drawMap(
  { config, rows, bdev }: ChartSource,
  { map, parts }: Region,
  words: RowWords = asStored,
): RegionDrawing {
  const nameField = textOf(config.namefield)
  const valueField = textOf(config.valuefield)
  const findPart = regionFinder(parts)
  const points = bdev
    ? examples
    : rowList(rows).map((row) => {
        const name = textOf(words(nameField, row[nameField]))
        return { name: findPart(name) ?? name, value: measured(row[valueField]) }
      })
  const labelColour = text(config.labelcolor)
  const fill = text(config.defcolor) ?? '#3E8763'
  const option = {
    title: {
      text: textOf(config.title),
      subtext: textOf(config.subtitle),
      ...given({ left: place(config.titleleft), top: place(config.titletop) }),
      textStyle: given({ color: readable(config.titlecolor) }),
      subtextStyle: given({ color: readable(config.subtitlecolor) }),
    },
    tooltip: {
      trigger: 'item',
      confine: true,
      formatter: text(config.formatter) ?? '{b}<br/>{c}',
    },
    visualMap: scale(
      config,
      points.filter(({ name }) => parts.has(name)),
    ),
    series: [
      {
        type: 'map',
        map,
        // A click is the script's, and leaves a region the colour of its value.
        selectedMode: false,
        // Its own colour is chosen for the map's, and needs no rim.
        label: {
          show: true,
          ...(labelColour ? { color: labelColour, textBorderWidth: 0 } : isLight(fill) && dark),
        },
        labelLayout,
        itemStyle: {
          areaColor: fill,
          borderColor: text(config.bordercolor) ?? '#1dc199',
          borderWidth: 1,
        },
        data: [...points, ...withoutValue(parts, points)],
      },
    ],
    media: isOn(config.showvisulmap) ? [beside, narrow, low] : [],
  } as ChartOption
  return { option, points }
}

/** The theme's names are made for its own map, which is dark on dark pages. */
const dark = { color: '#222b38', textBorderColor: 'rgba(255,255,255,0.85)' }

/** The library would show their missing value as "NaN". */
function withoutValue(parts: Region['parts'], points: RegionDrawing['points']) {
  const known = new Set(points.map(({ name }) => name))
  return [...parts]
    .filter((name) => !known.has(name))
    .map((name) => ({ name, tooltip: { formatter: '{b}' } }))
}

/** Where the map is nearly as wide as its chart, it leaves the scale its side. */
const beside = { query: { minWidth: 481, maxAspectRatio: 1.6 }, option: { series: [{ left: 92 }] } }

/** On a phone the scale lies below the map. */
const narrow = {
  query: { maxWidth: 480 },
  option: { visualMap: { orient: 'horizontal', left: 'center', bottom: 0 } },
} as const

/** Where the map is as high as its chart, it ends above that scale. */
const low = { query: { maxWidth: 480, minAspectRatio: 1.2 }, option: { series: [{ top: 30, bottom: 56 }] } }

/** Colours from low to high. Without bounds of its own it spans the values on the map. */
function scale(config: ChartSource['config'], points: readonly { value: unknown }[]) {
  const settings = group(config, 'visualmap')
  const values = points.map(({ value }) => number(value)).filter((value) => value !== undefined)
  const min = numberNot0(settings.min) ?? (values.length ? Math.min(...values) : undefined)
  const max = numberNot0(settings.max) ?? (values.length ? Math.max(...values) : undefined)
  const [high, low] = Object.values(group(settings, 'text'))
  const colours = Object.values(group(group(settings, 'inrange'), 'color'))
    .map(text)
    .filter(Boolean)
  return {
    type: 'continuous',
    show: isOn(config.showvisulmap) && max !== undefined,
    ...given({ min, max }),
    text: [textOf(high), textOf(low)],
    calculable: true,
    realtime: false,
    textStyle: given({ color: readable(group(settings, 'textstyle').color) }),
    inRange: given({ color: colours.length ? colours.slice(0, 3) : undefined }),
  }
}
