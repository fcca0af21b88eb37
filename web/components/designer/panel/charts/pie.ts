import { text } from '../rows'
import {
  colourList,
  labelPlace,
  labelShown,
  legendFont,
  legendLayout,
  legendPlace,
  legendShown,
  onPages,
  onScreens,
  raisedLabelFont,
  raisedLabelShown,
  valueField,
  type ChartRow,
} from './common'

export const pieRows: readonly ChartRow[] = [
  valueField,
  {
    label: '显示格式',
    path: 'options.series.label.formatter',
    editor: text(),
    placeholder: '如 {b}:{c}  {d}%',
  },
  { label: '内弧半径(0%-100%)', path: 'options.radius.min', editor: text() },
  { label: '外弧半径(0%-100%)', path: 'options.radius.max', editor: text() },
  legendShown,
  legendLayout,
  ...legendPlace,
  ...onPages(...legendFont('例')),
  ...onScreens(...legendFont()),
  labelShown,
  labelPlace(['center', '中心']),
  raisedLabelShown,
  ...raisedLabelFont,
  colourList('饼图颜色区间'),
]
