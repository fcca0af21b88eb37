export { default as PdfView } from './PdfView.vue'
