import { asMarkup } from '@/kit/escape'
import { amountText } from '@/lib/format/numbers'
import { textOf } from '@/lib/format/text'
import { given, group, isOn, number, text, type Settings } from './settings'
import { shortened, textWidth } from './texts'

/** A label that makes way for others. */
export const labelLayout = { hideOverlap: true }

/**
 * Where a label stands at its bar or bubble. These know neither "outside" nor the "center" that every new chart says: the
 * library's own place holds then.
 */
export function labelPlace(position: unknown, outside = 'top'): string | undefined {
  const place = text(position)
  if (place === 'outside') return outside
  return place === 'center' ? undefined : place
}

/** From where to where a label has room, in pixels from the chart's left edge. */
export interface Room {
  from: number
  to: number
}

export interface PlacedLabel {
  align: string
  labelRect: { x: number; width: number }
}

/** The library measures a label that moved where it stands, so each drawing begins by moving it back. */
export const unmoved = { offset: [0, 0] }

/** A figure that is cut is another one: its label moves into its room, and is written smaller where that is too short. */
export function keptWhole({ align, labelRect }: PlacedLabel, { from, to }: Room, size = 12) {
  const width = Math.min(labelRect.width, to - from)
  const spare = labelRect.width - width
  const start = labelRect.x + (align === 'left' ? 0 : align === 'right' ? spare : spare / 2)
  return {
    ...labelLayout,
    dx: Math.min(Math.max(start, from), to - width) - start,
    ...(spare && { fontSize: (size * width) / labelRect.width }),
  }
}

/** The tooltip of charts that mostly show percentages. What is above 100 is none. */
export const shareTooltip = (stored: unknown, values: readonly unknown[]) =>
  tooltip(text(stored) ?? (values.some((value) => Number(value) > 100) ? '{b} : {c}' : '{b} : {c}%'))

/** The library fills patterns, too, but writes amounts without commas. */
export const tooltip =
  (pattern: string) =>
  ({ seriesName, name, value, percent }: Labelled): string => {
    const values: Record<string, unknown> = { a: seriesName, b: name, c: amountText(value), d: percent }
    return pattern.replace(/\{([a-d])0?\}/g, (_, key: string) => asMarkup(textOf(values[key])))
  }

export interface Point {
  name: string
  value: unknown
}

interface Labelled extends Point {
  seriesName?: string
  percent?: number
}

/** What has no value has no share either. */
const percentText = (percent?: number) => (Number.isNaN(percent) ? '' : textOf(percent))

/** Writes labels by a pattern. A long name leaves their figures the room, unless these get lines of their own. */
function labelText(pattern: string, width: number, isWrapped: boolean) {
  return ({ name, value, seriesName, percent }: Labelled): string => {
    const values: Record<string, string> = {
      a: textOf(seriesName),
      c: amountText(value),
      d: percentText(percent),
    }
    const roomIn = (line: string) => width - (isWrapped ? 0 : textWidth(fill(line, ''), 12))
    const fill = (line: string, b: string) =>
      line.replace(/\{([a-d])\}/g, (_, key: string) => (key === 'b' ? b : (values[key] ?? '')))
    return pattern
      .split('\n')
      .map((line) => fill(line, shortened(name, Math.max(24, roomIn(line)), 12)))
      .join('\n')
  }
}

/** The labels of slices and stages, at rest and under the pointer, as large as their `width` allows. */
export function labels(settings: Settings, points: readonly Point[], width = Infinity, isWrapped = false) {
  const series = group(settings, 'series')
  const label = group(series, 'label')
  const raised = group(group(series, 'emphasis'), 'label')
  const formatter = labelText(text(label.formatter) ?? '{b}', width, isWrapped)
  const lines = points.flatMap((point) => formatter({ ...point, percent: 99.99 }).split('\n'))
  const largest = width / Math.max(1, ...lines.map((line) => textWidth(line, 1)))
  const raisedSize = number(raised.fontSize)
  return {
    label: given({
      ...unmoved,
      show: isOn(label.show),
      position: text(label.position),
      formatter,
      fontSize: Math.min(largest, 12),
    }),
    labelLayout,
    emphasis: {
      label: given({
        show: isOn(raised.show),
        fontSize: raisedSize && Math.min(raisedSize, largest),
        fontWeight: text(raised.fontWeight),
      }),
    },
  }
}
