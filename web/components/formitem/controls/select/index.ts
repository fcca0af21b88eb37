/*
 * Registers the drop-down, which uses the same kind of value in records and in filters.
 */
import { defineControl } from '../../control'
import { selectEvents } from './events'
import Select from './Select.vue'

export const select = defineControl({
  type: 'select',
  keepsSize: true,
  framed: true,
  value: { record: 'selectModel', filter: 'selectModel' },
  underlined: true,
  component: Select,
  events: selectEvents,
})
