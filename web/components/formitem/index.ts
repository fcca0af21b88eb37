export { default as FormItem } from './FormItem.vue'
