/*
 * Registers the gantt chart as a widget whose view is loaded on demand. Before the chart can work,
 * unset looks for a missing setting, and tellUnset puts the resulting message into the console and
 * an alert box.
 */
import { alertBox } from '@/lib/messages'
import { textOf } from '@/lib/format/text'
import { widgetControl } from '../widget-control'
import { ganttEvents } from './events'

/** What a chart needs before its scripts can work. */
const required = [
  ['idfield', 'ID字段未配置'],
  ['labelfield', 'Label字段未配置'],
  ['startfield', '开始日期字段未配置'],
  ['durationfield', '天数字段未配置'],
] as const

export const gantt = widgetControl({
  type: 'gantt',
  view: () => import('@/components/widgets/gantt/ZolvaGantt.vue'),
  rows: { code: 'datasource', isWhole: true },
  events: ganttEvents,
  // Names one lack at a time: the first required field without text, in the order of the list, and
  // the data source only when all four are filled. The empty array keeps the destructuring from
  // failing when find returns undefined.
  unset({ datasource, options }) {
    const [, lack] = required.find(([key]) => !textOf(options?.[key])) ?? []
    return lack ?? (textOf(datasource) ? undefined : '数据源未配置')
  },
  tellUnset(text) {
    console.error(text)
    void alertBox(text)
  },
})
