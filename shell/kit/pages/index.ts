export { back, isOpen, mayLeave, open, openEntry, replace, restart, setBadge, switchTab } from './stack'
export type { PageEntry, TabEntry } from './types'
export { usePage, type Page } from './use-page'
