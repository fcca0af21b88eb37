/*
 * Re-exports the upload control and its helpers, and wraps the video dialog's dynamic import as a
 * lazy view.
 */
import { lazyView } from '@/lib/lazy-view'

export { default as UploadControl } from './UploadControl.vue'
export { askApp } from './ask-app'
export { aboutFile } from './checks'
export type { FileEntry } from './entries'
export { fieldPicture } from './field-picture'
export { downloadFrom, openDocument } from './opening'

export const VideoDialog = lazyView(() => import('./VideoDialog.vue'))
