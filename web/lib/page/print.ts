import { paperStyle, roomOn } from '@common/paper-size'
import { showWhole } from '@/kit/fields/grows'

/**
 * Only the printed element is left of the page. What scrolls on the screen stands on paper in full length, so nothing
 * sticks to its edges. Switches and ticks are drawn by their backgrounds.
 */
const printStyle = `
.print-around, .print-whole {
  flex: none !important; height: auto !important; max-height: none !important; min-width: min-content !important;
  overflow: visible !important; transform: none !important
}
.print-around, .print-whole, .print-still { position: static !important }
textarea.print-whole { field-sizing: content !important }
@media print {
  .print-around { margin: 0 !important; padding: 0 !important }
  .print-around > :not(.print-around, .print-root) { display: none !important }
  .print-root { background: none !important; outline: none !important; print-color-adjust: exact }
  .print-root tfoot { display: table-row-group }
}`

/** Browsers leave off what is wider than the paper. */
function fittingStyle({ scrollWidth: width }: HTMLElement): string {
  const layout = width > roomOn('portrait') ? 'landscape' : 'portrait'
  const scale = Math.min(1, roomOn(layout) / width)
  return `${paperStyle(layout)} @media print { .print-root { width: ${width}px !important; zoom: ${scale} } }`
}

/** Prints one element of the page as it stands. */
export function printElement(element: HTMLElement): void {
  const restore = spread(element)
  window.addEventListener('afterprint', restore, { once: true })
  window.print()
}

type Page = () => HTMLElement | null

/** In the order in which they were opened: the last one lies above the others. */
const pages: Page[] = []
const isShown = (page: Page) => !!page()?.getClientRects().length

/** Whether a dialog lies above it, such as its log: whoever prints then means that. */
function isCovered(element: Element): boolean {
  const hits = document.elementsFromPoint(innerWidth / 2, innerHeight / 2)
  const dialog = hits.map((hit) => hit.closest('[aria-modal="true"]')).find(Boolean)
  return dialog?.contains(element) === false
}

/** The same for a page whose user prints it by the browser. What it gives ends that. */
export function printsWhole(page: Page): () => void {
  const listeners = new AbortController()
  const { signal } = listeners
  pages.push(page)
  const begin = () => {
    const isMeant = pages.filter(isShown).at(-1) === page && !document.querySelector('.print-root')
    const element = isMeant ? page() : null
    if (element && !isCovered(element)) window.addEventListener('afterprint', spread(element), { once: true })
  }
  window.addEventListener('beforeprint', begin, { signal })
  // In a tab of the main frame the browser would print that.
  const print = (event: KeyboardEvent) => {
    if (!(event.ctrlKey || event.metaKey) || event.key.toLowerCase() !== 'p' || event.defaultPrevented) return
    event.preventDefault()
    window.print()
  }
  window.addEventListener('keydown', print, { signal })
  return () => {
    listeners.abort()
    pages.splice(pages.indexOf(page), 1)
  }
}

/** Makes an element all that is on paper, whole and as wide as that. What it gives takes it back. */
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
  const texts = scrolled.filter((part) => part instanceof HTMLTextAreaElement).map(showWhole)
  // Tables draw the rows that are in sight, which now are all.
  scrolled.forEach((part) => part.dispatchEvent(new Event('scroll')))

  style.textContent += fittingStyle(element)
  // Paper is white.
  const { body } = document
  const isDark = body.classList.contains('dark')
  body.classList.remove('dark')

  return () => {
    body.classList.toggle('dark', isDark)
    style.remove()
    for (const restore of texts) restore()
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
