import { readSources } from './source'

/** The lists by their names. */
export const lists = readSources('lists')
