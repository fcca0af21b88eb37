export { default as ListView } from './ListView.vue'
export { pagedList, type ListPage, type PagedList } from './paged-list'
