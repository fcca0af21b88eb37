export { default as FavouriteMark } from './FavouriteMark.vue'
export { default as LikeMark } from './LikeMark.vue'
export { default as TagMarks } from './TagMarks.vue'
export { default as VisitMark } from './VisitMark.vue'
