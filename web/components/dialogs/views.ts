import { type Component } from 'vue'
import { lazyView } from '@/lib/lazy-view'

const notBuilt = lazyView(() => import('@/components/shared/notbuilt/NotBuilt.vue'))

/** What dialogs show. Views take `name`, `formpara`, `dialogid` and the host around as `parentwin`. */
export const formView: Component = lazyView(() => import('@/components/formshow/FormShow.vue'))
export const portalView: Component = notBuilt
export const screenView: Component = notBuilt
