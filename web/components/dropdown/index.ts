export { allArrows, moveFocus } from './arrow-keys'
export { default as DropDown } from './DropDown.vue'
export { default as PickMenu } from './PickMenu.vue'
export type { Choice } from './choice'
