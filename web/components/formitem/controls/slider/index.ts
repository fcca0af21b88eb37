/*
 * Registers the slider, which holds a plain value in records and filters alike.
 */
import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const slider = defineControl({
  type: 'slider',
  framed: true,
  value: { record: 'plain', filter: 'plain' },
  component: lazily(() => import('./Slider.vue')),
})
