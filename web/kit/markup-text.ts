import type { ObjectDirective } from 'vue'
import { lateCode } from '@common/late-code'

function draw(element: HTMLElement, text: string): void {
  element.textContent = text
  if (!/[<&]/.test(text)) return
  lateCode(() => import('./markup')).then(({ contentMarkup }) => {
    // Another text may have come in the meantime.
    if (element.textContent !== text) return
    element.innerHTML = contentMarkup(text)
    // Nothing in it can be laid over the rest of the page.
    element.style.contain = 'paint'
  }, console.error)
}

/**
 * Shows a text that may hold markup: record values, titles and captions of designs. Formatting, links and pictures are
 * drawn, nothing that runs. Most texts are plain and need no cleaner.
 */
export const markupText: ObjectDirective<HTMLElement, string> = {
  created: (element, { value }) => draw(element, value),
  updated: (element, { value, oldValue }) => {
    if (value !== oldValue) draw(element, value)
  },
}

/** The words of a text that may hold markup, for where nothing can be drawn. */
export function wordsOf(text: string): string {
  if (!/[<&]/.test(text)) return text
  const page = new DOMParser().parseFromString(text.replace(/<br\s*\/?>/gi, '\n'), 'text/html')
  return page.body.textContent ?? ''
}
