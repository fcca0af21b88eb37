import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const coder = defineControl({
  type: 'coder',
  framed: 'group',
  value: { record: 'plain' },
  component: lazily(() => import('./CodeItem.vue')),
})
