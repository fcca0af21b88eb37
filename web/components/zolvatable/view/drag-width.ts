const least = 40

/** Follows the mouse from a column's edge and gives the column its new width. */
export function dragWidth(event: PointerEvent, width: number, change: (width: number) => void): void {
  event.preventDefault()
  const { clientX: start, pointerId, currentTarget } = event
  if (!(currentTarget instanceof HTMLElement)) return
  const done = new AbortController()
  const { signal } = done
  currentTarget.setPointerCapture(pointerId)
  currentTarget.addEventListener(
    'pointermove',
    ({ clientX }) => change(Math.max(least, Math.round(width + clientX - start))),
    { signal },
  )
  for (const end of ['pointerup', 'pointercancel'])
    currentTarget.addEventListener(end, () => done.abort(), { signal })
}
