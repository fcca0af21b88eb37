import { lacksOf } from '@/components/widgets/zolvatree/fields'
import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const tree = defineControl({
  type: 'tree',
  box: () => ({ height: '100%' }),
  unset: (config) => lacksOf(config)[0],
  component: lazily(() => import('./Tree.vue')),
})
