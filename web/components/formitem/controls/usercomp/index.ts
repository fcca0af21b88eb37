import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const usercomp = defineControl({
  type: 'usercomp',
  component: lazily(() => import('./UserComponentItem.vue')),
})
