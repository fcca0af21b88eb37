const least = 40

/** Follows the mouse from a column's edge and gives the column its new width; `done` is told the last one. */
export function dragWidth(
  event: PointerEvent,
  width: number,
  change: (width: number) => void,
  done: (width: number) => void,
): void {
  event.preventDefault()
  const { clientX: start, pointerId, currentTarget } = event
  if (!(currentTarget instanceof HTMLElement)) return
  let last = width
  const end = new AbortController()
  const { signal } = end
  currentTarget.setPointerCapture(pointerId)
  currentTarget.addEventListener(
    'pointermove',
    ({ clientX }) => {
      last = Math.max(least, Math.round(width + clientX - start))
      change(last)
    },
    { signal },
  )
  const stop = () => {
    end.abort()
    if (last !== width) done(last)
  }
  for (const name of ['pointerup', 'pointercancel']) currentTarget.addEventListener(name, stop, { signal })
}
