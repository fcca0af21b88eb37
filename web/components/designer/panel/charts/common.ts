/*
 * Holds the panel rows that several kinds of chart share, and the means to keep one table for two
 * designers. A chart's table is put together from these constants and functions, with rows marked
 * by `onPages` or `onScreens` where just one designer offers them. `rowsFor` then picks the rows
 * of one designer from the finished table. Conditions on a row read other options of the same
 * control, so a switch such as the one for the legend governs the rows that belong to it.
 */
import { is, not, on, onlyWhen } from '../conditions'
import { buttons, colour, dataSet, number, onOff, own, type Choice, type PanelRow } from '../rows'
import { fixedName } from '../common-rows'
import TreeDataExample from './TreeDataExample.vue'

/** Rows of all charts, and those that several kinds share. */

/** Portal pages and big screens have one table for each kind of chart. What only one of them offers says so. */
export interface ChartRow extends PanelRow {
  /**
   * Left out, the row belongs to both designers.
   */
  only?: 'portal' | 'screen'
}

/**
 * Marks copies, so a row constant shared between tables stays unmarked. The mark is written last
 * and would replace one that the row already had.
 */
export const onPages = (...rows: readonly PanelRow[]): ChartRow[] =>
  rows.map((row) => ({ ...row, only: 'portal' }))
export const onScreens = (...rows: readonly PanelRow[]): ChartRow[] =>
  rows.map((row) => ({ ...row, only: 'screen' }))

export type ChartDesigner = NonNullable<ChartRow['only']>

/**
 * A row without a mark takes the asked designer as its default and so always passes. Of the two
 * rows for `options.gridtop` in `chartRows`, 'portal' keeps the first and 'screen' the second,
 * whose label names the default of 70.
 */
export const rowsFor = (designer: ChartDesigner, rows: readonly ChartRow[]): readonly PanelRow[] =>
  rows.filter(({ only = designer }) => only === designer)

/** Other charts stand in the middle, whatever is left around their axes. */
const hasAxes = is('type', 'chart-bar', 'chart-scatter')

/**
 * The switch itself stands outside `onlyWhen`; inside, a hidden title could never be switched on
 * again.
 */
const titleRows: readonly PanelRow[] = [
  { label: '显示标题', path: 'options.title.show', editor: onOff() },
  ...onlyWhen(on('options.title.show'), [
    { label: '标题', path: 'options.title.text' },
    { label: '副标题', path: 'options.title.subtext' },
    {
      label: '标题位置',
      path: 'options.title.left',
      editor: buttons(['left', '居左'], ['center', '居中'], ['right', '居右']),
    },
    { label: '标题颜色', path: 'options.title.color', editor: colour() },
    { label: '标题字体大小', path: 'options.title.fontsize', editor: number() },
    { label: '副标题颜色', path: 'options.title.subcolor', editor: colour() },
    { label: '副标题字体大小', path: 'options.title.subfontsize', editor: number() },
  ]),
]

/** They stand above those of the chart's kind. */
export const chartRows: readonly ChartRow[] = [
  // Big screens show it for every type.
  ...onPages(fixedName),
  { label: '高度', path: 'options.height', editor: number() },
  ...onPages({ label: '画布上边距', path: 'options.gridtop', editor: number(), when: hasAxes }),
  ...onScreens({ label: '画布上边距(默认70)', path: 'options.gridtop', editor: number(), when: hasAxes }),
  { label: '画布左边距', path: 'options.gridleft', editor: number(), when: hasAxes },
  { label: '画布右边距', path: 'options.gridright', editor: number(), when: hasAxes },
  { label: '画布下边距', path: 'options.gridbottom', editor: number(), when: hasAxes },
  ...titleRows,
  { editor: own(TreeDataExample), when: is('type', 'chart-sunburst') },
  { label: '数据源', path: 'options.datasource', editor: dataSet() },
  {
    label: '横坐标字段',
    path: 'options.xfield',
    when: not(is('type', 'chart-gauge', 'chart-scatter', 'chart-sunburst', 'chart-tree')),
  },
]

export const valueField: PanelRow = { label: '值字段', path: 'options.yfield' }

/**
 * Shared by `legend` and `legendFont`, so that their rows come and go together.
 */
const hasLegend = on('options.legend.show')

/**
 * `more` goes between the switch and the margins, under the legend's condition.
 * `legend(legendLayout)` gives switch, layout, left, top; `legend()` gives the same without the
 * layout.
 */
export const legend = (...more: PanelRow[]): readonly PanelRow[] => [
  { label: '显示图例', path: 'options.legend.show', editor: onOff() },
  ...onlyWhen(hasLegend, [
    ...more,
    { label: '图例左边距', path: 'options.legend.left', editor: number() },
    { label: '图例上边距', path: 'options.legend.top', editor: number() },
  ]),
]
/**
 * Carries no condition of its own and gets one by being handed to `legend`. Put straight into a
 * table, it would show without a legend too.
 */
export const legendLayout: PanelRow = {
  label: '图例布局',
  path: 'options.legend.orient',
  editor: buttons(['horizontal', '横向'], ['vertical', '纵向']),
}
/**
 * These rows are spread into a table beside `legend`, often for one designer alone, so each brings
 * the condition itself. `mark` goes before both labels; without it they read just 字体颜色 and 字体大小.
 */
export const legendFont = (mark = ''): readonly PanelRow[] => [
  { label: `${mark}字体颜色`, path: 'options.legend.color', editor: colour(), when: hasLegend },
  { label: `${mark}字体大小`, path: 'options.legend.fontsize', editor: number(), when: hasLegend },
]

/**
 * Exported for rows outside `labels` that make sense only with labels shown, such as the funnel's
 * display format.
 */
export const hasLabels = on('options.series.label.show')

/** The labels of slices, stages, bars and bubbles. */
export const labels = (...more: Choice[]): readonly PanelRow[] => [
  { label: '显示系列文本', path: 'options.series.label.show', editor: onOff() },
  {
    label: '系列文本位置',
    path: 'options.series.label.position',
    editor: buttons(['', '默认'], ['outside', '外侧'], ['inside', '内测'], ...more),
    when: hasLabels,
  },
]

/** The label under the pointer. */
export const raisedLabel = (...more: PanelRow[]): readonly PanelRow[] => [
  { label: '显示高亮系列文本', path: 'options.series.emphasis.label.show', editor: onOff() },
  ...onlyWhen(on('options.series.emphasis.label.show'), [
    ...more,
    { label: '高亮文本字体大小', path: 'options.series.emphasis.label.fontSize', editor: number() },
    {
      label: '显示高亮系列字体类型',
      path: 'options.series.emphasis.label.fontWeight',
      editor: buttons(['normal', '正常'], ['bold', '加粗']),
    },
  ]),
]

/** The colours of slices and stages, as one text. */
export const colourList = (label: string): PanelRow => ({
  label,
  path: 'options.color',
  note: '填写颜色值，多个用逗号分开,比如: #cccccc,#f1f1f1,#e2f1f1',
})

/** Of the axis below the chart. */
export const axisTitle: PanelRow = { label: 'X轴名称', path: 'options.xtitle' }
export const axisLineColour: PanelRow = {
  label: 'X轴线颜色',
  path: 'options.axislinecolor',
  editor: colour(),
}
export const axisSizes: readonly PanelRow[] = [
  { label: 'X轴宽度', path: 'options.axislinewidth', editor: number() },
  { label: 'x轴文本旋转角度(0-180)', path: 'options.rotate', editor: number() },
]
