/** What stands in the number of a new record until it is saved and gets one. */
export const awaitsNumber = '自动编号'
