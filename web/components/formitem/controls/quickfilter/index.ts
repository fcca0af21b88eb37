import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const quickfilter = defineControl({
  type: 'quickfilter',
  sized: true,
  component: lazily(() => import('./QuickFilter.vue')),
})
