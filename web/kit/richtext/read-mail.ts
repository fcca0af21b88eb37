/** What the editor has no words for: numbers of its own, lines within a list's entry, and who quoted whom. */
export const keptBlocks = [
  'table',
  'hr',
  'blockquote:has(blockquote)',
  'ol[start]:not([start="1"])',
  'ol[type]:not([type="1"])',
  'ol[reversed]',
  'ol:has(> li[value])',
  'ol + ol',
  '[data-kept]',
  ':is(ol, ul):has(li > :is(p, div, pre, blockquote) ~ :is(p, div, pre, blockquote))',
].join(', ')

const lines = 'h1, h2, h3, h4, h5, h6, p, div, ul, ol, blockquote'
const outside = `:not(:is(${keptBlocks}), :is(${keptBlocks}) *)`

/** In pixels, by the numbers that old programs give. */
const fontSizes = [10, 13, 16, 18, 24, 32, 48]

/** The markup of other programs, as the editor's clipboard understands it. */
export function familiarMarkup(markup: string): string {
  const page = new DOMParser().parseFromString(markup, 'text/html')
  const each = (selector: string, change: (element: HTMLElement) => void) =>
    page.querySelectorAll<HTMLElement>(selector).forEach(change)
  const rename = (element: HTMLElement, name: string, rules: Partial<CSSStyleDeclaration>) => {
    const renamed = page.createElement(name)
    renamed.append(...element.childNodes)
    Object.assign(renamed.style, rules)
    element.replaceWith(renamed)
  }
  each('del', (element) => rename(element, 's', {}))
  each('ins', (element) => rename(element, 'u', {}))
  each('center', (element) => rename(element, 'div', { textAlign: 'center' }))
  each('mark', (element) => rename(element, 'span', { backgroundColor: 'yellow' }))
  each('font', (element) => {
    const size = fontSizes[Number(element.getAttribute('size')) - 1]
    const [color = '', fontFamily = ''] = ['color', 'face'].map((name) => element.getAttribute(name) ?? '')
    rename(element, 'span', { color, fontFamily, fontSize: size ? `${size}px` : '' })
  })
  each('[style*="white-space"]:not(pre, pre *)', (element) => {
    if (/^(?:pre|break)/.test(element.style.whiteSpace)) breakLines(element)
  })
  each('li br', (end) => {
    const list = end.closest<HTMLElement>(':is(ol, ul):not(:is(ol, ul) *)')
    if (end.nextSibling?.textContent?.trim() && list) list.dataset.kept = ''
  })
  each(`:is(${lines})${outside}`, (line) => {
    // A picture above a line is a line of its own, also with blanks in between.
    if (line.previousSibling instanceof Text && !line.previousSibling.data.trim())
      line.previousSibling.remove()
    if (line.previousSibling instanceof HTMLImageElement) line.before(page.createElement('br'))
  })
  // The editor sets no paragraphs apart: a blank line does.
  each(`p:has(+ p)${outside}`, (line) => {
    if (!line.style.margin) line.after(page.createElement('p'))
  })
  return page.body.innerHTML
}

/** Writes out the lines and blanks of a text that is shown as it was typed. */
function breakLines(element: HTMLElement): void {
  const texts = element.ownerDocument.createTreeWalker(element, NodeFilter.SHOW_TEXT)
  const found: Text[] = []
  while (texts.nextNode()) found.push(texts.currentNode as Text)
  for (const text of found) {
    const parts = text.data.replaceAll(' ', '\u00a0').split(/\r?\n/)
    text.replaceWith(
      ...parts.flatMap((part, place) => (place ? [element.ownerDocument.createElement('br'), part] : [part])),
    )
  }
  element.style.whiteSpace = ''
}
