import { fixedText } from '@common/rounding'
import { amountText } from '@/lib/format/numbers'
import { textOf } from '@/lib/format/text'
import { isTiny } from './frame'
import { keptWhole, type PlacedLabel, type Room } from './labels'
import { number, type Settings } from './settings'
import { textWidth } from './texts'
import { tickText } from './ticks'

/** Widths are estimates in pixels: the library tells none before it draws. */

type Options = Record<string, unknown>

const numbersOf = ({ data }: Options): number[] =>
  Array.isArray(data) ? data.map((value) => number(value) ?? 0) : []

const furthest = (values: readonly number[]) =>
  values.reduce((most, value) => Math.max(most, Math.abs(value)), 0)

/** How far series reach from 0. */
function reachOf(series: readonly Options[], isStacked: boolean): number {
  const ends = series.map((one) => furthest(numbersOf(one)))
  return isStacked ? ends.reduce((sum, end) => sum + end, 0) : furthest(ends)
}

interface Figures {
  axes: readonly Options[]
  series: readonly Options[]
  grid: Settings
  /** The texts of the other axis. */
  categoryWidth: number
  /** Bars lie, and value axes below them. */
  isTurned: boolean
  isStacked: boolean
  /** Of the chart. */
  width?: number
}

/** Axes and series whose figures have room, each beside the others. */
export function withRoom({ width = Infinity, ...given }: Figures) {
  const { series, isTurned, isStacked } = given
  const averages = isTurned ? 0 : widthOfAverages(series)
  const hasMarks = !isTiny(width)
  const isBeside = averages < width / 4
  const { right: margin = 0 } = given.grid
  const isCut = isBeside && averages > (number(margin) ?? Infinity)
  const grid = { ...given.grid, ...(isCut && { right: averages }) }
  const axes = valueAxes({ ...given, width })
  const sides = ['left', 'right'].map((side) => {
    const own = axes.filter(({ option }) => (option.position ?? 'left') === side)
    return own.length && (own.length - 1) * axisDistance + (own.at(-1)?.width ?? 0) + 8
  })
  const [left = 0, right = 0] = isTurned ? [given.categoryWidth + 12, 0] : sides
  const room = plotRoom(grid, { left, right }, width)
  return {
    grid,
    room,
    axes: axes.map(({ option }) => option),
    series: (isStacked ? piled(series, isTurned) : series).map(({ markPoint, markLine, ...one }): Options => {
      const marks = (hasMarks && (markPoint as Marks | undefined)?.data) || []
      const pins = isInside(one) ? [] : marks.map((mark) => markedIn(one, mark).at)
      return {
        ...one,
        ...(series.length > 1 && one.type === 'line' && { label: { ...(one.label as Settings), ...framed } }),
        ...(hasMarks &&
          Boolean(markPoint) && {
            markPoint: isTurned ? markPoint : markPointIn(room, { ...one, markPoint }),
          }),
        ...(hasMarks &&
          Boolean(markLine) && {
            markLine: {
              ...(markLine as Marks),
              label: { ...(markLine as Marks).label, position: isBeside ? 'end' : 'insideEndTop' },
            },
          }),
        labelLayout(label: BarLabel) {
          // The pin of a mark says the same.
          if (pins.includes(label.dataIndex)) return hidden
          if (isThin(one, isTurned ? label.rect.height : label.rect.width)) return hidden
          if (isStacked && one.type === 'bar' && !hasRoom(label, isTurned)) return hidden
          return {
            ...keptWhole(label, room, number((one.label as Settings).fontSize)),
            ...(!isTurned &&
              one.type === 'bar' &&
              (isWide(label)
                ? upright(label, (one.label as Settings).position)
                : isInside(one) && { dy: aboveLowBar(label) })),
          }
        },
      }
    }),
  }
}

/**
 * The series of each value axis on one another. Their marks name the values of a series: the library would take those of
 * the piles.
 */
function piled(series: readonly Options[], isTurned: boolean): Options[] {
  return series.map(({ markPoint, markLine, ...one }, at) => {
    const { yAxisIndex = 0 } = one
    const values = (one.data as unknown[]).map(number)
    const known = values.filter((value) => value !== undefined)
    const average = known.reduce((sum, value) => sum + value, 0) / known.length
    const below = series.slice(0, at).filter((other) => (other.yAxisIndex ?? 0) === yAxisIndex)

    function pointOf({ type, name }: Mark) {
      const value = type === 'max' ? Math.max(...known) : Math.min(...known)
      const index = values.indexOf(value)
      const others = below.map((other) => numbersOf(other)[index] ?? 0)
      // Values below 0 have piles of their own.
      const end = others.filter((other) => other < 0 === value < 0).reduce((sum, other) => sum + other, value)
      return { type, name, value, coord: isTurned ? [end, index] : [index, end] }
    }
    const lineOf = ({ name }: Mark) => ({ name, [isTurned ? 'xAxis' : 'yAxis']: average })
    const marks = (stored: unknown, markOf: (mark: Mark) => object) =>
      stored && known.length ? { ...(stored as Marks), data: (stored as Marks).data.map(markOf) } : undefined
    return {
      ...one,
      stack: `axis ${String(yAxisIndex)}`,
      markPoint: marks(markPoint, pointOf),
      markLine: marks(markLine, lineOf),
    }
  })
}

interface Marks {
  data: Mark[]
  label?: object
}

interface Mark {
  type: string
  name: string
}

/** Beside others, a frame in the colour of its line says whose a figure is. */
const framed = { borderColor: 'inherit', borderWidth: 1, borderRadius: 3, padding: [2, 3] }

