import { lazyView } from '@/lib/lazy-view'

export { default as UploadControl } from './UploadControl.vue'
export { aboutFile, pictureFaults, pictureQuality } from './checks'
export type { FileEntry } from './entries'
export { downloadFrom, openDocument } from './opening'

export const VideoDialog = lazyView(() => import('./VideoDialog.vue'))
