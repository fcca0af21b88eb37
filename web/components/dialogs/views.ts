import { type Component } from 'vue'
import { lazyView } from '@/lib/lazy-view'

const notBuilt = lazyView(() => import('@/components/shared/notbuilt/NotBuilt.vue'))

/** What dialogs show. Views take `name`, `formpara`, `dialogid` and the host around as `parentwin`. */
export const formView: Component = lazyView(() => import('@/components/formshow/FormShow.vue'))
export const portalView: Component = lazyView(
  () => import('@/components/portaldesign/zolvaportalshow/ZolvaPortal.vue'),
)
export const screenView: Component = notBuilt

/** A portal part, which forms, pages and designers place. */
export const loadPartView = () => import('@/components/portaldesign/zolvapartview/PartView.vue')

/** A business flow map with the records that belong to the one in `formpara`. */
export const flowMapView: Component = lazyView(() => import('@/components/flow/map/BuFlowShow.vue'))

/** The approval flow of a data model, with a record's way or without. */
export const flowView: Component = lazyView(() => import('@/components/flow/workflow/Workflow.vue'))
