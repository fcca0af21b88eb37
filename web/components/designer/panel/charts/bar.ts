/*
 * Lists the settings that the property panel offers for bar charts, in the order in which they
 * appear. Rows shared with other charts come from `common`, those for series from `series`. The
 * switch `options.series.auto` divides the table: either the series are drawn by hand, or the
 * chart derives them from fields and `automaticRows` apply. Rows wrapped in `onPages` or
 * `onScreens` belong to one designer and are sorted out later by `rowsFor`.
 */
import { off, on, onlyWhen } from '../conditions'
import { buttons, colour, number, onOff } from '../rows'
import {
  axisLineColour,
  axisSizes,
  axisTitle,
  labels,
  legend,
  legendFont,
  legendLayout,
  onPages,
  onScreens,
  type ChartRow,
} from './common'
import { axisList, barShape, marksAndFigures, seriesList } from './series'

/**
 * This and `isManual` read the same switch in opposite ways, so a row for drawn series and one for
 * automatic series don't apply together.
 */
const isAutomatic = on('options.series.auto')
const isManual = off('options.series.auto')

/** For series that the chart makes of the values of a field. */
const automaticRows: readonly ChartRow[] = [
  { label: '序列字段名', path: 'options.series.seriesfield' },
  { label: '序列值字段', path: 'options.series.valuefield' },
  { label: '小数位数', path: 'options.series.digital', editor: number() },
  { label: 'Y轴名称', path: 'options.series.ytitle' },
  ...onPages({
    label: '图形类型',
    path: 'options.series.chartshap',
    editor: buttons(['bar', '条形图'], ['line', '折线图']),
  }),
  { label: '最大值', path: 'options.series.max', editor: number() },
  { label: '最小值', path: 'options.series.min', editor: number() },
  ...barShape('options.series.'),
  ...marksAndFigures('options.series.'),
]

/**
 * Has no editor yet: both designers store drawn series under the same path, but each edits them
 * with its own kind of `seriesList`, added below.
 */
const drawnSeries = { label: '绑定图形', path: 'options.seriesvalue', when: isManual }

/**
 * The order counts, as `rowsFor` only leaves rows out and never moves them. The switch for
 * automatic series therefore stands before the rows that depend on it.
 */
export const barRows: readonly ChartRow[] = [
  axisTitle,
  { label: 'X轴字体颜色', path: 'options.axislabelcolor', editor: colour() },
  ...onScreens(
    { label: 'X轴字体大小', path: 'options.axislabelsize', editor: number() },
    {
      label: 'X轴字体粗细',
      path: 'options.axislabelweight',
      editor: number(),
      placeholder: '如100、400、600',
    },
  ),
  axisLineColour,
  ...axisSizes,
  { label: '显示标签', path: 'options.series.label.show', editor: onOff() },
  ...onScreens({ label: '相邻条形间隙', path: 'options.barCategoryGap', note: '数字，无间隙填写0' }),
  {
    label: '标签位置',
    path: 'options.series.label.position',
    editor: buttons(
      ['', '默认'],
      'top',
      'left',
      'right',
      'bottom',
      'inside',
      'insideLeft',
      'insideRight',
      'insideTop',
      'insideBottom',
      'insideTopLeft',
      'insideBottomLeft',
      'insideTopRight',
      'insideBottomRight',
    ),
  },
  ...legend(legendLayout),
  ...onScreens(...legendFont()),
  ...labels(),
  { label: 'XY置换', path: 'options.xtoy', editor: onOff() },
  { label: '堆积序列', path: 'options.stack', editor: onOff() },
  { label: '自动序列', path: 'options.series.auto', editor: onOff() },
  { label: '显示序列(Y轴)', path: 'options.yaxis', editor: axisList, when: isManual },
  ...onPages({ ...drawnSeries, editor: seriesList('portal') }),
  ...onScreens({ ...drawnSeries, editor: seriesList('screen') }),
  ...onlyWhen(isAutomatic, automaticRows),
]
