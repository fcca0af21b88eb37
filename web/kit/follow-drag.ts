/** Hands move a little while they click. */
export const isDragged = (press: MouseEvent, now: MouseEvent) =>
  Math.hypot(now.clientX - press.clientX, now.clientY - press.clientY) > 4

interface Drag {
  move?(event: MouseEvent): void
  /** The pointer was let go. */
  drop?(event: MouseEvent): void
  /** Brings everything back to where it was before the drag. */
  giveUp(): void
}

/**
 * Follows what began a drag, the mouse or any pointer, until it is let go or the drag is given up: by Escape, which does
 * nothing else then, or because the system takes the pointer or the window.
 */
export function followDrag(press: MouseEvent, { move, drop, giveUp }: Drag): void {
  const following = new AbortController()
  const { signal } = following
  let hasMoved = false
  const kind = press.type === 'mousedown' ? 'mouse' : 'pointer'
  const end = (event?: MouseEvent) => {
    following.abort()
    if (event) return drop?.(event)
    keepFromClick()
    giveUp()
  }
  const follow = (event: MouseEvent) => {
    hasMoved ||= isDragged(press, event)
    if (!event.buttons) end(event)
    else if (hasMoved) move?.(event)
  }
  // A release that another frame has swallowed shows at the next move.
  addEventListener(`${kind}move`, follow, { signal })
  addEventListener(`${kind}up`, end, { signal })
  addEventListener('pointercancel', () => end(), { signal })
  addEventListener('blur', () => end(), { signal })
  addEventListener('keydown', (event) => escape(event, end), { signal, capture: true })
}

function escape(event: KeyboardEvent, end: () => void): void {
  if (event.key !== 'Escape') return
  event.preventDefault()
  event.stopImmediatePropagation()
  end()
}

/** Letting go after a drag that has moved something, or was given up, clicks nothing. */
export function keepFromClick(): void {
  const waiting = new AbortController()
  const options = { capture: true, signal: waiting.signal }
  addEventListener('pointerdown', () => waiting.abort(), options)
  addEventListener('click', (event) => event.detail && event.stopImmediatePropagation(), options)
}
