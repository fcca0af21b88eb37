/*
 * Turns rows into a bubble chart with one series for each class value. Each row becomes an array
 * of values in the order x field, y field, other fields; positions in that array then decide sizes
 * and label texts. The bounds of the axes also go into their tick texts, which must know the ends
 * beforehand. With bdev set, invented series take the place of the rows' own and no point lookup
 * is returned. Labels are laid out later and find their point by series and data index, so groups
 * and series must keep one order.
 */
import type { ChartOption } from '@/kit/chart/option'
import { scatterParts } from '@/kit/chart/parts/scatter'
import { amountText, measured, shownFigure } from '@/lib/format/numbers'
import { textOf } from '@/lib/format/text'
import { bound, type Extent } from './bound'
import { chartView } from './chart-view'
import type { ChartSource, Drawing } from './drawing'
import { fitted, grid, heightOf, legend, title } from './frame'
import { keptWhole, labelPlace, unmoved, type PlacedLabel } from './labels'
import { grouped, rowList } from './rows'
import {
  entries,
  given,
  group,
  isOn,
  isSet,
  names,
  number,
  settingsOf,
  text,
  type Settings,
} from './settings'
import { exampleSeries } from './scatter-example'
import { textWidth } from './texts'
import { tickText } from './ticks'

/** Bubbles by two values of their rows; one series for each value of a class field. */
export function drawScatter({ config, rows, bdev, isOnDark = false, width }: ChartSource): Drawing {
  const settings = settingsOf(config)
  const list = rowList(rows)
  if (!bdev && !list.length) return {}

  // The order matters: x and y must stay at 0 and 1, where the axes, the tick texts and the usual
  // label read them.
  const fields = [textOf(settings.xfield), textOf(settings.yfield), ...names(settings.otherfield)]
  const classes = grouped(list, settings.classfield)
  const points = [...classes.values()].map((group) =>
    group.map((row) => ({
      row,
      // The others may be names.
      values: fields.map((field, place) => (place < 2 ? measured(row[field]) : row[field])),
    })),
  )
  const shown = positionOf(fields, settings.displayfield)
  const colours = entries(settings, 'rangecolor')
  // Sizes are worked out over the points of all classes together, so that bubbles of different
  // series can be compared.
  const sizes = sizesOf(
    points.flatMap((group) => group.map(({ values }) => values)),
    positionOf(fields, settings.sizefield),
  )
  // Later spreads win, so a series' own itemStyle replaces the template's. With two colours set,
  // series 0 and 1 take them, series 2 gets the default gradient, and from series 3 on the empty
  // itemStyle leaves the colour to the library.
  const series = bdev
    ? exampleSeries().map(({ size, ...one }, index) => ({
        ...template(settings, 3),
        ...one,
        ...(colours[index] && bubbles(colours[index])),
        symbolSize: size,
      }))
    : [...classes.keys()].map((name, index) => ({
        ...template(settings, shown),
        name,
        // Of those without a colour of their own one has the usual, and the others those of all charts.
        ...(index > colours.length ? { itemStyle: {} } : bubbles(colours[index])),
        symbolSize: sizes,
        data: points[index]?.map(({ values }) => values),
      }))
  // The text of the raised label is looked up here because its width decides where that label can
  // stand.
  const labelLayout = (label: BubbleLabel) => {
    const { seriesIndex, dataIndex } = label
    const value = shown === undefined ? '' : points[seriesIndex]?.[dataIndex]?.values[shown]
    return layoutOf(label, settings, textOf(shownFigure(value)), width)
  }
  const classNames = series.map(({ name }) => name)
  // Legend and grid both get this same fit, so that they reckon with the same settings.
  const fit = fitted(settings, classNames, width)
  const head = title(settings, width) as { textStyle?: object }
  const paper = isOnDark ? darkPaper : lightPaper
  const { ground, ink } = paper
  const xmin = bound(bdev ? '' : settings.xmin, ({ min }) => (bdev ? 0 : min))
  const xmax = bound(bdev ? '' : settings.xmax, ({ max }) => max)
  const ymin = bound(bdev ? '' : settings.ymin, ({ min }) => (bdev ? 0 : min))
  // The factor moves the end upwards for either sign: a highest value of 200 gives 220, one of -50
  // gives -45.
  const ymax = bound(bdev ? '' : settings.ymax, ({ max }) => max * (max < 0 ? 0.9 : 1.1))
  // Applies the axis' own bounds to the extent of all series, so that the tick format suits the
  // ends that will be drawn. The share is the part of the chart's width that a tick text may take:
  // 0.12 of 600 pixels is 72. Without a width the room is endless and figures are never shortened.
  const ticks = (position: number, min: typeof xmin, max: typeof xmin, share: number) => {
    const extent = extentOf(series.flatMap(({ data = [] }) => data.map((point) => number(point[position]))))
    return endTickText({ min: min(extent), max: max(extent) }, (width ?? Infinity) * share)
  }
  // Kept apart because the y axis changes its axisLabel below and must carry over the colour and
  // formatter in it.
  const upwards = axis(settings, paper, {
    ticks: ticks(1, ymin, ymax, 0.2),
    name: settings.ytitle,
    colour: settings.yaxiscolor,
    lineColour: settings.yaxislinecolor,
  })
  const option = {
    backgroundColor: ground,
    title: { ...head, textStyle: { color: ink, ...head.textStyle } },
    legend: legend(fit, classNames, { color: ink }),
    grid: grid(fit, classNames, { top: Math.min(60, heightOf(settings) / 4), width }),
    tooltip: { show: false },
    xAxis: {
      ...axis(settings, paper, {
        ticks: ticks(0, xmin, xmax, 0.12),
        name: settings.xtitle,
        colour: settings.axiscolor,
        lineColour: settings.axislinecolor,
        angle: settings.rotate,
      }),
      min: xmin,
      max: xmax,
    },
    yAxis: {
      ...upwards,
      // Above the highest value the axis ends at any figure.
      axisLabel: { ...upwards.axisLabel, showMaxLabel: isSet(settings.ymax) },
      scale: true,
      min: ymin,
      max: ymax,
    },
    series: series.map((one) => ({ ...one, labelLayout })),
  } as ChartOption
  // Gives the values in the order of the fields with the whole row behind them, or undefined where
  // no point has these indices.
  const pointAt: Drawing['pointAt'] = (series, index) => {
    const point = points[series]?.[index]
    return point && [...point.values, point.row]
  }
  return bdev ? { option } : { option, pointAt }
}

