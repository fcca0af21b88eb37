/*
 * Joins the type `rate` to its lazy view, with plain record and filter values.
 */
import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const rate = defineControl({
  type: 'rate',
  framed: 'group',
  value: { record: 'plain', filter: 'plain' },
  component: lazily(() => import('./Rate.vue')),
})
