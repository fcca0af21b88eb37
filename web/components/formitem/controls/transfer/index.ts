import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const transfer = defineControl({
  type: 'transfer',
  framed: 'group',
  value: { record: 'transfermodel' },
  drawsAll: true,
  component: lazily(() => import('./Transfer.vue')),
})
