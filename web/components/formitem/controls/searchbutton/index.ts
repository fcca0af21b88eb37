import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const SearchButton = lazily(() => import('./SearchButton.vue'))

export const searchbutton = defineControl({
  type: 'searchbutton',
  sized: true,
  unset: ({ gridconfig }) => (gridconfig ? undefined : '快速查询按钮未设置关联表格'),
  component: SearchButton,
})
