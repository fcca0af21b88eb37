export { default as CaptionBox } from './CaptionBox.vue'
export { default as ControlCanvas } from './ControlCanvas.vue'
export { dragGroup } from './drag'
