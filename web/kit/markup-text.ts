import type { ObjectDirective } from 'vue'
import { lateCode } from '@common/late-code'
import { withPlainSigns } from './escape'
import './markup.css'

/** What markup may do goes by who can have written it. Held markup stays within its element. */
const authors = {
  /** Record values, titles and captions. */
  anybody: { cleaner: 'contentMarkup', isHeld: true },
  /** A design's script, around a record's values. */
  script: { cleaner: 'styledMarkup', isHeld: true },
  designer: { cleaner: 'designMarkup', isHeld: false },
} as const

/**
 * Draws the markup in a text that an element shows, unless it shows another one by then. Most texts are plain and need
 * no cleaner.
 */
export function drawMarkup(
  element: HTMLElement,
  text: string,
  author: keyof typeof authors,
  isShown = () => element.textContent === text,
): void {
  if (!/[<&]/.test(text)) return
  const { cleaner, isHeld } = authors[author]
  lateCode(() => import('./markup')).then((markup) => {
    if (!isShown()) return
    // Scripts replace classes and styles, but not this.
    if (isHeld) element.dataset.markup = ''
    // eslint-disable-next-line no-restricted-syntax -- cleaned
    element.innerHTML = markup[cleaner](text)
  }, console.error)
}

function textBy(author: keyof typeof authors): ObjectDirective<HTMLElement, string> {
  function draw(element: HTMLElement, text: string): void {
    element.textContent = text
    drawMarkup(element, text, author)
  }
  return {
    created: (element, { value }) => draw(element, value),
    updated: (element, { value, oldValue }) => {
      if (value !== oldValue) draw(element, value)
    },
  }
}

/**
 * Shows a text that may hold markup: record values, titles and captions of designs. Formatting, links and pictures are
 * drawn, nothing that runs.
 */
export const markupText = textBy('anybody')

/** Shows a text that is a designer's alone: any look passes, wherever its styles place it. */
export const designText = textBy('designer')

/** The words of a text that may hold markup, for where nothing can be drawn. */
export function wordsOf(text: string): string {
  if (!/[<&]/.test(text)) return text
  const markup = withPlainSigns(text).replace(/<br\s*\/?>/gi, '\n')
  const page = new DOMParser().parseFromString(markup, 'text/html')
  return page.body.textContent ?? ''
}
