export { createPrinter } from './printer'
export { startSearch, type Search } from './search'
export { noBluetooth, type PrinterIds } from './steps'
export { useLabelPrinter } from './use-label-printer'
