import { barParts } from '@/kit/chart/parts/bar'
import type { ChartOption } from '@/kit/chart/option'
import { amountText, formatNumber, measured } from '@/lib/format/numbers'
import { textOf } from '@/lib/format/text'
import { inLanguage } from '@/lib/translated-data'
import { getLang } from '@/lib/translation'
import { withRoom } from './bar-figures'
import { exampleFields, exampleRows } from './bar-example'
import { chartView } from './chart-view'
import type { ChartSource, Drawing } from './drawing'
import { fitted, grid, heightOf, legend, readable, title } from './frame'
import { labelPlace, unmoved, type Room } from './labels'
import { distinct, grouped, placed, rowList, type Row } from './rows'
import {
  entries,
  given,
  group,
  isOn,
  isSet,
  number,
  numberNot0,
  place,
  settingsOf,
  text,
  type Settings,
} from './settings'
import { shortened, textWidth } from './texts'

/** As many as can be told apart: from then on they begin anew. */
const colours = [
  ...['#80FFA5', '#00DDFF', '#37A2FF', '#FF0087', '#FFBF00', '#7D66D4'],
  ...['#E8743B', '#00897B', '#7A889E', '#9C5B2E', '#B5C41F', '#D9A5F0'],
]

type Series = Record<string, unknown>
type Axis = Record<string, unknown>

/** What one of the two ways to set a bar chart up gives: categories, their value axes, and series over them. */
interface Content {
  categories: string[]
  axes: Axis[]
  series: Series[]
  /** Series by their names, where the legend doesn't simply list them all. */
  titles?: string[]
  pointAt?: Drawing['pointAt']
}

/** Bars, lines and areas over categories. */
export function drawBars({ config, rows, bdev, isOnDark, width, stored }: ChartSource): Drawing {
  const settings = settingsOf(config)
  const list = rowList(rows)
  if (!bdev && !list.length) return {}

  const isAutomatic = isOn(group(settings, 'series').auto)
  const content = bdev
    ? example(settings)
    : isAutomatic
      ? automatic(settings, list, stored)
      : manual(settings, list)
  const isTurned = isOn(settings.xtoy)
  const names = content.titles ?? content.series.map(({ name }) => textOf(name))
  const fit = fitted(settings, names, width)
  const size = categorySize(settings)
  const { axes, series, room, ...figures } = withRoom({
    ...content,
    grid: { ...grid(fit, names, { top: Math.min(70, heightOf(settings) / 4), width }) },
    categoryWidth: Math.max(
      0,
      ...content.categories.map((name) => textWidth(shortened(name, mostOfName(size), size), size)),
    ),
    isTurned,
    isStacked: isOn(settings.stack),
    width,
  })
  const isBelow = !isTurned && !number(settings.rotate)
  const widest = isBelow ? widthBelow(content.categories, room, size) : mostOfName(size)
  const categoryAxis = { ...categoryAxisOf(settings, widest, isOnDark), data: content.categories }
  const option = {
    color: colours,
    title: title(settings, width),
    legend: legend(fit, content.titles),
    grid: figures.grid,
    tooltip: {
      trigger: 'axis',
      confine: true,
      axisPointer: { type: 'cross', crossStyle: { color: '#999' } },
    },
    xAxis: isTurned ? axes.map(turned) : categoryAxis,
    yAxis: isTurned ? categoryAxis : axes,
    series: isTurned ? series.map(({ yAxisIndex, ...one }) => ({ ...one, xAxisIndex: yAxisIndex })) : series,
  } as ChartOption
  return { option, pointAt: content.pointAt }
}

const categorySize = (settings: Settings) => number(settings.axislabelsize) ?? 12

const mostOfName = (size: number) => size * 9

/** Names are as long as their bars have room. Where that is little, they end earlier only if they can be told apart. */
function widthBelow(names: readonly string[], { from, to }: Room, size: number): number {
  const most = mostOfName(size)
  // The library wants this much air around them.
  const each = (to - from) / names.length / 1.31
  if (each >= most) return each
  if (each < size * 3) return most
  const short = names.map((name) => shortened(name, each, size))
  return new Set(short).size < new Set(names).size ? most : each
}

