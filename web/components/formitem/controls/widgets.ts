/** Widgets that forms don't know: a line for each folder. Portal pages, parts and big screens take them from here. */
export { cardblock } from './cardblock'
export * from './chart'
export * from './datacards'
export { datatext } from './datatext'
export { regionMap } from './map'
export { marquee } from './marquee'
export { statistic } from './statistic'
export { portalTable, tableview } from './tableview'
