import { defineControl } from '../../control'
import { labelEvents } from './events'
import Label from './Label.vue'
import { labelMembers } from './members'

export const label = defineControl({
  type: 'label',
  oneLine: true,
  // A text that is cut ends where its place does, also where its box is as wide as its content.
  box: ({ autocut }) => (autocut ? { maxWidth: '100%' } : undefined),
  component: Label,
  members: labelMembers,
  events: labelEvents,
})
