import type { ChartOption } from '@/kit/chart/option'
import { textOf } from '@/lib/format/text'
import { given, group, isOn, number, place, text, type Settings } from './settings'

/** What all charts take from their settings alike. */

export function title(settings: Settings): ChartOption['title'] {
  const title = group(settings, 'title')
  return given({
    show: isOn(title.show),
    text: text(title.text),
    subtext: text(title.subtext),
    left: place(title.left),
    textStyle: given({ color: text(title.color), fontSize: number(title.fontsize) }),
    subtextStyle: given({ color: text(title.subcolor), fontSize: number(title.subfontsize) }),
  })
}

/** Turns pages when there are more entries than room. */
export function legend(settings: Settings, data?: string[], textStyle: object = {}) {
  const legend = group(settings, 'legend')
  return given({
    type: 'scroll' as const,
    show: isOn(legend.show),
    orient: legend.orient === 'vertical' ? ('vertical' as const) : ('horizontal' as const),
    left: place(legend.left),
    top: place(legend.top) ?? belowTitle(settings),
    textStyle: {
      ...textStyle,
      ...given({ color: text(legend.color), fontSize: number(legend.fontsize) }),
    },
    data,
  })
}

/** Where both are at the top, they would meet on a phone. */
function belowTitle(settings: Settings): number | undefined {
  const title = group(settings, 'title')
  if (!isOn(title.show) || !text(title.text)) return undefined
  const line = (size: number) => size * 1.3
  const subtitle = text(title.subtext) ? line(number(title.subfontsize) ?? 12) + 4 : 0
  return Math.round(line(number(title.fontsize) ?? 16) + subtitle + 6)
}

/** The area between the axes. Their labels and names always have room. */
export function grid(settings: Settings, top?: number): ChartOption['grid'] {
  return {
    outerBoundsMode: 'same',
    outerBoundsContain: 'all',
    ...given({
      top: place(settings.gridtop) ?? top,
      left: place(settings.gridleft),
      right: place(settings.gridright),
      bottom: place(settings.gridbottom),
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

/** A label that makes way for others. */
export const labelLayout = { hideOverlap: true }

/** White was chosen for the dark screens of walls; on a ground of its own it can be read on light pages too. */
export const onDark = {
  backgroundColor: 'rgba(42,49,64,0.75)',
  borderRadius: 4,
  pageIconColor: '#fff',
  pageIconInactiveColor: '#98a2b1',
  pageTextStyle: { color: '#fff' },
}

/** The labels of slices and stages, at rest and under the pointer. */
export function labels(settings: Settings) {
  const series = group(settings, 'series')
  const label = group(series, 'label')
  const raised = group(group(series, 'emphasis'), 'label')
  return {
    label: given({
      show: isOn(label.show),
      position: text(label.position),
      formatter: text(label.formatter),
    }),
    labelLayout,
    emphasis: {
      label: given({
        show: isOn(raised.show),
        fontSize: number(raised.fontSize),
        fontWeight: text(raised.fontWeight),
      }),
    },
  }
}

/** What title and legend leave free for a chart without axes. */
export function freeArea(settings: Settings, legendNames: readonly string[] = [], fontSize = 12) {
  const { show, orient, left, top } = group(settings, 'legend')
  const area = { top: belowTitle(settings) ?? 0, right: 0, bottom: 0, left: 0 }
  if (!isOn(show)) return area
  const size = number(group(settings, 'legend').fontsize) ?? fontSize
  if (orient === 'vertical') {
    const longest = Math.max(0, ...legendNames.map((name) => name.length))
    const side = left === 'right' || parseFloat(textOf(left)) > 50 ? 'right' : 'left'
    area[side] = Math.min(160, longest * size + 28)
  } else if (top === 'bottom' || parseFloat(textOf(top)) > 50) area.bottom = size + 16
  else area.top = (number(top) ?? area.top) + size + 10
  return area
}
