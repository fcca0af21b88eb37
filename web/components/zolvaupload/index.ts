/*
 * Passes on the upload control and its helpers; the video dialog is imported when it is first
 * rendered.
 */
import { defineAsyncComponent } from 'vue'

export { default as UploadControl } from './UploadControl.vue'
export { aboutFile, pictureFaults, pictureQuality } from './checks'
export type { FileEntry } from './entries'
export { downloadFrom, openDocument } from './opening'

export const VideoDialog = defineAsyncComponent(() => import('./VideoDialog.vue'))
