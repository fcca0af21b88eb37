import { missingSetting } from '@/components/comment/lack'
import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const comment = defineControl({
  type: 'comment',
  framed: 'group',
  unset: missingSetting,
  component: lazily(() => import('./Comments.vue')),
})
