import { lazyView } from '@/lib/lazy-view'

/**
 * The approval flow of `formpara.voucherno`: with `flowview` 1 as the record `keyid` goes through it, with `preview` 1
 * as it is defined.
 */
export { flowView as FlowViewer } from '@/components/dialogs/views'

/**
 * The business flow map `flowcode` of `formpara`, with what belongs to a record (`formid`, `voucherno`, `keyid`) at each
 * of its nodes.
 */
export { flowMapView as FlowMapViewer } from '@/components/dialogs/views'

/** Writes the formula into the `value` of its `config`. */
export const FormulaEditor = lazyView(() => import('@/components/shared/formula/FormulaSet.vue'))
