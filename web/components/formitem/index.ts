export type { ControlComponent } from './control'
export { controlSet, provideControls, type ControlSet } from './control-set'
export { default as FormItem } from './FormItem.vue'
export { preloadControls } from './preload'
