import { defineAsyncComponent } from 'vue'

/** The navigation through the whole function menu. Frames show it late, so it loads on first use. */
export const PopMenu = defineAsyncComponent(() => import('./PopMenu.vue'))
