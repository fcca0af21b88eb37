/*
 * Joins the type `progress` to its lazily loaded view, its format script and a plain record value.
 */
import { defineControl } from '../../control'
import { lazily } from '../lazily'
import { progressEvents } from './events'

export const progress = defineControl({
  type: 'progress',
  framed: 'group',
  value: { record: 'plain' },
  component: lazily(() => import('./Progress.vue')),
  events: progressEvents,
})
