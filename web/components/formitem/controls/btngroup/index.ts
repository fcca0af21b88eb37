import { defineControl } from '../../control'
import ButtonGroup from './ButtonGroup.vue'
import { groupEntryEvents } from './events'

export const btngroup = defineControl({
  type: 'btngroup',
  component: ButtonGroup,
  entryEvents: groupEntryEvents,
})
