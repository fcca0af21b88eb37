import type { ChartOption } from '@/kit/chart/option'
import { scatterParts } from '@/kit/chart/parts/scatter'
import { shownFigure } from '@/lib/format/numbers'
import { textOf } from '@/lib/format/text'
import { bound } from './bound'
import { chartView } from './chart-view'
import type { ChartSource, Drawing } from './drawing'
import { fitted, grid, labelLayout, labelPlace, legend, title } from './frame'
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

/** Bubbles by two values of their rows; one series for each value of a class field. */
export function drawScatter({ config, rows, bdev, isOnDark = false, width }: ChartSource): Drawing {
  const settings = settingsOf(config)
  const list = rowList(rows)
  if (!bdev && !list.length) return {}

  const fields = [textOf(settings.xfield), textOf(settings.yfield), ...names(settings.otherfield)]
  const classes = grouped(list, settings.classfield)
  const points = [...classes.values()].map((group) =>
    group.map((row) => ({ row, values: fields.map((field) => row[field]) })),
  )
  const colours = entries(settings, 'rangecolor')
  const series = bdev
    ? exampleSeries.map(({ size, ...one }, index) => ({
        ...template(settings, 3),
        ...one,
        ...(colours[index] && bubbles(colours[index])),
        symbolSize: size,
      }))
    : [...classes.keys()].map((name, index) => ({
        ...template(settings, positionOf(fields, settings.displayfield)),
        name,
        ...bubbles(colours[index]),
        symbolSize: sizes(positionOf(fields, settings.sizefield)),
        data: points[index]?.map(({ values }) => values),
      }))
  const classNames = series.map(({ name }) => name)
  const fit = fitted(settings, classNames, width)
  const head = title(settings, width) as { textStyle?: object }
  const paper = isOnDark ? darkPaper : lightPaper
  const { ground, ink } = paper
  const upwards = axis(settings, paper, {
    name: settings.ytitle,
    colour: settings.yaxiscolor,
    lineColour: settings.yaxislinecolor,
  })
  const option = {
    backgroundColor: ground,
    title: { ...head, textStyle: { color: ink, ...head.textStyle } },
    legend: legend(fit, classNames, { color: ink }),
    grid: grid(fit, classNames, { width }),
    tooltip: { show: false },
    xAxis: {
      ...axis(settings, paper, {
        name: settings.xtitle,
        colour: settings.axiscolor,
        lineColour: settings.axislinecolor,
        angle: settings.rotate,
      }),
      ...(bdev
        ? { min: 0, max: 'dataMax' }
        : {
            min: bound(settings.xmin, ({ min }) => min),
            max: bound(settings.xmax, ({ max }) => max),
          }),
    },
    yAxis: {
      ...upwards,
      // Above the highest value the axis ends at any figure.
      axisLabel: { ...upwards.axisLabel, showMaxLabel: isSet(settings.ymax) },
      scale: true,
      min: bdev ? 0 : bound(settings.ymin, ({ min }) => min),
      max: bound(bdev ? '' : settings.ymax, ({ max }) => max * (max < 0 ? 0.9 : 1.1)),
    },
    series,
  } as ChartOption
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

const shortNumber = new Intl.NumberFormat('en', { maximumSignificantDigits: 5 })

interface AxisLook {
  name: unknown
  colour: unknown
  lineColour: unknown
  angle?: unknown
}

function axis(
  settings: Settings,
  { ink, line, grid }: Pick<typeof lightPaper, 'ink' | 'line' | 'grid'>,
  { name, colour, lineColour, angle }: AxisLook,
) {
  return given({
    type: 'value',
    name: text(name),
    nameTextStyle: { color: ink },
    axisLabel: {
      color: text(colour) ?? ink,
      hideOverlap: true,
      // The ends of the axis are values of the data, with all their places.
      formatter: shortNumber.format,
      rotate: number(angle) ?? 0,
    },
    axisLine: {
      show: true,
      lineStyle: given({ color: text(lineColour) ?? line, width: number(settings.axislinewidth) }),
    },
    splitLine: { lineStyle: { type: 'dashed', color: grid } },
  })
}

function positionOf(fields: readonly string[], name: unknown): number | undefined {
  const position = fields.indexOf(text(name) ?? '')
  return position < 0 ? undefined : position
}

function sizes(position: number | undefined) {
  if (position === undefined) return 20
  return (values: readonly unknown[]) => Math.max(0, number(values[position]) ?? 20)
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
      show: isOn(label.show),
      color: text(label.color) ?? '#ccc',
      position: labelPlace(label.position),
      ...(!isSet(label.color) && outline),
    }),
    labelLayout,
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
