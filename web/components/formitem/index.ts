export { default as FormItem } from './FormItem.vue'
export type { FormItem as FormItemObject } from './item/item'
