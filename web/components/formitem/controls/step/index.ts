/*
 * Registers the step bar, which counts as showing rows only while its data set is switched on.
 */
import { defineControl } from '../../control'
import { isOn } from '../../item/item'
import { lazily } from '../lazily'
import { stepEvents } from './events'
import { stepMembers } from './members'

export const step = defineControl({
  type: 'step',
  component: lazily(() => import('./Steps.vue')),
  showsRows: ({ options }) => isOn(options?.bremote),
  // Both are listed whether the switch is on or off, and are undefined without options.
  neededFields: ({ options }) => [options?.titlefield, options?.desfield],
  members: stepMembers,
  events: stepEvents,
})
