export { createFrame } from './create-frame'
export { default as FrameView } from './FrameView.vue'
export { standardFrame } from './standard'
