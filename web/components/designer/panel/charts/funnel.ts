/*
 * Lists the panel settings of funnel charts, mostly from the shared rows, adding the funnel's own
 * place, width, gap and sort order.
 */
import { buttons, number } from '../rows'
import {
  colourList,
  hasLabels,
  labels,
  legend,
  legendFont,
  onPages,
  onScreens,
  raisedLabel,
  valueField,
  type ChartRow,
} from './common'

/**
 * `legend()` gets no layout row here, unlike for bars. The font rows go to big screens and the
 * colour list to portal pages.
 */
export const funnelRows: readonly ChartRow[] = [
  valueField,
  { label: '图形左边距', path: 'options.series.left', editor: number() },
  { label: '图形上边距', path: 'options.series.top', editor: number() },
  { label: '图形宽度', path: 'options.series.width' },
  ...legend(),
  ...onScreens(...legendFont()),
  { label: '层级间距', path: 'options.series.gap', editor: number() },
  ...labels(),
  { label: '显示格式', path: 'options.series.label.formatter', when: hasLabels },
  {
    label: '排序方式',
    path: 'options.series.sort',
    editor: buttons(['ascending', '正序'], ['descending', '倒序']),
  },
  ...raisedLabel(),
  ...onPages(colourList('颜色区间')),
]
