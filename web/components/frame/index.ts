export { createFrame } from './create-frame'
export type { Frame } from './frame'
export { default as FrameView } from './FrameView.vue'
export { standardFrame } from './standard'
