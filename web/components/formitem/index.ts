export { default as FormItem } from './FormItem.vue'
export { defineControl, type ControlDefinition } from './control'
export type { EventScript } from './item/scripts'
export type { Choice, FormItem as FormItemObject, ItemProps } from './item/item'
