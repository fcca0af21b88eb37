export { DesignedTemplate } from './designed-template'
export { default as TemplateText } from './TemplateText.vue'
export { useTemplateFault } from './template-fault'
export { fieldNames, withBraces } from './texts'
