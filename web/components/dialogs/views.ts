import { type Component } from 'vue'
import { lazyView } from '@/lib/lazy-view'

/** What dialogs show. Views take `name`, `formpara`, `dialogid` and the host around as `parentwin`. */
export const formView: Component = lazyView(() => import('@/components/formshow/FormShow.vue'))
export const portalView: Component = lazyView(
  () => import('@/components/portaldesign/show/zolvaportalshow/ZolvaPortal.vue'),
)
export const screenView: Component = lazyView(() => import('@/components/screenshow/ZolvaScreen.vue'))

/** A portal part, which forms, pages and designers place. */
export const loadPartView = () => import('@/components/portaldesign/show/zolvapartview/PartView.vue')

/**
 * The business flow map `flowcode` of `formpara`, with what belongs to a record (`formid`, `voucherno`, `keyid`) at each
 * of its nodes.
 */
export const flowMapView: Component = lazyView(() => import('@/components/flow/map/BuFlowShow.vue'))

/**
 * The approval flow of `formpara.voucherno`: with `flowview` 1 as the record `keyid` goes through it, with `preview` 1
 * as it is defined.
 */
export const flowView: Component = lazyView(() => import('@/components/flow/workflow/Workflow.vue'))
