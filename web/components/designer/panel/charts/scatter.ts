/*
 * Builds the rows of a scatter chart from shared axis, legend and label rows and from its own.
 * `boundRows` is called once for each axis, so 'X' gives `options.xmax` and `options.xmin`, and
 * 'Y' the same with a y. These bounds have no number editor since they may be expressions: with a
 * largest value of 200, `value.max*1.1` comes to 220.
 */
import { colour, list, onOff, type PanelRow } from '../rows'
import {
  axisLineColour,
  axisSizes,
  axisTitle,
  hasLabels,
  labels,
  legend,
  legendFont,
  legendLayout,
  raisedLabel,
} from './common'

/** The ends of an axis, which may depend on the data. */
const boundRows = (axis: 'X' | 'Y'): PanelRow[] => [
  {
    label: `${axis}轴最大值`,
    path: `options.${axis.toLowerCase()}max`,
    placeholder: 'value.max*1.1',
    note: 'value.max最大值，系统默认 value.max*1.1',
  },
  {
    label: `${axis}轴最小值`,
    path: `options.${axis.toLowerCase()}min`,
    placeholder: 'value.min*1',
    note: 'value.min最小值，系统默认 value.min*1',
  },
]

/**
 * The size and display fields repeat a name given in the rows above them: with `otherfield` as
 * `a,b`, `sizefield` may be `b`.
 */
const fieldRows: readonly PanelRow[] = [
  { label: '维度(图例)字段', path: 'options.classfield' },
  { label: '*X轴字段', path: 'options.xfield' },
  { label: '*Y轴字段', path: 'options.yfield' },
  { label: '其他字段(多字段逗号隔开)', path: 'options.otherfield' },
  { label: '气泡大小字段(从上面字段内选择)', path: 'options.sizefield' },
  { label: '气泡显示字段(从上面字段内选择)', path: 'options.displayfield' },
]

/**
 * The label colour depends on `hasLabels`; the other rows written out here have no condition. A
 * colour range keeps both its ends in one entry, as `color1` and `color2`.
 */
export const scatterRows: readonly PanelRow[] = [
  axisTitle,
  ...boundRows('X'),
  axisLineColour,
  { label: 'X轴字体颜色', path: 'options.axiscolor', editor: colour() },
  { label: 'Y轴名称', path: 'options.ytitle' },
  ...boundRows('Y'),
  { label: 'Y轴线颜色', path: 'options.yaxislinecolor', editor: colour() },
  { label: 'Y轴字体颜色', path: 'options.yaxiscolor', editor: colour() },
  ...axisSizes,
  { label: '显示标签', path: 'options.series.label.show', editor: onOff() },
  { label: '标签颜色', path: 'options.series.label.color', editor: colour(), when: hasLabels },
  ...legend(legendLayout),
  ...legendFont('例'),
  ...labels(),
  ...raisedLabel({
    label: '高亮文本字体颜色',
    path: 'options.series.emphasis.label.color',
    editor: colour(),
  }),
  ...fieldRows,
  {
    label: '颜色范围(多种颜色逗号分隔)',
    path: 'options.rangecolor',
    editor: list({
      inputs: [
        { path: 'color1', editor: colour() },
        { label: '--', path: 'color2', editor: colour() },
      ],
      add: { text: '添加', entry: () => ({ color1: '', color2: '' }) },
    }),
  },
]
