import { lazyView } from '@/lib/lazy-view'

export { default as FavouriteStar } from './FavouriteStar.vue'
export { default as FunctionCard } from './FunctionCard.vue'
export { default as SidePanes } from './SidePanes.vue'

/** The cards of one module. Frames show it late, so it loads on first use. */
export const Menu = lazyView(() => import('./Menu.vue'))
