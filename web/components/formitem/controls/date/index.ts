/*
 * Registers date and date-time on one component; they differ in the members behind their record
 * and filter values, and only the date has a script.
 */
import { defineControl } from '../../control'
import DateBox from './Date.vue'
import { dateEvents } from './events'

export const date = defineControl({
  type: 'date',
  keepsSize: true,
  framed: true,
  value: { record: 'formDateValue', filter: 'filterValue' },
  underlined: true,
  component: DateBox,
  events: dateEvents,
})

export const datetime = defineControl({
  type: 'datetime',
  keepsSize: true,
  framed: true,
  value: { record: 'formDateTimeValue', filter: 'filterValue1' },
  underlined: true,
  component: DateBox,
})
