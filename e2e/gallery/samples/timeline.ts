/*
 * Shows the same three log rows as a plain, a card and a template timeline, which share `common`
 * and `options` and differ in what is added to them.
 */
import type { Sample } from '../sample'

/**
 * The outer `...field` entries name properties of the `log` rows, so `typefield` points to `kind`.
 * The inner `options` are fixed entries with property names of their own.
 */
const options = {
  datasource: 'log',
  datefield: 'time',
  desfield: 'text',
  iconfield: 'icon',
  typefield: 'kind',
  colorfield: 'color',
  sizefield: 'size',
  options: [
    {
      content: '支持使用图标',
      timestamp: '2018-04-12 20:46',
      size: 'large',
      type: 'primary',
      icon: 'el-icon-more',
    },
    { content: '支持自定义颜色', timestamp: '2018-04-03 20:46', color: '#0bbd87' },
  ],
}
const log = [
  { time: '2026-12-21 09:12', text: '提交审批', icon: 'el-icon-check', kind: 'success', size: 'large' },
  { time: '2026-12-21 14:30', text: '部门经理同意', color: '#0bbd87' },
  { time: '2026-12-22 08:05', text: '等待财务审核' },
]
const common = { type: 'timeline', name: 'timeline_1', clickevent: 'console.info(item)' }

/**
 * The second sample spreads `options` into a new object, so that `cardview` doesn't reach the
 * other two, which share the original.
 */
export const samples: Sample[] = [
  { config: { ...common, key: 'l1', title: '进度', options }, remotedata: { log } },
  {
    config: {
      ...common,
      key: 'l2',
      title: '卡片',
      options: { ...options, cardview: true, datebottom: 1 },
    },
    remotedata: { log },
  },
  {
    config: {
      ...common,
      key: 'l3',
      title: '模板',
      istemplate: true,
      usertemplate: '<b>{{row.text}}</b> <small>{{row.time}}</small>',
      options,
    },
    remotedata: { log },
  },
]
