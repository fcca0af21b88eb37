/*
 * Turns rows and settings into a chart option in which each root node becomes a series of its own.
 * The settings are read once into a template that the series share; each series then gets its
 * strip of the chart, its data and, once the chart's width is known, limits for its names. The
 * order of the spreads matters, since what comes later replaces the template's values. Strips are
 * percentages until the width in pixels is known, while the top is in pixels either way.
 */
import type { ChartOption } from '@/kit/chart/option'
import { treeParts } from '@/kit/chart/parts/tree'
import { uuid } from '@/lib/format/keys'
import { shownFigure } from '@/lib/format/numbers'
import { textOf } from '@/lib/format/text'
import { inLanguage } from '@/lib/translated-data'
import { chartView } from './chart-view'
import type { ChartSource, Drawing } from './drawing'
import { belowTitle, title } from './frame'
import { keptWhole, labelLayout, unmoved, type PlacedLabel } from './labels'
import { rootNodes, type ChartNode } from './nodes'
import { given, group, number, place, settingsOf, text, type Settings } from './settings'
import { shortened, textWidth } from './texts'

/** Nested nodes with lines between them; several roots stand side by side. */
export function drawTree({ config, rows, bdev, width: chartWidth }: ChartSource): Drawing {
  const settings = settingsOf(config)
  const roots = bdev ? [inLanguage(example)] : rootNodes(rows)
  // Without roots there is nothing to divide the width by, so the drawing has no option.
  if (!roots.length) return {}

  const own = template(group(settings, 'series'))
  // The larger one wins, so a configured top can push a tree down but not up into the title. With
  // no top set, a height of 400, a font size of 12 and belowTitle giving 40, a TB tree starts at
  // max(48, 40 + 18 + 14) = 72.
  const top = Math.max(topOf(own.top, settings), topOfRoot(settings, own.orient))
  // Rounded down, so the strips never add up to more than 100%: three roots stand at left 0%, 33%
  // and 66%, with right 67%, 34% and 1%.
  const width = Math.floor(100 / roots.length)
  // The configured left and right hold only for a single root. Several roots replace them with
  // their strips, and withNames, spread after both, replaces either with pixels when the tree
  // grows sideways.
  const option = {
    title: title(settings),
    tooltip: {
      trigger: 'item',
      triggerOn: 'mousemove',
      confine: true,
      valueFormatter: (value: unknown) => textOf(shownFigure(value)),
    },
    series: roots.map((root, index) => ({
      ...own,
      top,
      ...(roots.length > 1 && {
        id: uuid(),
        name: uuid(),
        left: `${index * width}%`,
        right: `${100 - (index + 1) * width}%`,
      }),
      ...(chartWidth && withNames(own, roots, index, chartWidth)),
      data: [root],
    })),
  } as ChartOption
  return { option }
}

/** How many levels are open at first. */
const levelsOf = (nodes: readonly ChartNode[], most: number): number =>
  nodes.length && most >= 0
    ? 1 +
      Math.max(...nodes.map(({ children }) => levelsOf(Array.isArray(children) ? children : [], most - 1)))
    : 0

/**
 * Keeps the names of a tree in its chart, which is so many pixels wide. Where it grows sideways they have room before the
 * root and behind the leaves; long ones are shortened, and the tooltip has them whole.
 */
function withNames(
  own: ReturnType<typeof template>,
  roots: readonly ChartNode[],
  index: number,
  width: number,
) {
  const { orient, layout, label, initialTreeDepth = 2 } = own
  const size = label.fontSize ?? 12
  if (layout === 'radial' || !['LR', 'RL'].includes(orient)) {
    // The room is the whole chart less 4 pixels at either edge, not the strip of one root, and
    // names are not shortened in this branch.
    const room = { from: 4, to: width - 4 }
    return {
      label: { ...label, ...unmoved },
      labelLayout: (placed: PlacedLabel) => keptWhole(placed, room, size),
    }
  }
  const share = width / roots.length
  // The root has depth 0, so a depth of 2 gives three levels, or fewer if the nodes end earlier.
  // All roots are measured together, which gives every series the same cut and margin.
  const levels = levelsOf(roots, initialTreeDepth)
  // There is one share more than levels, because names need room at both ends: 900 pixels, one
  // root and three levels give 900 / 4 - 16 = 209. The floor of 24 keeps a narrow chart from
  // asking for a length of zero or less.
  const longest = Math.max(24, share / (levels + 1) - nameGap)
  const nameOf = ({ name }: { name: string }) => shortened(name, longest, size)
  // Short names need less than the cut: if the longest measures 80, the margin is 96 and not 225.
  const margin = Math.min(longest, longestName(roots, size)) + nameGap
  // Two roots on 900 pixels with a margin of 96 get left 96 and right 546, then left 546 and right
  // 96.
  return {
    left: index * share + margin,
    right: (roots.length - index - 1) * share + margin,
    label: { ...label, formatter: nameOf },
  }
}

