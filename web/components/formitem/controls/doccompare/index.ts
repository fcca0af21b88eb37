import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const doccompare = defineControl({
  type: 'doccompare',
  component: lazily(() => import('./DocumentCompareItem.vue')),
})
