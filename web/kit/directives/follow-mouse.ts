/** Follows a pressed mouse button to its release. One that another frame or window swallowed shows at the next move. */
export function followMouse(onMove: (event: MouseEvent) => void, onEnd?: () => void): void {
  const following = new AbortController()
  const { signal } = following
  const end = () => {
    following.abort()
    onEnd?.()
  }
  document.addEventListener('mousemove', (event) => (event.buttons ? onMove(event) : end()), { signal })
  document.addEventListener('mouseup', end, { signal })
}
