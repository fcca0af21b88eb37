/*
 * Defines the number control that forms use. The portal and screen versions are built from this
 * same descriptor, so a change here reaches them too.
 */
import { defineControl } from '../../control'
import { partScript } from '../text/events'
import { numberMembers } from './members'
import NumberBox from './Number.vue'

export const number = defineControl({
  type: 'number',
  keepsSize: true,
  framed: true,
  value: { record: 'form_numvalue', filter: 'plain' },
  underlined: true,
  component: NumberBox,
  members: numberMembers,
  events: [partScript],
})
