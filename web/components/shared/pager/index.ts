export { followPages } from './follow-pages'
export { default as Pager } from './Pager.vue'
