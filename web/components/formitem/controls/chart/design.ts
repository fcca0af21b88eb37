/*
 * Describes each kind of chart to the designers of portal pages and big screens. The constants
 * hold default settings that several charts have in common, and chart() lays a kind's own options
 * over the common ones, then the screen's options over those. The merging goes one level deep: a
 * nested object such as title or series replaces the earlier one whole and has to repeat what it
 * wants to keep.
 */
import type { ControlDescriptor } from '@common/design'
import { defineDesign } from '@/components/designer/core/control-design'
import { barRows } from '@/components/designer/panel/charts/bar'
import { chartRows, rowsFor, type ChartRow } from '@/components/designer/panel/charts/common'
import { funnelRows } from '@/components/designer/panel/charts/funnel'
import { gaugeRows } from '@/components/designer/panel/charts/gauge'
import { pieRows } from '@/components/designer/panel/charts/pie'
import { radarRows } from '@/components/designer/panel/charts/radar'
import { scatterRows } from '@/components/designer/panel/charts/scatter'
import { sunburstRows } from '@/components/designer/panel/charts/sunburst'
import { treeRows } from '@/components/designer/panel/charts/tree'
import type { EventRow } from '@/components/designer/panel/rows'

/**
 * What sets one kind of chart apart from the others; chart() adds the rest.
 */
interface Kind {
  type: string
  title: string
  /** Of a picture in the palette. */
  icon: string
  options: object
  rows: readonly ChartRow[]
  /** What the palette of big screens says otherwise. */
  screen?: { icon?: string; options?: object }
}

/**
 * Portal pages and big screens word the hint differently, so only the title is passed in.
 */
const clickEvent = (title: string): EventRow[] => [{ key: 'clickevent', label: '点击事件', title }]

/**
 * Turns a kind into a full design. Rows common to all charts come before its own, and rowsFor then
 * picks those meant for each designer. No rows are given for forms.
 */
function chart({ type, title, icon, options, rows, screen = {} }: Kind) {
  const look = { type, title, icon, clickevent: '' }
  // Later spreads win: a pie's title is first heading, then greyHeading from shares, and on big
  // screens the title that its screen options give.
  const own = { ...common, ...options }
  const allRows = [...chartRows, ...rows]
  return defineDesign({
    type,
    defaults: { ...look, options: own } as ControlDescriptor,
    variants: {
      screen: {
        defaults: {
          ...look,
          icon: screen.icon ?? icon,
          options: { ...own, ...screen.options },
        } as ControlDescriptor,
      },
    },
    preview: { frame: 'none' },
    rows: { portal: rowsFor('portal', allRows), screen: rowsFor('screen', allRows) },
    events: {
      portal: clickEvent(`按钮点击,参数:para,通过para.data${type === 'chart-tree' ? '取值' : ''}`),
      screen: clickEvent('按钮点击,参数:para'),
    },
  })
}

/**
 * This and the constants below are put into the defaults of several charts by reference, so
 * altering one in place would alter each chart that uses it.
 */
const heading = { text: '', subtext: '', left: 'center', show: true }
const legend = { orient: 'vertical', show: true, left: 10, top: 0 }
/**
 * Sample names, for charts whose legend starts out with entries.
 */
const named = { ...legend, data: ['直接访问', '邮件营销', '联盟广告', '视频广告', '搜索引擎'] }

/**
 * The base under each chart's options. A chart that names one of these keys, as the funnel does
 * with tooltip, loses the value given here.
 */
const common = {
  datasource: '',
  height: 400,
  yfield: '',
  title: heading,
  label: { show: true, position: '' },
  tooltip: { trigger: 'item', formatter: '{a} <br/>{b}: {c} ({d}%)' },
  legend,
}

/**
 * Unlike the common tooltip it has no first line with {a}.
 */
const plainTooltip = { trigger: 'item', formatter: '{b}: {c} ({d}%)' }
const radius = { min: '50%', max: '70%' }
const emphasis = { label: { show: true, fontSize: '30', fontWeight: 'bold' } }

const greyHeading = { ...heading, color: '#ccc' }

/**
 * Settings that the pie and the radar start with. The label is hidden at first, but emphasis shows
 * it in large bold type.
 */
const shares = {
  xfield: '',
  radius,
  title: greyHeading,
  legend: named,
  series: { label: { show: false, position: 'center', formatter: '' }, emphasis },
}

/**
 * Settings that the bar and scatter charts start with. Axes and series begin as empty lists, and
 * auto is off, so unsetBars finds nothing lacking in a new bar chart.
 */
