/*
 * Joins the type `refer` to its view, its scripts and the members from `reference`, which also
 * supplies the checks for missing settings.
 */
import { defineControl } from '../../control'
import { referEvents } from './events'
import Refer from './Refer.vue'
import { missingList, missingSetting, referMembers } from './reference'

export const refer = defineControl({
  type: 'refer',
  keepsSize: true,
  framed: true,
  value: { record: 'plain', filter: 'plain' },
  underlined: true,
  component: Refer,
  members: referMembers,
  unset: missingList,
  lacks: missingSetting,
  events: referEvents,
})
