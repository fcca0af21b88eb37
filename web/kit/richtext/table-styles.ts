/**
 * Spreadsheets copy the lines and colours of their cells as a style sheet, which no mail takes along: the cells get them
 * as their own.
 */
export function writeOutTableStyles(page: Document): void {
  const texts = Array.from(page.querySelectorAll('style'), (style) => style.textContent ?? '')
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(texts.join('\n').replace(/<!--|-->/g, ' '))
  // What comes later counts more, and what a cell says itself most.
  for (const rule of [...sheet.cssRules].reverse()) {
    // Rules for all cells only say what a table looks like anyway.
    if (!(rule instanceof CSSStyleRule) || !rule.selectorText.includes('.')) continue
    for (const part of page.querySelectorAll(`table :is(${rule.selectorText})`))
      part.setAttribute('style', `${rule.style.cssText} ${part.getAttribute('style') ?? ''}`)
  }
}
