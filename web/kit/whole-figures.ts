import type { ObjectDirective } from 'vue'

/** Beyond that it is an address or a key, which may be broken. */
const longestFigure = 30

/** Words with a digit, with the signs that belong to them. Lines may end beside any Chinese character. */
const word = /[^\s\u2e80-\uffff]+/g

/** The figures of a text, each with the place where it begins. */
export const figuresIn = (text: string) =>
  [...text.matchAll(word)]
    .map(({ 0: figure, index }) => ({ figure, index }))
    .filter(({ figure }) => /\d/.test(figure) && figure.length <= longestFigure)

/** What there is room for of the figures that take more than one line: 1 where none does. */
function wholeShare(element: HTMLElement): number {
  const nodes = document.createTreeWalker(element, NodeFilter.SHOW_TEXT)
  const range = document.createRange()
  let share = 1
  while (nodes.nextNode()) {
    const node = nodes.currentNode as Text
    for (const { figure, index } of figuresIn(node.data)) {
      range.setStart(node, index)
      range.setEnd(node, index + figure.length)
      const widths = [...range.getClientRects()].map(({ width }) => width)
      const whole = widths.reduce((sum, width) => sum + width, 0)
      if (widths.length > 1) share = Math.min(share, Math.max(...widths) / whole)
    }
  }
  return share
}

/** The size that an element's own style names, and the one that stands there instead. */
const fitted = new WeakMap<HTMLElement, { own: string; written: string }>()

function fit(element: HTMLElement): void {
  const { style } = element
  const before = fitted.get(element)
  const own = style.fontSize === before?.written ? before.own : style.fontSize
  style.fontSize = own
  const share = wholeShare(element)
  if (share < 1) {
    const size = Number.parseFloat(getComputedStyle(element).fontSize)
    style.fontSize = `${(size * share * 0.99).toFixed(2)}px`
  }
  fitted.set(element, { own, written: style.fontSize })
}

let sizes: ResizeObserver | undefined

function watchSize(element: HTMLElement): void {
  sizes ??= new ResizeObserver((entries) =>
    requestAnimationFrame(() => {
      for (const { target } of entries) fit(target as HTMLElement)
    }),
  )
  sizes.observe(element)
}

/** For a text whose box may be too narrow for one of its figures: it is written smaller, since a broken figure reads as two. */
export const wholeFigures: ObjectDirective<HTMLElement> = {
  // The first look comes with the first size, for all of a page at once.
  mounted: watchSize,
  updated: fit,
  beforeUnmount: (element) => sizes?.unobserve(element),
}