/** Between a node and the end of its name, in pixels. */
const nameGap = 16

/**
 * Closed levels are measured too, so the margin still fits when a reader opens one. An empty list
 * gives 0.
 */
const longestName = (nodes: readonly ChartNode[], size: number): number =>
  nodes.reduce(
    (most, { name, children }) =>
      Math.max(
        most,
        textWidth(textOf(name), size),
        Array.isArray(children) ? longestName(children, size) : 0,
      ),
    0,
  )

/** In pixels. */
function topOf(top: number | string | undefined, settings: Settings): number {
  const height = number(settings.height) ?? 400
  // Percentages become pixels so that the result can be compared with topOfRoot: '15%' of a height
  // of 400 is 60, and a missing top gives 48.
  return typeof top === 'string' && top.endsWith('%')
    ? (parseFloat(top) / 100) * height
    : (number(top) ?? height * 0.12)
}

/** The label of a root at the top stands between it and the chart's title or edge. */
function topOfRoot(settings: Settings, orient: string): number {
  const below = belowTitle(settings) ?? 0
  const size = number(group(group(settings, 'series'), 'label').fontSize) ?? 12
  // Other directions give 0, which leaves the decision to topOf.
  return orient === 'TB' ? below + size * 1.5 + 14 : 0
}

/** Where labels stand beside their nodes: towards the root, and for leaves away from it. */
const sides: Record<string, [inner: string, leaf: string]> = {
  LR: ['left', 'right'],
  RL: ['right', 'left'],
  TB: ['top', 'bottom'],
  BT: ['bottom', 'top'],
}

function template(series: Settings) {
  const orient = text(series.orient) ?? 'LR'
  // An orient that the table lacks gets the sides of LR.
  const [inner, leaf] = sides[orient] ?? ['left', 'right']
  const line = group(series, 'line')
  const label = group(series, 'label')
  const item = group(series, 'itemStyle')
  const leaves = group(series, 'leaves')
  const alignment = ({ verticalAlign, align, rotate }: Settings) => ({
    verticalAlign: text(verticalAlign),
    align: text(align),
    rotate: number(rotate),
  })
  return given({
    type: 'tree',
    orient,
    symbol: text(series.symbol),
    symbolSize: number(series.symbolSize),
    layout: text(series.layout),
    // Around a middle the library knows no other lines.
    edgeShape: series.layout === 'radial' ? 'curve' : text(series.edgeShape),
    edgeForkPosition: '63%',
    initialTreeDepth: number(series.initialTreeDepth),
    top: place(series.top),
    left: place(series.left),
    bottom: place(series.bottom),
    right: place(series.right),
    lineStyle: given({
      color: text(line.color),
      width: number(line.width),
      shadowColor: text(line.shadowColor),
      shadowBlur: number(line.shadowBlur),
    }),
    label: given({
      position: text(label.position) ?? inner,
      distance: 6,
      backgroundColor: '#fff',
      padding: [3, 4],
      borderRadius: 2,
      color: text(label.color) ?? '#222b38',
      fontSize: number(label.fontSize),
      fontWeight: text(label.fontWeight),
      ...alignment(label),
    }),
    labelLayout,
    itemStyle: given({
      color: text(item.color),
      borderColor: text(item.borderColor),
      borderWidth: number(item.borderWidth),
    }),
    leaves: {
      label: given({ position: text(leaves.position) ?? leaf, distance: 10, ...alignment(leaves) }),
    },
    emphasis: { focus: 'descendant' },
    expandAndCollapse: true,
    animationDuration: 550,
    animationDurationUpdate: 750,
  })
}

const branch = (name: string, ...children: ChartNode[]): ChartNode => ({ name, children })
const leaf = (name: string, value: number): ChartNode => ({ name, value })

/**
 * The first branch is four levels deep, so with the default depth of 2 its lowest nodes start
 * closed.
 */
const example = branch(
  '集团',
  branch('公司1', branch('生产部', leaf('一厂', 721), leaf('二厂', 4294)), leaf('设计部', 3322)),
  branch('公司2', leaf('生产部', 8833), leaf('销售部', 1732), leaf('采购部', 3623)),
  branch('公司3', leaf('财务部', 4116)),
  branch('公司4', leaf('财务部', 2105), leaf('销售部', 1316), leaf('生产部', 3151)),
)

export default chartView(drawTree, treeParts)