const overAxes = {
  xfield: '',
  radius,
  legend: named,
  axislabelcolor: '#ccc',
  axislinecolor: '#0087ED',
  axislinewidth: 1,
  yaxis: [],
  seriesvalue: [],
  series: {
    label: { show: false, position: 'center' },
    auto: false,
    max: 0,
    min: 0,
    showmax: false,
    showmin: false,
    showavg: false,
    barwidth: 0,
    seriesfield: '',
    valuefield: '',
    emphasis,
  },
}

/**
 * The screen title spreads greyHeading again because it replaces the whole title; with the three
 * new keys alone the texts and the colour would be lost.
 */
export const pieChart = chart({
  type: 'chart-pie',
  title: '饼图',
  icon: 'chart_pie',
  options: shares,
  rows: pieRows,
  screen: { options: { title: { ...greyHeading, fontsize: 16, subcolor: '#ccc', subfontsize: 16 } } },
})

/**
 * Adds two empty lists to the settings of the pie, and borrows its picture in the palette of big
 * screens.
 */
export const radarChart = chart({
  type: 'chart-radar',
  title: '雷达图',
  icon: 'chart_radar',
  options: { ...shares, indicator: [], areacolor: [] },
  rows: radarRows,
  screen: { icon: 'chart_pie' },
})

/**
 * Has the settings of the bar chart and an empty rangecolor besides; on big screens it also shows
 * the bar chart's picture.
 */
export const scatterChart = chart({
  type: 'chart-scatter',
  title: '气泡图',
  icon: 'chart_scatter',
  options: { ...overAxes, rangecolor: [] },
  rows: scatterRows,
  screen: { icon: 'chart_bar' },
})

/** The settings of a dial, which another chart carries along. */
const scale = { radius, seriesname: '', usermax: true, min: 0, max: 100 }
const dial = { startangle: 225, endangle: 45, formater: '{value}' }

/**
 * On portal pages the legend stays the common one without names; big screens put the sample names
 * in its place.
 */
export const gaugeChart = chart({
  type: 'chart-gauge',
  title: '仪表图',
  icon: 'chart_yb',
  options: { ...scale, rangecolor: [], circlewidth: 30, ...dial },
  rows: gaugeRows,
  screen: { options: { legend: named } },
})

/** Only big screens offer it. */
export const sunburstChart = chart({
  type: 'chart-sunburst',
  title: '旭日图',
  icon: 'chart_yb',
  options: {
    ...scale,
    ...dial,
    mapcolor: ['#2F93C8', '#AEC48F', '#FFDB5C', '#F98862'].map((color) => ({ color })),
  },
  rows: sunburstRows,
})

/**
 * Gives no title or legend of its own, so both come from common.
 */
export const funnelChart = chart({
  type: 'chart-funnel',
  title: '漏斗图',
  icon: 'chart_funnel',
  options: {
    xfield: '',
    tooltip: plainTooltip,
    series: { gap: 2, label: { show: true, position: 'center', formatter: '{b}:{c}' }, emphasis },
  },
  rows: funnelRows,
  screen: { icon: 'chart_ld' },
})

/**
 * Nearly all that is special to a tree lies in series. Margins are texts in percent, and the
 * label's offset is one text, '0,10', rather than a pair of numbers.
 */
export const treeChart = chart({
  type: 'chart-tree',
  title: '树图',
  icon: 'chart_tree',
  options: {
    xfield: '',
    tooltip: plainTooltip,
    series: {
      gap: 2,
      orient: 'TB',
      edgeShape: 'curve',
      layout: 'orthogonal',
      symbolSize: 7,
      initialTreeDepth: 3,
      symbol: 'circle',
      top: '10%',
      bottom: '22%',
      left: '8%',
      right: '20%',
      line: { color: '#ccc', width: 1.5, shadowColor: '#ccc', shadowBlur: 10 },
      leaves: { rotate: 0, position: 'bottom' },
      itemStyle: { color: 'green', borderColor: '#c23531', borderWidth: 1.5 },
      label: {
        rotate: 0,
        show: true,
        position: 'top',
        formatter: '{b}:{c}',
        fontSize: 14,
        fontWeight: 200,
        offset: '0,10',
        color: '#000',
      },
      emphasis,
    },
  },
  rows: treeRows,
})

/**
 * Takes overAxes unchanged, so an edit there alters new bar charts directly.
 */
export const barChart = chart({
  type: 'chart-bar',
  title: '柱状图',
  icon: 'chart_bar',
  options: overAxes,
  rows: barRows,
})
