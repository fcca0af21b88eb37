/*
 * Builds the drawing option of a dial with one pointer and its figure. The scale is settled first,
 * because the example value, the tick figures and the pointer's angle depend on it. Radius and
 * ring width are then worked out in pixels from the size of the chart. With these and the start
 * and end angles, tickCount spaces the figures on the scale, while pointsDown and placeOf find a
 * place and size for the main figure.
 */
import type { ChartOption } from '@/kit/chart/option'
import { gaugeParts } from '@/kit/chart/parts/gauge'
import { amountText, measured } from '@/lib/format/numbers'
import { stringFormat, textOf } from '@/lib/format/text'
import { getLang } from '@/lib/translation'
import { chartView } from './chart-view'
import type { ChartSource, Drawing } from './drawing'
import { heightOf, onDark, title } from './frame'
import { shareTooltip } from './labels'
import { rowList, type Row } from './rows'
import {
  entries,
  given,
  group,
  isOn,
  isSet,
  number,
  numberNot0,
  settingsOf,
  text,
  type Settings,
} from './settings'
import { textWidth } from './texts'
import { tickText } from './ticks'

/**
 * Each band is its end, as a share of the scale, and its colour, in rising order. They serve when
 * no coloured band is stored; on a scale from 0 to 100 the first ends at 30.
 */
const defaultBands = [
  [0.3, '#67e0e3'],
  [0.5, '#37a2da'],
  [1, 'green'],
]

/** A dial with the value of the first row. */
export function drawGauge({ config, rows, bdev, isOnDark, width: chartWidth }: ChartSource): Drawing {
  const settings = settingsOf(config)
  const list = rowList(rows)
  const [first] = list
  const { min, max } = scale(settings, first)
  const value = bdev ? (min + max) / 2 : first?.[textOf(settings.yfield)]
  // It is undefined where the value is no number: the dial then gets no data, and the layout goes
  // by the figure for 0.
  const shown = number(measured(value))
  const name = text(settings.seriesname) ?? (bdev ? getLang('完成率') : '')
  // This is the '80%' of the option in pixels, as the library takes a percentage of half the
  // shorter side. The two must change together, or the sizes below no longer fit the dial.
  const radius = Math.min(chartWidth ?? Infinity, heightOf(settings)) * 0.4
  // An unset or zero width becomes 30, limited to 40% of the radius: a radius of 60 leaves 24.
  const width = Math.min(numberNot0(settings.circlewidth) ?? 30, radius * 0.4)
  const ticks = tickText(Math.max(Math.abs(min), Math.abs(max)), radius * 0.3)
  const figureOf = (amount: number) => stringFormat(text(settings.formater) ?? '{value}', amountText(amount))
  const figure = figureOf(shown ?? 0)
  // One without a colour is on its way.
  const bands = entries(settings, 'rangecolor')
    .filter(({ color }) => isSet(color))
    .map<[number, string]>(({ range, color }) => [number(range) ?? 1, textOf(color)])
  // The library ends the whole scale with the last band.
  if ((bands.at(-1)?.[0] ?? 1) < 1) bands.push([1, 'rgba(128,144,168,0.3)'])
  const head = title(settings, chartWidth) as { textStyle?: object; subtextStyle?: object }
  const titleSettings = group(settings, 'title')
  const option = {
    title: {
      ...(!isOnDark && !isSet(titleSettings.color) && { ...onDark, padding: [4, 8] }),
      ...head,
      show: isOn(titleSettings.show) && isSet(titleSettings.text),
      textStyle: { color: '#fff', fontSize: 16, ...head.textStyle },
      subtextStyle: { ...(!isSet(titleSettings.color) && { color: '#d5dbe5' }), ...head.subtextStyle },
    },
    tooltip: { confine: true, formatter: shareTooltip(settings.mouseformater, [max, shown]) },
    series: [
      {
        type: 'gauge',
        name: getLang('业务指标'),
        center: ['50%', '56%'],
        radius: '80%',
        min,
        max,
        ...given({ startAngle: number(settings.startangle), endAngle: number(settings.endangle) }),
        axisLine: { lineStyle: { width, color: bands.length ? bands : defaultBands } },
        axisTick: { distance: -width, length: Math.min(8, width), lineStyle: { color: '#fff', width: 1 } },
        splitLine: { distance: -width, length: width, lineStyle: { color: '#fff', width: 2 } },
        splitNumber: tickCount(settings, ticks(max * 0.9), radius - width - 20),
        axisLabel: {
          show: radius > 60,
          distance: width + 8,
          formatter: ticks,
        },
        // It leaves the middle to name and value.
        pointer: { width: 6, length: '20%', offsetCenter: [0, '-38%'], itemStyle: { color: 'inherit' } },
        title: given({
          show: isOn(titleSettings.show),
          offsetCenter: [0, '-20%'],
          width: radius,
          overflow: 'truncate',
          ellipsis: '…',
          fontSize: number(titleSettings.fontsize) ?? (radius < 60 ? 10 : undefined),
          color: text(titleSettings.color),
        }),
        detail: given({
          // Only big screens can switch it off.
          show: isOn(settings.detailshow ?? true),
          ...placeOf(figure, settings, {
            radius,
            width: chartWidth,
            isLow: pointsDown(settings, ((shown ?? min) - min) / (max - min)),
          }),
          valueAnimation: true,
          color: 'inherit',
          formatter: figureOf,
        }),
        data: shown === undefined ? [] : [{ value: shown, name }],
      },
    ],
  } as ChartOption
  // There is one pointer, so the index does not matter. The value is the one from the row, not the
  // measured number.
  return { option, pointAt: () => ({ value, name, row: first }) }
}

