import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const flowaprrove = defineControl({
  type: 'flowaprrove',
  component: lazily(() => import('./FlowApproval.vue')),
})
