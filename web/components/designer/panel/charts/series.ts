/*
 * Lets a chart's value axes and its series be edited as two lists whose entries open in dialogs. A
 * series refers to its axis by name, in `seriesname`, not by position or id. So the series dialog
 * offers the names of the current axes, and renaming an axis has to carry the new name over to its
 * series.
 */
import { textOf } from '@/lib/format/text'
import { is, not, off } from '../conditions'
import { dialogList, entriesAt } from '../dialog-list'
import { followName } from '../holders'
import { buttons, buttonsOf, colour, list, number, onOff, type PanelRow, type Target } from '../rows'
import { onPages, onScreens, rowsFor, type ChartDesigner, type ChartRow } from './common'

/** Value axes and series of a bar chart, each edited in a dialog. */

export const barShape = (group = ''): PanelRow[] => [
  { label: '条形宽度', path: `${group}barwidth`, editor: number() },
  { label: '条形弧度', path: `${group}barborderradius`, editor: number() },
]

/**
 * `group` is put before each key as it is, so it must bring its own dot: 'options.' gives
 * `options.showmax`. Left empty, the keys are those of the edited entry itself.
 */
export const marksAndFigures = (group = ''): PanelRow[] => {
  const hasFigures = off(`${group}notshowvalue`)
  return [
    { label: '标记最大值', path: `${group}showmax`, editor: onOff() },
    { label: '标记最小值', path: `${group}showmin`, editor: onOff() },
    { label: '标记平均值', path: `${group}showavg`, editor: onOff() },
    { label: '不显示值', path: `${group}notshowvalue`, editor: onOff() },
    { label: '字体大小', path: `${group}fontsize`, editor: number(), when: hasFigures },
    {
      label: '字体粗细',
      path: `${group}fontweight`,
      editor: number(),
      placeholder: '如100、400、600',
      when: hasFigures,
    },
  ]
}

const axisRows: readonly PanelRow[] = [
  { label: '名称', path: 'name' },
  { label: '最大值', path: 'max', editor: number() },
  { label: '最小值', path: 'min', editor: number() },
  { label: '显示位置', path: 'position', editor: buttons('left', 'right') },
  { label: '坐标轴颜色', path: 'seriescolor', editor: colour() },
]

/**
 * On pages an area swaps the single colour for a start and an end colour; on screens it has all
 * three.
 */
const isArea = is('charttype', 'area')

/**
 * The dialog edits a copy of one series, which knows nothing of the axes, so the chart comes in
 * separately to supply their names.
 */
const seriesRows = (chart: Target): readonly ChartRow[] => [
  { label: '名称', path: 'title' },
  { label: '字段名', path: 'field' },
  { label: '小数位数', path: 'digital', editor: number() },
  {
    label: '图形类型',
    path: 'charttype',
    editor: buttons(['line', '折线图'], ['area', '区域图'], ['bar', '条形图']),
  },
  ...onPages(
    { label: '图形颜色', path: 'linecolor', editor: colour(), when: not(isArea) },
    { label: '起始颜色', path: 'fromcolor', editor: colour(), when: isArea },
    { label: '终止颜色', path: 'tocolor', editor: colour(), when: isArea },
  ),
  ...onScreens(
    { label: '区域颜色', path: 'fromcolor', editor: colour(), when: isArea },
    { label: ' --', path: 'tocolor', editor: colour(), when: isArea },
    // Of the line too.
    { label: '图形颜色', path: 'linecolor', editor: colour() },
  ),
  ...barShape(),
  {
    label: '对应系列',
    path: 'seriesname',
    editor: buttonsOf(() => axisNames(chart)),
    note: '图形颜色只对选择了对应系列的图形有效',
  },
  ...marksAndFigures(),
]

/**
 * A chart without axes gives an empty list, as `entriesAt` falls back to one.
 */
const axisNames = (chart: Target) => entriesAt(chart, 'options.yaxis').map(({ name }) => textOf(name))

export const axisList = list({
  ...dialogList({
    path: 'options.yaxis',
    title: '系列定义',
    width: '600px',
    shown: 'name',
    add: '添加序列',
    fresh: () => ({ name: '', min: 0, max: 0, position: 'left', fontcolor: '' }),
    rows: () => axisRows,
    // Runs before the edited copy is written back, so `axis.name` is still the old name and `name`
    // the new one.
    changes(axis, { name }, panel) {
      const { config } = panel
      // Of several with one name, series mean the first.
      if (entriesAt(config, 'options.yaxis').find((one) => one.name === axis.name) !== axis) return
      const series = entriesAt(config, 'options.seriesvalue')
      // Renaming axis "A" to "B" turns each `seriesname` of "A" into "B" and leaves the others. A
      // blank old name is followed by none, and an unchanged name writes nothing.
      followName(
        axis.name,
        series.map((one) => [one, 'seriesname']),
        panel,
      )(name)
    },
  }),
  fixed: true,
})

export const seriesList = (designer: ChartDesigner) =>
  list({
    ...dialogList({
      path: 'options.seriesvalue',
      title: '线条定义',
      width: '600px',
      shown: 'field',
      add: '添加图形',
      // A new series is a bar on the first axis; without axes its `seriesname` is undefined.
      fresh: (chart) => ({ charttype: 'bar', field: '', seriesname: axisNames(chart)[0] }),
      rows: (_isNew, chart) => rowsFor(designer, seriesRows(chart)),
    }),
    fixed: true,
  })
