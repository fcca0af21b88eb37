export { default as OfficeEditor } from './OfficeEditor.vue'
