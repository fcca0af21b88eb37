export type { ControlComponent } from './control'
export { default as FormItem } from './FormItem.vue'
export { preloadControls } from './preload'
