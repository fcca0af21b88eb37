/*
 * Ties the stored types to the components that draw them: both groups share one, and box and
 * switch share another together with `checkMembers`, which works out their two ends.
 */
import { defineControl } from '../../control'
import Check from './Check.vue'
import Group from './Group.vue'
import { checkMembers } from './members'

export const radiogroup = defineControl({
  type: 'radiogroup',
  framed: 'group',
  value: { record: 'plain', filter: 'plain' },
  component: Group,
})

export const checkboxgroup = defineControl({
  type: 'checkboxgroup',
  framed: 'group',
  value: { record: 'checkGroupModel', filter: 'checkGroupModel' },
  component: Group,
})

export const checkbox = defineControl({
  type: 'checkbox',
  framed: true,
  value: { record: 'plain', filter: 'plain' },
  component: Check,
  members: checkMembers,
})

/**
 * Only in a record does its value go through `switchdata`; a filter takes it plain, like the
 * checkbox.
 */
export const switchControl = defineControl({
  type: 'switch',
  framed: true,
  value: { record: 'switchdata', filter: 'plain' },
  component: Check,
  members: checkMembers,
})
