import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const coder = defineControl({
  type: 'coder',
  framed: 'group',
  value: { record: 'plain' },
  // Its height is the editor's, which has its label beside it.
  box: () => ({ height: '' }),
  component: lazily(() => import('./CodeItem.vue')),
})
