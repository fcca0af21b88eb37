/** Widgets that big screens alone know: a line for each folder. */
export * from './boards'
export { decoration } from './decoration'
export { digital } from './digital'
export * from './gauges'
