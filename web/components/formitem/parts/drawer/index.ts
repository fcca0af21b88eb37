import { defineAsyncComponent } from 'vue'

/** Most forms never open one. */
export const SideDrawer = defineAsyncComponent(() => import('./SideDrawer.vue'))