function categoryAxisOf(settings: Settings, widest: number, isOnDark?: boolean): Axis {
  const size = categorySize(settings)
  return given({
    type: 'category',
    name: text(settings.xtitle),
    axisLabel: {
      hideOverlap: true,
      // The library leaves a last label room only when it is told to show it.
      showMaxLabel: true,
      rotate: number(settings.rotate) ?? 0,
      fontSize: size,
      fontWeight: text(settings.axislabelweight) ?? 200,
      ...given({ color: isOnDark ? text(settings.axislabelcolor) : readable(settings.axislabelcolor) }),
      formatter: (name: string) => shortened(name, widest, size),
    },
    axisLine: {
      lineStyle: given({ color: text(settings.axislinecolor), width: number(settings.axislinewidth) }),
    },
    axisPointer: { type: 'shadow', label: { precision: 2 } },
  })
}

/** A value axis that lies below or above the chart. */
function turned({ position, ...axis }: Axis): Axis {
  return { ...axis, position: position === 'right' ? 'top' : 'bottom' }
}

/** One series for each value of a field. */
function automatic(settings: Settings, rows: Row[], stored: ChartSource['stored']): Content {
  const own = group(settings, 'series')
  // Codes are in an order that their names don't have. "10月" stands behind "9月".
  const order = (name: string) =>
    (stored ? textOf(stored(name)) : name).replace(/(?<![\d.])\d+/g, (digits) => digits.padStart(15, '0'))
  const names = distinct(rows, settings.xfield).sort((a, b) =>
    order(a) < order(b) ? -1 : Number(order(a) > order(b)),
  )
  const axis = given({
    type: 'value',
    name: text(own.ytitle),
    min: numberNot0(own.min),
    max: numberNot0(own.max),
  })
  const seriesField = text(own.seriesfield)
  const valueField = text(own.valuefield)
  if (!seriesField || !valueField) return { categories: names, axes: [axis], series: [] }

  const round = rounding([[valueField, own.digital]])
  const groups = grouped(rows, seriesField)
  const { categories, points } = placed([...groups.values()], settings.xfield, names)
  const type = own.chartshap === 'line' ? 'line' : 'bar'
  return {
    categories,
    axes: [axis],
    series: [...groups.keys()].map((name, index) => ({
      name,
      type,
      ...look(settings, own),
      data: points[index]?.map((row) => round.value(row, valueField)),
    })),
    pointAt: (series, index) => round.point(points[series]?.[index], valueField),
  }
}

/** The series and axes that the design lists. */
function manual(settings: Settings, rows: Row[]): Content {
  const names = distinct(rows, settings.xfield)
  const {
    categories,
    points: [points = []],
  } = placed([rows], settings.xfield, names)
  const items = entries(settings, 'seriesvalue')
  const axes = entries(settings, 'yaxis')
  const fields = items.map(({ field }) => textOf(field))
  const round = rounding(items.map(({ field, digital }) => [textOf(field), digital]))
  const titles = items.map((item) => text(item.title) ?? textOf(item.field))
  return {
    categories,
    axes: axes.length ? valueAxes(axes) : [{ type: 'value' }],
    titles,
    series: items.map((item, index) => ({
      name: titles[index],
      type: item.charttype === 'line' || item.charttype === 'area' ? 'line' : 'bar',
      smooth: true,
      ...look(settings, item),
      ...onAxis(item, axes),
      ...(item.charttype === 'area' && { areaStyle: given({ color: areaColour(item) }) }),
      data: points.map((row) => round.value(row, fields[index])),
    })),
    pointAt: (series, index) => round.point(points[index], fields[series]),
  }
}

const isRight = ({ position }: Settings) => position === 'right'

function valueAxes(items: Settings[]): Axis[] {
  return items.map((item, index) => {
    const side = items.filter((other) => isRight(other) === isRight(item))
    const colour = text(item.seriescolor)
    return given({
      type: 'value',
      name: text(side[0]?.name),
      min: numberNot0(item.min),
      max: numberNot0(item.max),
      position: isRight(item) ? 'right' : 'left',
      // Further axes of a side stand beside the first.
      offset: side.indexOf(item) * 48,
      axisLine: colour ? { show: true, lineStyle: { color: colour } } : undefined,
      splitLine: index ? { show: false } : undefined,
    })
  })
}

/** A series stands against the first axis on the side of the one that it names. */
function onAxis(item: Settings, axes: Settings[]): Series {
  const own = axes.find(({ name }) => isSet(name) && textOf(name) === textOf(item.seriesname))
  if (!own) return { yAxisIndex: 0 }
  const colour = text(item.linecolor)
  return {
    yAxisIndex: axes.findIndex((axis) => isRight(axis) === isRight(own)),
    ...(colour && { lineStyle: { color: colour }, itemStyle: { ...radius(item), color: colour } }),
  }
}

