import { defineControl } from '../../control'
import { lazily } from '../lazily'
import { stepEvents } from './events'
import { stepMembers } from './members'

export const step = defineControl({
  type: 'step',
  component: lazily(() => import('./Steps.vue')),
  members: stepMembers,
  events: stepEvents,
})
