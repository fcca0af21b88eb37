/** Sheets have some hundred at most. Each is looked up in the whole page. */
const mostRules = 1000
/** In characters: a mail from anywhere may give each of its cells pages of them. */
const mostStyles = 5_000_000

/**
 * Spreadsheets keep the lines and colours of their cells in a style sheet of the page, which no answer or forwarded mail
 * takes along: the cells get them as their own.
 */
export function writeOutTableStyles(page: Document): void {
  const texts = Array.from(page.querySelectorAll('style'), (style) => style.textContent ?? '')
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(texts.join('\n').replace(/<!--|-->/g, ' '))
  let written = 0
  // What comes later counts more, and what a cell says itself most.
  for (const rule of [...sheet.cssRules].slice(0, mostRules).reverse()) {
    // Rules for all cells only say what a table looks like anyway.
    if (!(rule instanceof CSSStyleRule) || !rule.selectorText.includes('.')) continue
    const { cssText } = rule.style
    for (const part of page.querySelectorAll(`table :is(${rule.selectorText})`)) {
      written += cssText.length
      if (written > mostStyles) return
      part.setAttribute('style', `${cssText} ${part.getAttribute('style') ?? ''}`)
    }
  }
}
