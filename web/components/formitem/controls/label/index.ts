import { defineControl } from '../../control'
import { labelEvents } from './events'
import Label from './Label.vue'
import { labelMembers } from './members'

export const label = defineControl({
  type: 'label',
  component: Label,
  members: labelMembers,
  events: labelEvents,
})
