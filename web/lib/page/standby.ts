/**
 * A page that stands by has loaded the client's code and has not started: it has read no setting and asked the server
 * for nothing. Given an address, it starts there as if it had just been opened.
 */

/** The entry page knows it too. */
export const standbyAddress = '#standby'

type Start = () => Promise<void>

declare global {
  interface Window {
    /** There while the page stands by with all its code. It ends when the page is shown. */
    startPage?: Start
  }
}

export function standBy(start: Start): void {
  window.startPage = start
}

/** Without its code this page is of no use to a tab. */
export function standDown(): void {
  delete window.startPage
}

/** Gives a page its address and returns its start; nothing when it is not ready or the address is not the client's. */
export function handAddress(page: Window | null | undefined, address: string): Start | undefined {
  const start = startOf(page)
  const { href, hash } = new URL(address, location.href)
  if (!page || !start || !hash || href !== new URL(hash, page.location.href).href) return undefined
  delete page.startPage
  page.history.replaceState(null, '', href)
  return start
}

function startOf(page: Window | null | undefined): Start | undefined {
  try {
    return page?.startPage
  } catch {
    // The server was away, and the browser shows a page of its own there.
    return undefined
  }
}
