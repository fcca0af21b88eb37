export type * from './canvas'
export { default as FlowCanvas } from './FlowCanvas.vue'