function areaColour(item: Settings): unknown {
  const from = text(item.fromcolor) ?? text(item.tocolor)
  const to = text(item.tocolor) ?? from
  return from && to ? gradient(from, to) : text(item.linecolor)
}

const gradient = (top: string, bottom: string) => ({
  type: 'linear',
  x: 0,
  y: 0,
  x2: 0,
  y2: 1,
  colorStops: [
    { offset: 0, color: top },
    { offset: 1, color: bottom },
  ],
})

const radius = ({ barborderradius }: Settings) => given({ borderRadius: number(barborderradius) })

/** What both ways set for a series alike. */
function look(settings: Settings, own: Settings): Series {
  const label = group(group(settings, 'series'), 'label')
  const precision = digitsOf(own.digital)
  // The average of rounded values has no more digits than they have.
  const markLabel = {
    formatter: ({ value }: { value: unknown }) => amountText(formatNumber(value, precision)),
  }
  const marks = [
    isOn(own.showmax) && { type: 'max', name: getLang('最大值') },
    isOn(own.showmin) && { type: 'min', name: getLang('最小值') },
  ].filter(Boolean)
  return given({
    barWidth: Number(own.barwidth) === 0 ? undefined : place(own.barwidth),
    barGap: gap(settings.barCategoryGap),
    itemStyle: radius(own),
    label: given({
      ...unmoved,
      show: isOn(label.show) && !isOn(own.notshowvalue),
      position: labelPlace(label.position, isOn(settings.xtoy) ? 'right' : 'top'),
      fontSize: number(own.fontsize) ?? 12,
      fontWeight: text(own.fontweight) ?? 'normal',
      formatter: ({ value }: { value: unknown }) => amountText(value),
      minMargin: 3,
    }),
    markPoint: marks.length ? { data: marks, label: markLabel } : undefined,
    markLine: isOn(own.showavg)
      ? { data: [{ type: 'average', name: getLang('平均值') }], label: markLabel, precision }
      : undefined,
  })
}

/** In the library a bare number is a multiple of the bar's width; people mean percent. */
function gap(value: unknown): number | string | undefined {
  const width = number(value)
  return width !== undefined && width > 1 ? `${width}%` : place(value)
}

/** Rounds the fields that a chart draws. The rows belong to all who show their data set, so they stay as they are. */
function rounding(fields: [field: string, digits: unknown][]) {
  const places = new Map(fields.map(([field, digits]) => [field, digitsOf(digits)]))
  function value(row: Row | undefined, field = ''): unknown {
    const found = row?.[field]
    return isSet(found) ? (formatNumber(measured(found), places.get(field)) ?? null) : (found ?? null)
  }
  return {
    value,
    point(row: Row | undefined, field: string | undefined) {
      const rounded = row && Object.fromEntries([...places.keys()].map((name) => [name, value(row, name)]))
      return { value: value(row, field), row: row && { ...row, ...rounded } }
    },
  }
}

const digitsOf = (digital: unknown) => Math.min(20, Math.max(0, number(digital) ?? 2))

/** Invented figures, drawn as the design says. The series that it lists show them under their own names. */
function example(settings: Settings): Content {
  const own = group(settings, 'series')
  const isAutomatic = isOn(own.auto)
  // Their bounds are meant for the real figures.
  const yaxis = isAutomatic ? [] : entries(settings, 'yaxis').map((axis) => ({ ...axis, min: 0, max: 0 }))
  const seriesvalue = isAutomatic
    ? []
    : entries(settings, 'seriesvalue').map((item, index) => {
        const field = exampleFields[index % exampleFields.length]
        return { ...item, title: text(item.title) ?? text(item.field) ?? getLang(field ?? ''), field }
      })
  const rows = inLanguage(exampleRows)
  const listed = manual({ ...settings, xfield: 'month', yaxis, seriesvalue }, rows)
  const water = {
    type: 'value',
    name: (isAutomatic && text(own.ytitle)) || getLang('水量'),
    min: 0,
    max: 250,
    axisLabel: { formatter: '{value} ml' },
  }
  const axes = yaxis.length ? listed.axes : [water]
  if (seriesvalue.length) return { ...listed, axes }
  return {
    categories: listed.categories,
    axes,
    series: exampleFields.map((name) => ({
      name: getLang(name),
      type: isAutomatic && own.chartshap === 'line' ? 'line' : 'bar',
      ...look(settings, isAutomatic ? own : {}),
      itemStyle: { ...radius(own), color: gradient('#1CD8A8', '#2FAEF2') },
      data: exampleRows.map((row) => row[name]),
    })),
  }
}

export default chartView(drawBars, barParts)
