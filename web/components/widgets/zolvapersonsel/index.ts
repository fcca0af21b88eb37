export { default as NotedPeople } from './NotedPeople.vue'
export { default as PersonPicker } from './PersonPicker.vue'
export { default as PersonTag } from './PersonTag.vue'
export { createPersonPicker, type Person, type PersonPicker as PersonPickerState } from './picker'
