/*
 * Registers the map control, whose component comes from a dynamic import.
 */
import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const amap = defineControl({
  type: 'amap',
  component: lazily(() => import('./MapItem.vue')),
  drawsAll: true,
})