/**
 * Both defaults are the library's own, because the option leaves out an angle that is not stored.
 * Others would make the calculations below describe a different dial.
 */
const startAngle = (settings: Settings) => number(settings.startangle) ?? 225
const endAngle = (settings: Settings) => number(settings.endangle) ?? -45

/** Ten, or fewer where their figures would meet, as two of five do beside the top. */
function tickCount(settings: Settings, tick: string, radius: number): number {
  // The length of the scale in pixels. The default 270 degrees at radius 100 give about 471:
  // figures of 30 pixels allow ten steps, those of 50 five, and those of 60 four, since 94 is less
  // than 96.
  const arc = (Math.abs(startAngle(settings) - endAngle(settings)) / 180) * Math.PI * radius
  const figure = textWidth(tick, 12) + 4
  if (arc / 10 > figure) return 10
  return arc / 5 > figure * 1.6 ? 5 : 4
}

/** Whether the pointer stands beside the figure, where it would cover a sign or digit of a long one. */
function pointsDown(settings: Settings, share: number): boolean {
  // Angles run anticlockwise from the right, so a negative sine means the lower half. By default a
  // share of 0 stands at 225 degrees and counts as low, while 0.1 stands at 198 and does not.
  // Values beyond the scale count as its ends.
  const way = Math.min(Math.max(share, 0), 1) * (endAngle(settings) - startAngle(settings))
  return Math.sin(((startAngle(settings) + way) / 180) * Math.PI) < -0.35
}

/**
 * Sizes are in pixels. The width is that of the whole chart, and limits only a figure below the
 * dial.
 */
interface Dial {
  radius: number
  width?: number
  /** Its pointer stands beside the figure. */
  isLow: boolean
}

/** Between pointer and scale, or where that would make the figure small, below the dial if it is open there. */
function placeOf(figure: string, settings: Settings, dial: Dial) {
  const largest = number(settings.detailfontsize) ?? 22
  // Bold digits are wider.
  const length = textWidth(figure, 1) * 1.12
  // Length is the figure's width at size 1, so room divided by it gives a size. At radius 100 and
  // length 5 that is 13.6, or 7.2 beside the pointer; both are under 70% of 22, so the figure goes
  // below if it can.
  const inside = Math.min(largest, (dial.radius * (dial.isLow ? 0.36 : 0.68)) / length)
  const isOpenBelow = startAngle(settings) <= 230 && endAngle(settings) >= -50
  if (inside >= largest * 0.7 || !isOpenBelow) return { offsetCenter: [0, '20%'], fontSize: inside }
  const below = Math.min(largest, dial.radius * 0.3, ((dial.width ?? Infinity) - 8) / length)
  return { offsetCenter: [0, '92%'], fontSize: below }
}

function scale(settings: Settings, first: Row | undefined): { min: number; max: number } {
  // A number in the first row's field goes before the fixed setting, which also steps in when that
  // field holds none.
  const bound = (fixed: string, field: string) => {
    const name = text(settings[field])
    return (name && number(measured(first?.[name]))) ?? number(settings[fixed])
  }
  // A maximum of 0 counts as unset and becomes 100.
  return { min: bound('min', 'minfield') || 0, max: bound('max', 'maxfield') || 100 }
}

export default chartView(drawGauge, gaugeParts)
