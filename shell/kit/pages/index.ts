export {
  back,
  holdWork,
  isOpen,
  mayLeave,
  open,
  openEntry,
  replace,
  restart,
  setBadge,
  switchTab,
  topPage,
} from './stack'
export type { PageEntry, TabEntry } from './types'
export { usePage, type Page } from './use-page'
