import { defineControl } from '../../control'
import { textOf } from '../../item/item'
import { lazily } from '../lazily'

export const router = defineControl({
  type: 'router',
  box: ({ height }) => ({ height: textOf(height) || '100%' }),
  component: lazily(() => import('./Router.vue')),
})
