export type { ControlComponent } from './control'
export { default as FormItem } from './FormItem.vue'
export { preloadControls } from './preload'
export { createRenderers, provideRenderers, type Renderers } from './renderers'
