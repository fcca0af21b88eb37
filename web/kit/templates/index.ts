export { loadTemplate, markValue } from './templates'
export { TemplateView } from './TemplateView'
