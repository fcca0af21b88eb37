/*
 * Lists the scripts that a calendar can carry, each with its method, its parameters and the text
 * that is logged when it fails.
 */
import { say } from '@common/sentence'
import type { EventScript } from '@/lib/scripts/events'

/**
 * Shared by the four scripts that get both values.
 */
const params = ['info', 'data']
/**
 * The text ends in a colon so that the cause can follow it.
 */
const fault = (title: string) => say`自定义代码错误,函数名[${title}]错误原因:`

/** The scripts of a calendar's design. */
export const calendarEvents = [
  { key: 'selectevent', method: 'selectevent1', params: ['info'], logs: fault('日期选择事件') },
  { key: 'eventclickevent', click: true, method: 'eventclickevent1', params, logs: fault('日程点击事件') },
  { key: 'datasetclickevent', method: 'datasetclickevent1', params, logs: fault('视图日期区间变化事件') },
  { key: 'eventdragevent', method: 'eventdragevent1', params, logs: fault('日期拖放事件') },
  { key: 'eventresize', method: 'eventresize1', params, logs: fault('拖动日期大小事件') },
  {
    key: 'periodchange',
    method: 'periodchange1',
    params: ['dstart', 'dend'],
    logs: fault('日历视图切换事件'),
  },
] as const satisfies readonly EventScript[]