/** What the chart is drawn on: light in every theme, so what is written on it is dark. */
const lightPaper = {
  ground: {
    type: 'radial',
    x: 0.3,
    y: 0.3,
    r: 0.8,
    colorStops: [
      { offset: 0, color: '#f7f8fa' },
      { offset: 1, color: '#cdd0d5' },
    ],
  },
  ink: '#4a5565',
  line: '#b9c1cd',
  grid: '#d4dae3',
}

/** On the wall of a dark room it would be a lamp. */
const darkPaper = { ground: 'transparent', ink: '#ccc', line: '#566173', grid: '#3d4656' }

/** The usual grey of labels can't be read on the ground without it. */
const outline = { textBorderColor: lightPaper.ink, textBorderWidth: 3 }

/** The ends of these axes are values of the data, with more places than the ticks between them need. */
function endTickText({ min, max }: Extent, room: number) {
  // The narrower the range, the more places: from 0 to 20 a fifth is 4, which gives 2 places; from
  // 0 to 2000 it is 400, which gives 0. Equal ends are taken out first, as the logarithm of 0 is
  // not finite.
  const places = max > min ? 2 - Math.floor(Math.log10((max - min) / 5)) : 2
  const longest = Math.max(Math.abs(min), Math.abs(max))
  // Number formats throw on a negative count of places, which ranges of 5000 and more would give
  // without the lower limit. Rounding the reach leaves fractions out of the width test.
  return tickText(Math.round(longest), room, Math.min(Math.max(places, 0), 10))
}

function extentOf(values: readonly (number | undefined)[]): Extent {
  const found = values.filter((value) => value !== undefined)
  // Starts from the first value found and not from 0, which would otherwise count as a value of
  // the data. Without any values both ends are 0.
  return found.reduce(
    (extent, value) => ({ min: Math.min(extent.min, value), max: Math.max(extent.max, value) }),
    { min: found[0] ?? 0, max: found[0] ?? 0 },
  )
}

interface AxisLook {
  ticks: (value: number) => string
  name: unknown
  colour: unknown
  lineColour: unknown
  angle?: unknown
}

