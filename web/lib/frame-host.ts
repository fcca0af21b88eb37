import { safeUrl } from '@common/safe-url'
import type { MenuNode } from '@common/wire/frame'
import { menuLog } from './actions/table'
import { pageAddress } from './page/client-route'
import { baseUrl } from './server'

/** A function as pages ask the main frame for it. */
export interface TabEntry {
  ccode: string
  cname: string
  cpage: string
  copentype?: string
}

/** What pages inside a tab know of the main frame around them. */
export interface FrameHost {
  theme?: string
  /** Opens a function as a tab, or shows its tab; "log" records the use first. */
  openTab(entry: TabEntry, position?: 'log' | number, onLoaded?: () => void): void
  removeTab(code: string): void
  /** Names the tab that shows this page. */
  nameTab?(page: Window, name: string): void
  /** Pins the function navigation or lets it go again, and tells "pop" when it has just been let go. */
  lockPos(): 'pop' | ''
  closepop(): void
  /** Asks for news now, instead of when its time comes. */
  hearNews(): void
}

/** The main frame around this page, or the one that this page is. */
export function frameAround(): FrameHost | undefined {
  return ofParent((page) => page.framehost)
}

/** The host that owns the page around this one: the main frame, or a form with a dialog open. */
export function hostAround(): Partial<FrameHost> | undefined {
  return ofParent((page) => page.activehost as Partial<FrameHost> | undefined)
}

function ofParent<Found>(find: (page: Window) => Found): Found | undefined {
  try {
    return find(window.parent)
  } catch {
    // A page of another origin stands around this one.
    return undefined
  }
}

/** Opens a function of the menu and records its use, in the main frame when there is one. */
export function openFunction({ ccode, cname = '', cpage = '', copentype }: MenuNode): void {
  if (!cpage.trim()) return
  const frame = frameAround()
  if (frame) return frame.openTab({ ccode, cname, cpage, ...(copentype && { copentype }) }, 'log')
  menuLog(ccode)
  openWindow(cpage)
}

/** Opens a function's page in a browser window. */
export function openWindow(cpage: string): void {
  const address = functionAddress(cpage)
  if (address) window.open(address)
}

/** Whole addresses and routes of this client stay as they are; others lie on the platform server. */
export function functionAddress(cpage: string): string {
  const address = pageAddress(cpage)
  const isWhole = /http/i.test(address) || address.startsWith('#')
  return safeUrl(isWhole ? address : baseUrl() + address.replace(/^\//, ''))
}
