import { lazyView } from '@/lib/lazy-view'

/** The navigation through the whole function menu. Frames show it late, so it loads on first use. */
export const PopMenu = lazyView(() => import('./PopMenu.vue'))
