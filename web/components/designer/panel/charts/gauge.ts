/*
 * Describes what can be set for a gauge chart as a list of rows, each pairing a label with the
 * path that its value is stored at. A path is therefore part of the saved design: values stored
 * under an old one are not found under a new one.
 */
import { colour, list, number, onByDefault } from '../rows'
import { onScreens, valueField, type ChartRow } from './common'

/**
 * A new colour step has no colour and stands at 0, on a scale that its note gives as 0 to 1.
 * `entry` is a function, so each step added is an object of its own.
 */
export const gaugeRows: readonly ChartRow[] = [
  { label: '指标名称', path: 'options.seriesname' },
  valueField,
  { label: '值显示格式', path: 'options.formater', placeholder: '例如{value}%' },
  { label: '鼠标悬浮显示格式', path: 'options.mouseformater', placeholder: '默认{b} : {c}' },
  { label: '起始角度', path: 'options.startangle', editor: number() },
  { label: '终止角度', path: 'options.endangle', editor: number() },
  { label: '最小值', path: 'options.min', editor: number() },
  { label: '最大值', path: 'options.max', editor: number() },
  { label: '最小值字段', path: 'options.minfield' },
  { label: '最大值字段', path: 'options.maxfield' },
  ...onScreens(
    { label: '显示详情', path: 'options.detailshow', editor: onByDefault() },
    { label: '详情字体大小', path: 'options.detailfontsize' },
  ),
  { label: '圆环厚度', path: 'options.circlewidth', editor: number() },
  {
    label: '区间颜色',
    path: 'options.rangecolor',
    note: '值：0-1之间，代表不同阶梯，颜色自选',
    editor: list({
      inputs: [
        { path: 'range', editor: number(), placeholder: '最大值1' },
        { path: 'color', editor: colour() },
      ],
      add: { text: '添加', entry: () => ({ color: '', range: 0 }) },
    }),
  },
]
