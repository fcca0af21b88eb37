import { defineAsyncComponent, type Component } from 'vue'

const notBuilt = defineAsyncComponent(() => import('../notbuilt/NotBuilt.vue'))

/** What dialogs show. Views take `name`, `formpara`, `dialogid` and the host around as `parentwin`. */
export const formView: Component = defineAsyncComponent(() => import('../formshow/FormShow.vue'))
export const portalView: Component = notBuilt
export const screenView: Component = notBuilt
