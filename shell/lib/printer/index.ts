export { createPrinter } from './printer'
export { startSearch, type Search } from './search'
export type { PrinterIds } from './steps'
export { useLabelPrinter } from './use-label-printer'
