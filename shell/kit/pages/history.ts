import { hasOpenPopup } from '../popups'

/**
 * Makes the browser's Back button the phone's back key: each page has an entry in the history, the lowest one too, so
 * that Back can close a popup there. Embedded pages add entries of their own in between, and those of a closed one stay
 * behind: moving on until the entry is the wanted one passes them.
 */
export function followHistory(wanted: () => number, pressBack: () => void) {
  const depthOf = (state: unknown) => (state as { depth?: number } | null)?.depth ?? 0
  let at = depthOf(history.state)
  /** Runs while a move of our own is under way. */
  let moving: ReturnType<typeof setTimeout> | undefined
  let isLeaving = false

  function move(steps: number): void {
    history.go(steps)
    // Entries of embedded pages that are gone don't report themselves.
    moving = setTimeout(arrive, 200)
  }

  function arrive(): void {
    clearTimeout(moving)
    moving = undefined
    at = depthOf(history.state)
    align()
  }

  function align(): void {
    if (moving) return
    const depth = isLeaving ? 0 : wanted()
    while (at < depth) history.pushState({ depth: ++at }, '')
    if (at > depth) return move(depth - at)
    if (isLeaving) history.back()
    isLeaving = false
  }

  addEventListener('popstate', (event) => {
    if (moving) {
      // Popups take every such event for the user's.
      event.stopImmediatePropagation()
      return arrive()
    }
    const before = at
    at = depthOf(history.state)
    if (at >= before) return align()
    // The page may want to stay, so its entry comes back first and goes when the page does.
    move(before - at)
    // Popups hear of it next: what the page asks in one must not be open by then.
    if (!hasOpenPopup()) setTimeout(pressBack)
  })
  // Who wanted to leave and had nowhere to go is still here.
  addEventListener('pointerdown', align)

  return {
    align,
    /** To the page before the app. Where there is none, the next Back closes the browser's tab. */
    leave() {
      isLeaving = true
      align()
    },
  }
}
