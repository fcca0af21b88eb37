export { default as FormShow } from './FormShow.vue'
