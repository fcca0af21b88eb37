/*
 * Puts together what can be set for a pie chart, largely from rows shared with other charts.
 */
import {
  colourList,
  labels,
  legend,
  legendFont,
  legendLayout,
  onPages,
  onScreens,
  raisedLabel,
  valueField,
  type ChartRow,
} from './common'

/**
 * `legendFont` is called twice because pages pass it a text and screens pass none.
 */
export const pieRows: readonly ChartRow[] = [
  valueField,
  { label: '显示格式', path: 'options.series.label.formatter', placeholder: '如 {b}:{c}  {d}%' },
  { label: '内弧半径(0%-100%)', path: 'options.radius.min' },
  { label: '外弧半径(0%-100%)', path: 'options.radius.max' },
  ...legend(legendLayout),
  ...onPages(...legendFont('例')),
  ...onScreens(...legendFont()),
  ...labels(['center', '中心']),
  ...raisedLabel(),
  colourList('饼图颜色区间'),
]
