import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const tree = defineControl({
  type: 'tree',
  box: () => ({ height: '100%' }),
  component: lazily(() => import('./Tree.vue')),
})
