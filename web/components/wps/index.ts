export { default as DocumentCompare } from './DocumentCompare.vue'
export { default as OnlineDocument } from './OnlineDocument.vue'
