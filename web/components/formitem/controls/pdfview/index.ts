/*
 * Joins the type `pdfview` to its script event and to a view that a dynamic import loads.
 */
import { defineControl } from '../../control'
import { lazily } from '../lazily'
import { pdfEvents } from './events'

export const pdfview = defineControl({
  type: 'pdfview',
  component: lazily(() => import('./PdfViewItem.vue')),
  events: pdfEvents,
})
