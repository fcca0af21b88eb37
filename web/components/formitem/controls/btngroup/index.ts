import { defineControl } from '../../control'
import ButtonGroup from './ButtonGroup.vue'
import { groupEntryEvents } from './events'

export const btngroup = defineControl({
  type: 'btngroup',
  oneLine: true,
  sized: true,
  component: ButtonGroup,
  entryEvents: groupEntryEvents,
})
