export { default as UploadControl } from './UploadControl.vue'
export type { FileEntry } from './entries'
