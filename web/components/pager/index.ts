export { nearPages } from './near-pages'
export { default as Pager } from './Pager.vue'
