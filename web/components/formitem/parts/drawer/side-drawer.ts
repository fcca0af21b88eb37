import { lazyView } from '@/lib/lazy-view'

/** Most forms never open one. */
export const SideDrawer = lazyView(() => import('./SideDrawer.vue'))
