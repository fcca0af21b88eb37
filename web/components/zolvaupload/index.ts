import { defineAsyncComponent } from 'vue'

export { default as UploadControl } from './UploadControl.vue'
export { pictureFaults, pictureQuality, refusalOf } from './checks'
export type { FileEntry } from './entries'
export { download, openDocument } from './opening'

export const VideoDialog = defineAsyncComponent(() => import('./VideoDialog.vue'))
