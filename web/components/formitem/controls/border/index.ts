/*
 * Registers the border control, whose component is imported on demand.
 */
import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const border = defineControl({ type: 'border', component: lazily(() => import('./Border.vue')) })
