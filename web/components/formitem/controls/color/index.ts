/*
 * Defines the colour picker, whose component is imported on demand.
 */
import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const color = defineControl({
  type: 'color',
  framed: true,
  value: { record: 'plain' },
  component: lazily(() => import('./Colour.vue')),
})
