import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const comment = defineControl({
  type: 'comment',
  framed: 'group',
  component: lazily(() => import('./Comments.vue')),
})
