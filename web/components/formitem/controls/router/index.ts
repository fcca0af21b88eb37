/*
 * Registers the router control, whose component is imported on demand.
 */
import { withUnit } from '@/kit/design-values'
import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const router = defineControl({
  type: 'router',
  // Where no height comes out of the design, the box fills its surroundings.
  box: ({ height }) => ({ height: withUnit(height) || '100%' }),
  component: lazily(() => import('./Router.vue')),
})
