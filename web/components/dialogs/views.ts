import { defineAsyncComponent, type Component } from 'vue'

const notBuilt = defineAsyncComponent(() => import('../notbuilt/NotBuilt.vue'))

/**
 * What dialogs show. Views take `name`, `formpara`, `dialogid` and the host around as `parentwin`. Forms open dialogs
 * and dialogs show forms: loaded on first use, the two don't wait for each other.
 */
export const formView: Component = defineAsyncComponent(() => import('../formshow/FormShow.vue'))
export const portalView: Component = notBuilt
export const screenView: Component = notBuilt
