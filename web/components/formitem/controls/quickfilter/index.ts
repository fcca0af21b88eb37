/*
 * Joins the type `quickfilter` to the list filter's view, which isn't drawn where `mobilehidden`
 * is set.
 */
import { defineControl } from '../../control'
import { lazilyPlaced } from '../placed'

export const quickfilter = defineControl({
  type: 'quickfilter',
  sized: true,
  // An empty `gridconfig` gives the message; `undefined` means nothing is missing.
  unset: ({ gridconfig }) => (gridconfig ? undefined : '快速查询组件未设置关联列表'),
  component: lazilyPlaced(
    () => import('@/components/listfilter/zolvafilter/ZolvaFilter.vue'),
    ({ form, mobilehidden }, config) =>
      mobilehidden ? undefined : { host: form, config, filterval: form.refinputval, bdev: form.design },
  ),
})
