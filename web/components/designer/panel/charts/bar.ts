import { all, off, on } from '../conditions'
import { buttons, colour, number, onOff, text, type PanelRow } from '../rows'
import {
  axisLineColour,
  axisLineWidth,
  axisTextAngle,
  axisTitle,
  labelPlace,
  labelShown,
  legendLayout,
  legendPlace,
  legendShown,
  raisedLabelFont,
  raisedLabelShown,
} from './common'
import { axisList, barShape, marksAndFigures, seriesList } from './series'

const isAutomatic = on('options.series.auto')
const isManual = off('options.series.auto')

/** For series that the chart makes of the values of a field. */
const automaticRows: readonly PanelRow[] = [
  { label: '序列字段名', path: 'options.series.seriesfield', editor: text() },
  { label: '序列值字段', path: 'options.series.valuefield', editor: text() },
  { label: '小数位数', path: 'options.series.digital', editor: number() },
  { label: 'Y轴名称', path: 'options.series.ytitle', editor: text() },
  {
    label: '图形类型',
    path: 'options.series.chartshap',
    editor: buttons(['bar', '条形图'], ['line', '折线图']),
  },
  { label: '最大值', path: 'options.series.max', editor: number() },
  { label: '最小值', path: 'options.series.min', editor: number() },
  ...barShape('options.series.'),
  ...marksAndFigures('options.series.'),
]

export const barRows: readonly PanelRow[] = [
  axisTitle,
  { label: 'X轴字体颜色', path: 'options.axislabelcolor', editor: colour() },
  axisLineColour,
  axisLineWidth,
  axisTextAngle,
  { label: '显示标签', path: 'options.series.label.show', editor: onOff() },
  {
    label: '标签位置',
    path: 'options.series.label.position',
    editor: buttons(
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
  legendShown,
  legendLayout,
  ...legendPlace,
  labelShown,
  labelPlace(),
  raisedLabelShown,
  ...raisedLabelFont,
  { label: 'XY置换', path: 'options.xtoy', editor: onOff() },
  { label: '堆积序列', path: 'options.stack', editor: onOff() },
  { label: '自动序列', path: 'options.series.auto', editor: onOff() },
  { label: '显示序列(Y轴)', path: 'options.yaxis', editor: axisList, when: isManual },
  { label: '绑定图形', path: 'options.seriesvalue', editor: seriesList, when: isManual },
  ...automaticRows.map(({ when, ...row }) => ({ ...row, when: when ? all(isAutomatic, when) : isAutomatic })),
]
