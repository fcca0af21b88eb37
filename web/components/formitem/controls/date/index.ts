import { defineControl } from '../../control'
import DateBox from './Date.vue'

export const date = defineControl({
  type: 'date',
  framed: true,
  value: { record: 'formDateValue', filter: 'filterValue' },
  asksFor: 'choice',
  takesFocus: true,
  underlined: true,
  component: DateBox,
  events: [
    {
      key: 'disabledevent',
      method: 'date_{key}_disabled',
      params: ['date'],
      throws: true,
      fault: '挂载日期[{name}]日期限制事件出错:',
    },
  ],
})

export const datetime = defineControl({
  type: 'datetime',
  framed: true,
  value: { record: 'formDateTimeValue', filter: 'filterValue1' },
  asksFor: 'choice',
  takesFocus: true,
  underlined: true,
  component: DateBox,
})
