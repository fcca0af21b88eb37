/**
 * Only the printed element is left of the page. What scrolls on the screen stands on paper in full length, so nothing
 * sticks to its edges.
 */
const printStyle = `
.print-around, .print-whole {
  flex: none !important; height: auto !important; max-height: none !important; min-width: min-content !important;
  overflow: visible !important; transform: none !important
}
.print-around, .print-whole, .print-still { position: static !important }
textarea.print-whole { field-sizing: content !important }
@media print { .print-around > :not(.print-around, .print-root) { display: none !important } }`

/** Prints one element of the page as it stands. */
export function printElement(element: HTMLElement): void {
  const restore = spread(element)
  window.addEventListener('afterprint', restore, { once: true })
  window.print()
}

/** The same for a page whose user prints it by the browser. What it gives ends that. */
export function printsWhole(page: () => HTMLElement | null): () => void {
  const listeners = new AbortController()
  const { signal } = listeners
  const begin = () => {
    const element = document.querySelector('.print-root') ? null : page()
    if (!element) return
    const fit = fitToPaper(element)
    for (const restore of [spread(element), fit])
      window.addEventListener('afterprint', restore, { once: true })
  }
  window.addEventListener('beforeprint', begin, { signal })
  // In a tab of the main frame the browser would print that.
  const print = (event: KeyboardEvent) => {
    if (!(event.ctrlKey || event.metaKey) || event.key.toLowerCase() !== 'p' || event.defaultPrevented) return
    event.preventDefault()
    window.print()
  }
  window.addEventListener('keydown', print, { signal })
  return () => listeners.abort()
}

/** Tables and charts keep the width that they have on the screen, in pixels. */
function fitToPaper(element: HTMLElement): () => void {
  const drawn = [...element.querySelectorAll<HTMLElement>('table, canvas')]
  const widest = Math.max(0, ...drawn.map(({ offsetWidth }) => offsetWidth)) + 64
  const isWide = widest > 900
  const style = document.createElement('style')
  if (isWide) style.textContent = '@page { size: landscape }'
  document.head.append(style)
  const { zoom } = element.style
  element.style.zoom = String(Math.min(1, (isWide ? 1000 : 700) / widest))
  return () => {
    style.remove()
    element.style.zoom = zoom
  }
}

/** Makes an element all that is on paper, and as high as what it holds. What it gives takes that back. */
function spread(element: HTMLElement): () => void {
  const style = document.createElement('style')
  style.textContent = printStyle
  const parts = [...element.querySelectorAll('*')]
  const scrolled = parts.filter(isCut)
  const places = scrolled.map(({ scrollTop, scrollLeft }) => ({ top: scrollTop, left: scrollLeft }))
  const marks = new Map<string, Element[]>([
    ['print-root', [element]],
    ['print-around', ancestors(element)],
    ['print-whole', [element, ...scrolled.flatMap((part) => [part, ...ancestors(part, element)])]],
    ['print-still', parts.filter((part) => getComputedStyle(part).position === 'sticky')],
  ])
  marks.forEach((elements, mark) => elements.forEach(({ classList }) => classList.add(mark)))
  document.head.append(style)
  // Tables draw the rows that are in sight, which now are all.
  scrolled.forEach((part) => part.dispatchEvent(new Event('scroll')))

  return () => {
    style.remove()
    marks.forEach((elements, mark) => elements.forEach(({ classList }) => classList.remove(mark)))
    scrolled.forEach((part, index) => part.scrollTo(places[index]))
  }
}

function ancestors(element: Element, end: Element | null = null): Element[] {
  const around = element.parentElement
  return !around || around === end ? [] : [around, ...ancestors(around, end)]
}

/** Whether a part can be scrolled to what it does not show. */
function isCut(part: Element): boolean {
  const isLong = part.scrollHeight > part.clientHeight + 1 || part.scrollWidth > part.clientWidth + 1
  return isLong && /auto|scroll/.test(getComputedStyle(part).overflow)
}
