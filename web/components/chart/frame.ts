import type { ChartOption } from '@/kit/chart/option'
import { textOf } from '@/lib/format/text'
import { given, group, isOn, number, place, text, type Settings } from './settings'
import { shortened, textWidth } from './texts'

/** What all charts take from their settings alike. */

/** Lines of the title that are longer than the chart is wide end there. */
export function title(settings: Settings, width = Infinity): ChartOption['title'] {
  const title = group(settings, 'title')
  const fitting = (lines: unknown, size: number) =>
    text(lines)
      ?.split('\n')
      .map((line) => shortened(line, width - 20, size))
      .join('\n')
  return given({
    show: isOn(title.show),
    text: fitting(title.text, number(title.fontsize) ?? 16),
    subtext: fitting(title.subtext, number(title.subfontsize) ?? 12),
    left: place(title.left),
    textStyle: given({ color: readable(title.color), ...line(title.fontsize) }),
    subtextStyle: given({ color: text(title.subcolor), ...line(title.subfontsize) }),
  })
}

function line(fontsize: unknown) {
  const fontSize = number(fontsize)
  return fontSize && { fontSize, lineHeight: lineHeight(fontSize) }
}

const lineHeight = (fontSize: number) => fontSize * 1.3

/** The grey that every new chart begins with is meant for dark grounds. While it stands, the theme has a better one. */
export function readable(colour: unknown): string | undefined {
  const found = text(colour)
  return found === '#ccc' ? undefined : found
}

/** Turns pages when there are more entries than room. */
export function legend(
  settings: Settings,
  data?: string[],
  textStyle: { color?: string; fontSize?: number } = {},
) {
  const legend = group(settings, 'legend')
  const isVertical = legend.orient === 'vertical'
  const size = number(legend.fontsize) ?? textStyle.fontSize ?? 12
  return given({
    type: 'scroll' as const,
    show: isOn(legend.show),
    orient: isVertical ? ('vertical' as const) : ('horizontal' as const),
    itemGap: isVertical ? size / 2 : 12,
    formatter: (name: string) => shortened(name, legendTextWidth, size),
    left: place(legend.left),
    top: place(legend.top) ?? belowTitle(settings),
    textStyle: {
      ...legendLine(size),
      ...textStyle,
      ...given({ color: text(legend.color), fontSize: number(legend.fontsize) }),
    },
    data,
  })
}

/** Pages of a legend are cut at the line's height, and characters need more than the size of their font. */
export const legendLine = (size = 12) => ({ lineHeight: size * 1.5 })

const legendTextWidth = 132

/** Where both are at the top, they would meet on a phone. */
export function belowTitle(settings: Settings): number | undefined {
  const title = group(settings, 'title')
  if (!isOn(title.show) || !text(title.text)) return undefined
  const subtitle = text(title.subtext) ? lineHeight(number(title.subfontsize) ?? 12) + 4 : 0
  return Math.round(lineHeight(number(title.fontsize) ?? 16) + subtitle + 6)
}

/** The area between the axes. Their labels and names always have room, and so has a legend that reaches beside it. */
export function grid(
  settings: Settings,
  legendNames: readonly string[],
  { top, width }: { top?: number; width?: number },
): ChartOption['grid'] {
  const { orient, top: legendTop, fontsize } = group(settings, 'legend')
  const legendStart = number(legendTop) ?? belowTitle(settings) ?? 0
  const legendEnd = legendStart + legendNames.length * (number(fontsize) ?? 12) * 2
  const defaultTop = top ?? 60
  const isAbove = orient === 'vertical' && legendEnd <= (number(settings.gridtop) ?? defaultTop) - 10
  const free = isAbove ? undefined : freeArea(settings, legendNames, { width })
  // Names of axes stand above them.
  const below = free && free.top + 14 > defaultTop ? free.top + 14 : top
  return {
    outerBoundsMode: 'same',
    outerBoundsContain: 'all',
    ...given({
      top: place(settings.gridtop) ?? below,
      left: place(settings.gridleft) ?? (free?.left || undefined),
      right: place(settings.gridright) ?? (free?.right || undefined),
      bottom: place(settings.gridbottom) ?? (free?.bottom || undefined),
    }),
  }
}

