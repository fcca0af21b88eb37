export { default as PersonPicker } from './PersonPicker.vue'
export { createPersonPicker, type Person, type PersonPicker as PersonPickerState } from './picker'
