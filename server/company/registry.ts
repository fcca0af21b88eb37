import { readSources } from './source'

/** The lists by their names. */
export const lists = readSources('lists')

/** Reference types: the lists that fields of records are filled from. */
export const refers = readSources('refers')