const hidden = { fontSize: 0 }

interface BarLabel extends PlacedLabel {
  dataIndex: number
  rect: { x: number; y: number; width: number; height: number }
  labelRect: PlacedLabel['labelRect'] & { y: number; height: number }
}

const isInside = ({ type, label }: Options) =>
  type === 'bar' && textOf((label as Settings).position || 'inside').startsWith('inside')

/** A label that is higher than its bar would lie on the names below. */
const aboveLowBar = ({ rect, labelRect }: BarLabel) =>
  rect.height < 14 ? rect.y - 1 - labelRect.y - labelRect.height : 0

/** One that was turned before is measured as it stands. */
const lengthOf = ({ labelRect: { width, height } }: BarLabel) => Math.max(width, height)

/** Figures would lie on the next bars, whichever way they stand; the pointer shows them. */
const isThin = ({ type, barWidth }: Options, thickness: number) =>
  type === 'bar' && !barWidth && thickness > 0 && thickness < 8

/** It would lie on the next bars, and nobody could tell whose it is. */
const isWide = (label: BarLabel) => label.rect.width > 0 && lengthOf(label) > label.rect.width + 8

/** In a pile a figure that leaves its part lies on another one. */
const hasRoom = (label: BarLabel, isTurned: boolean) =>
  isTurned
    ? label.rect.width > lengthOf(label)
    : label.rect.height > (isWide(label) ? lengthOf(label) + 8 : 14)

/** Along its bar, or on top of one that is too low. */
function upright(label: BarLabel, position: unknown) {
  const { x, y, width, height } = label.rect
  const length = lengthOf(label)
  const isInBar = height > length + 8
  // Where the library has it in the middle, it stays there. It turns the way that a label moves, too.
  if (!position) return { rotate: 90, dx: isInBar ? 0 : (height + length) / 2 + 4, dy: 0 }
  const middle = y + (isInBar ? 1 : -1) * (length / 2 + 4)
  return { x: x + width / 2, y: middle, rotate: 90, align: 'center', verticalAlign: 'middle', dx: 0 }
}

interface ValueAxis {
  option: Options
  /** Of its longest tick. */
  width: number
}

function valueAxes({ axes, series, isTurned, isStacked, width = Infinity }: Figures): ValueAxis[] {
  return axes.map((axis, index) => {
    const own = series.filter(({ yAxisIndex = 0 }) => yAxisIndex === index)
    const end = furthest([reachOf(own, isStacked), number(axis.min) ?? 0, number(axis.max) ?? 0])
    const isAlone = axes.filter(({ position }) => position === axis.position).length === 1
    // The axis ends at a round value above.
    const last = Number((end * 1.1).toPrecision(2))
    const format = tickText(last, isTurned ? width / 10 : isAlone ? width / 5 : axisDistance - 4)
    const axisLabel = { hideOverlap: true, formatter: format, ...(axis.axisLabel as object | undefined) }
    const gap = isTurned ? Math.min(0.5, widthAfterBars(own) / (width * 0.7)) : 0
    return {
      option: { ...axis, axisLabel, ...(gap && { boundaryGap: [0, gap] }) },
      width: textWidth(format(last), 12),
    }
  })
}

/** Between axes on one side. */
const axisDistance = 48

/** Labels that stand after their bars go on where these end. */
function widthAfterBars(series: readonly Options[]): number {
  const labelled = series.filter(({ label, markPoint }) => {
    const { show, position } = label as Settings
    return markPoint || (show && position === 'right')
  })
  return Math.max(0, ...labelled.flatMap(numbersOf).map((value) => textWidth(amountText(value), 12)))
}

/** Between the texts of the axes. */
function plotRoom(grid: Settings, { left, right }: { left: number; right: number }, width: number): Room {
  const pixels = (value: unknown, fallback: number) =>
    textOf(value).endsWith('%') ? (parseFloat(textOf(value)) / 100) * width : (number(value) ?? fallback)
  // Beside the plot is a margin, which labels may use.
  return { from: pixels(grid.left, 8) + left, to: width - (right ? pixels(grid.right, 16) + right : 4) }
}

/** The value that a mark names, and where it stands in its series. */
function markedIn({ data }: Options, { type }: Mark) {
  const values = (data as unknown[]).map(number)
  const known = values.filter((value) => value !== undefined)
  const value = type === 'max' ? Math.max(...known) : Math.min(...known)
  return { value, at: values.indexOf(value), count: values.length }
}

/** Long figures stand out of their pins, of which the library would give them the colour. */
const pinText = { color: '#222b38', textBorderColor: '#fff', textBorderWidth: 2 }

/** The marks of a series, with their figures moved into the room. */
function markPointIn(room: Room, series: Options) {
  const { data, ...marks } = series.markPoint as Marks
  return {
    ...marks,
    data: data.map((mark) => {
      const { value, at, count } = markedIn(series, mark)
      const middle = room.from + ((at + 0.5) / count) * (room.to - room.from)
      const width = textWidth(amountText(value), 12)
      const labelRect = { x: middle - width / 2, width }
      const { dx, fontSize } = keptWhole({ align: 'center', labelRect }, room)
      return { ...mark, label: { ...pinText, offset: [Number.isFinite(dx) ? dx : 0, 0], fontSize } }
    }),
  }
}

/** Behind the plot stand the figures of average lines. */
function widthOfAverages(series: readonly Options[]): number {
  const values = series.filter(({ markLine }) => markLine).flatMap(numbersOf)
  return values.length && textWidth(fixedText(furthest(values), 2), 12) + 16
}
