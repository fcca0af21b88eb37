/** What reference fields, reference cells and reference forms share. */
export * from './ask'
export * from './before'
export * from './check'
export * from './fill'
export * from './left-text'
export * from './open'
export * from './search'
export * from './several'
