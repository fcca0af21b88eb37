export { default as ListView } from './ListView.vue'
export { pagedList, type PagedList } from './paged-list'