/** Colours of series, separated by commas. They may hold commas themselves: "rgb(1,2,3)". */
export function colours(list: unknown): string[] | undefined {
  const found = text(list)
    ?.split(/,(?![^(]*\))/)
    .map((colour) => colour.trim())
    .filter(Boolean)
  return found?.length ? found : undefined
}

/** White was chosen for the dark screens of walls; on a ground of its own it can be read on light pages too. */
export const onDark = {
  backgroundColor: 'rgba(42,49,64,0.75)',
  borderRadius: 4,
  pageIconColor: '#fff',
  pageIconInactiveColor: '#98a2b1',
  pageTextStyle: { color: '#fff' },
}

/** What title and legend leave free for a chart without axes. */
export function freeArea(
  settings: Settings,
  legendNames: readonly string[] = [],
  { width: chartWidth = Infinity, fontSize = 12 }: { width?: number; fontSize?: number } = {},
) {
  const { show, orient, left, top, fontsize } = group(settings, 'legend')
  const area = { top: belowTitle(settings) ?? 0, right: 0, bottom: 0, left: 0 }
  if (!isOn(show)) return area
  const size = number(fontsize) ?? fontSize
  if (orient === 'vertical') {
    const longest = Math.max(0, ...legendNames.map((name) => textWidth(name, size)))
    // Beside the text stand its mark and some space, and below it the buttons that turn pages.
    const width = Math.max(Math.min(legendTextWidth, longest) + 34, 72)
    const start = number(left) ?? 10
    if (isFar(left, 'right')) area.right = width + 10
    else if (start > chartWidth / 2) area.right = chartWidth - start + 10
    else area.left = width + start
    return area
  }
  const height = heightOf(settings)
  const start = number(top) ?? area.top
  if (isFar(top, 'bottom')) area.bottom = size + 16
  else if (start > height / 2) area.bottom = height - start + 10
  else area.top = start + size * 1.5 + 10
  return area
}

/** A legend, or labels beside the drawing, would leave a chart of this width nothing. */
export const isTiny = (width = Infinity) => width < 160

/** Of the whole chart, in pixels. */
export const heightOf = (settings: Settings): number => number(settings.height) ?? 400

/**
 * The settings with a legend that is in nobody's way. On a phone one beside the chart would leave it too little, so that
 * it stands above instead. Labels may need `room` of their own.
 */
export function fitted(
  settings: Settings,
  names: readonly string[],
  width?: number,
  { fontSize, room = 0 }: { fontSize?: number; room?: number } = {},
): Settings {
  const legend = group(settings, 'legend')
  if (isTiny(width)) return { ...settings, legend: { ...legend, show: false } }
  const { left, right } = freeArea(settings, names, { width, fontSize })
  if (width && left + right >= (width - room) * 0.4)
    return { ...settings, legend: { ...legend, orient: 'horizontal', left: 'center', top: undefined } }
  const [titleStart, titleEnd] = titleSpan(settings, width)
  const isBesideTitle =
    legend.orient === 'vertical'
      ? left <= titleStart && (!right || titleEnd <= (width ?? Infinity) - right)
      : isFar(legend.left, 'right')
  // Every new chart begins with 0, where the title stands.
  if (number(legend.top) !== 0 || isBesideTitle || !belowTitle(settings)) return settings
  return { ...settings, legend: { ...legend, top: undefined } }
}

/** From where to where the title reaches, in pixels. */
function titleSpan(settings: Settings, width = Infinity): [start: number, end: number] {
  const title = group(settings, 'title')
  const widths = [
    textWidth(textOf(title.text), number(title.fontsize) ?? 16),
    textWidth(textOf(title.subtext), number(title.subfontsize) ?? 12),
  ]
  const taken = Math.min(Math.max(...widths) + 8, width)
  const start = title.left === 'center' ? (width - taken) / 2 : isFar(title.left, 'right') ? width - taken : 0
  return [start, start + taken]
}

/** Whether a place is nearer to the far end. Bare numbers are pixels from the near one. */
const isFar = (value: unknown, end: string) =>
  value === end || (textOf(value).endsWith('%') && parseFloat(textOf(value)) > 50)
