import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const quickfilter = defineControl({
  type: 'quickfilter',
  sized: true,
  unset: ({ gridconfig }) => (gridconfig ? undefined : '快速查询组件未设置关联列表'),
  component: lazily(() => import('./QuickFilter.vue')),
})
