export { markValue } from './templates'
export { TemplateView } from './TemplateView'
