import type { ObjectDirective } from 'vue'

/** Firefox and Safari before version 26 don't know the style by which a text area is as high as its text. */
const isKnown = typeof CSS === 'undefined' || CSS.supports('field-sizing', 'content')

/** Makes a text area as high as its text where its style can't. What it gives takes the height back. */
export function showWhole(area: HTMLTextAreaElement): () => void {
  if (isKnown) return () => undefined
  const { style } = area
  const before = style.height
  // The page around it keeps its height meanwhile, else it would scroll.
  style.marginBottom = `${area.offsetHeight}px`
  style.overflow = 'hidden'
  style.setProperty('height', '0', 'important')
  const lines = area.offsetHeight - area.clientHeight
  style.setProperty('height', `${area.scrollHeight + lines}px`, 'important')
  style.marginBottom = style.overflow = ''
  return () => void (style.height = before)
}

function follow(element: Element): void {
  if (element instanceof HTMLTextAreaElement && element.matches('.grows')) showWhole(element)
}

const widths = new WeakMap<Element, number>()
const followWidths = (entries: ResizeObserverEntry[]) => {
  for (const { target, contentRect } of entries) {
    if (widths.get(target) === contentRect.width) continue
    widths.set(target, contentRect.width)
    requestAnimationFrame(() => follow(target))
  }
}
let sizes: ResizeObserver | undefined

/** For every text area that has the class "grows", or may get it. */
export const grows: ObjectDirective<Element> = isKnown
  ? {}
  : {
      mounted(element) {
        element.addEventListener('input', () => follow(element))
        sizes ??= new ResizeObserver(followWidths)
        sizes.observe(element)
      },
      updated: follow,
      beforeUnmount: (element) => sizes?.unobserve(element),
    }
