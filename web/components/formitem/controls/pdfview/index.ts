import { defineControl } from '../../control'
import { lazily } from '../lazily'

export const pdfview = defineControl({
  type: 'pdfview',
  component: lazily(() => import('./PdfViewItem.vue')),
})
