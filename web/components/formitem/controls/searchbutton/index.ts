/*
 * Registers the search button, which hands the form, its config and the design flag to a filter
 * component imported on demand.
 */
import { defineControl } from '../../control'
import { lazilyPlaced } from '../placed'

export const SearchButton = lazilyPlaced(
  () => import('@/components/listfilter/zolvasearchbutton/ZolvaSearchButton.vue'),
  ({ form }, config) => ({ host: form, config, bdev: form.design }),
)

export const searchbutton = defineControl({
  type: 'searchbutton',
  sized: true,
  // A new button has an empty `gridconfig`, so this message applies until a list is chosen.
  unset: ({ gridconfig }) => (gridconfig ? undefined : '快速查询按钮未设置关联表格'),
  component: SearchButton,
})
