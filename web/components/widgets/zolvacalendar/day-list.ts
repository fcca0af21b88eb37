const width = 260
const margin = 8

/** Keeps the list of a day's events whole in the window, beside its day, for as long as it is open. */
export function placeDayList(day: Element): void {
  const list = day.closest('.ec-main')?.querySelector<HTMLElement>('.ec-popup')
  if (!list) return
  const leaving = new AbortController()

  function place(): void {
    if (!list?.isConnected) {
      leaving.abort()
      sizes.disconnect()
      return
    }
    const edges = day.getBoundingClientRect()
    const within = (start: number, size: number, end: number) =>
      Math.max(margin, Math.min(start, end - size - margin))
    const left = within(edges.left + (edges.width - width) / 2, width, innerWidth)
    const top = within(edges.top, list.offsetHeight, innerHeight)
    // The library writes the element's own style.
    const { style } = list.parentElement as HTMLElement
    style.setProperty('--day-list-width', `${width}px`)
    style.setProperty('--day-list-left', `${left}px`)
    style.setProperty('--day-list-top', `${top}px`)
  }
  const sizes = new ResizeObserver(place)
  sizes.observe(list)
  for (const event of ['scroll', 'resize']) {
    addEventListener(event, place, { capture: true, passive: true, signal: leaving.signal })
  }
  place()
}