function axis(
  settings: Settings,
  { ink, line, grid }: Pick<typeof lightPaper, 'ink' | 'line' | 'grid'>,
  { ticks, name, colour, lineColour, angle }: AxisLook,
) {
  return given({
    type: 'value',
    name: text(name),
    nameTextStyle: { color: ink },
    axisLabel: {
      color: text(colour) ?? ink,
      hideOverlap: true,
      formatter: ticks,
      rotate: number(angle) ?? 0,
    },
    axisLine: {
      show: true,
      lineStyle: given({ color: text(lineColour) ?? line, width: number(settings.axislinewidth) }),
    },
    splitLine: { lineStyle: { type: 'dashed', color: grid } },
  })
}

/**
 * Undefined stands for a field that is not in the list, since position 0 is a valid answer.
 */
function positionOf(fields: readonly string[], name: unknown): number | undefined {
  const position = fields.indexOf(text(name) ?? '')
  return position < 0 ? undefined : position
}

/** Values that bubbles could have in pixels are their sizes; the areas of others stand in their relation. */
function sizesOf(points: readonly (readonly unknown[])[], position: number | undefined) {
  if (position === undefined) return 20
  // A value that is no number counts as 20, the same as without a size field, and a negative one
  // as 0.
  const sizeOf = (values: readonly unknown[]) => Math.max(0, number(measured(values[position])) ?? 20)
  const largest = points.reduce((most, values) => Math.max(most, sizeOf(values)), 0)
  if (largest <= mostPixels) return sizeOf
  // With a largest value of 400, that bubble is 60 pixels wide and one of 100 is 30, a quarter of
  // the area. The largest is above 100 here, so the division can't meet 0.
  return (values: readonly unknown[]) => Math.sqrt(sizeOf(values) / largest) * 60
}

const mostPixels = 100

interface BubbleLabel extends PlacedLabel {
  seriesIndex: number
  dataIndex: number
  rect: { x: number; width: number }
}

/** The label under the pointer stands where the other one does, and has the room alone when that is hidden. */
function layoutOf(label: BubbleLabel, settings: Settings, raisedText: string, width = Infinity) {
  const series = group(settings, 'series')
  const room = { from: 4, to: width - 4 }
  // A label that is shown all the time keeps its own rectangle and is only fitted into the room.
  if (isOn(group(series, 'label').show)) return keptWhole(label, room)
  // The fallback must equal the font size in the template's emphasis label, or the measured width
  // would not match the text.
  const size = number(group(group(series, 'emphasis'), 'label').fontSize) ?? 16
  const raisedWidth = textWidth(raisedText, size)
  // Centres the text on its bubble: a bubble from 100 that is 40 wide and a text of 60 give 90.
  const x = label.rect.x + (label.rect.width - raisedWidth) / 2
  return keptWhole({ align: 'center', labelRect: { x, width: raisedWidth } }, room)
}

/** What all series begin with; the label under the pointer shows the value at a position of the point. */
function template(settings: Settings, shown: number | undefined) {
  const series = group(settings, 'series')
  const label = group(series, 'label')
  const raised = group(group(series, 'emphasis'), 'label')
  return {
    type: 'scatter',
    ...bubbles(),
    label: given({
      ...unmoved,
      show: isOn(label.show),
      color: text(label.color) ?? '#ccc',
      position: labelPlace(label.position),
      // Position 1 is the y value, whatever field the raised label shows.
      formatter: ({ data }: { data: unknown[] }) => amountText(data[1]),
      ...(!isSet(label.color) && outline),
    }),
    emphasis: {
      focus: 'series',
      label: {
        show: isOn(raised.show),
        color: text(raised.color) ?? '#ccc',
        fontSize: number(raised.fontSize) ?? 16,
        fontWeight: text(raised.fontWeight) ?? 'normal',
        position: 'top',
        ...(!isSet(raised.color) && outline),
        formatter: ({ data }: { data: unknown[] }) =>
          shown === undefined ? '' : textOf(shownFigure(data[shown])),
      },
    },
  }
}

/**
 * One colour alone fills both stops, so the bubble is flat; without any, both stops have their
 * defaults.
 */
function bubbles({ color1, color2 }: Settings = {}) {
  return {
    itemStyle: {
      shadowBlur: 10,
      shadowColor: 'rgba(120, 36, 50, 0.5)',
      shadowOffsetY: 5,
      color: {
        type: 'radial',
        x: 0.4,
        y: 0.3,
        r: 1,
        colorStops: [
          { offset: 0, color: text(color1) ?? 'rgb(251, 118, 123)' },
          { offset: 1, color: text(color2) ?? text(color1) ?? 'rgb(204, 46, 72)' },
        ],
      },
    },
  }
}

export default chartView(drawScatter, scatterParts)
