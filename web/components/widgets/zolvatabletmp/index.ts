export { default as TemplateText } from './TemplateText.vue'
export { fieldNames, withBraces } from './texts'
