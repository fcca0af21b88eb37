import { onScopeDispose, watch } from 'vue'
import { textOf } from '@/lib/format/text'

/** Stronger than the cards' own rules. */
const card = '.data-card.price-card.price-card'

/** The parts of price cards that designs style, in the order of their rules. */
const parts = [
  ['numcss', `${card} .price-number`],
  ['titlecss', `${card} .price-title`],
  ['listcss', `${card} .price-list`],
  ['listovercss', `${card}:hover .price-list`],
  ['cardovercss', `${card}:hover`],
  ['itemcss', `${card}`],
  ['numovercss', `${card}:hover .price-number`],
] as const

/** New cards come with the colours of a light page, which other themes have their own for. */
const themed: Record<string, string> = {
  '#333': 'var(--text)',
  '#666': 'var(--text-soft)',
  '#6b6b6b': 'var(--text-soft)',
  '#dbdee2': 'var(--surface-hover)',
}
const inTheme = (style: string) =>
  style
    .replace(/#[\da-f]+\b/gi, (colour) => themed[colour.toLowerCase()] ?? colour)
    .replace(/(box-shadow:[^;]*)#fff\b/gi, '$1var(--surface)')

/** Gives all price cards of the page the style of a design, for as long as its widget stands. */
export function usePriceStyle(options: () => Record<string, unknown> | undefined): void {
  const sheet = document.createElement('style')
  const rules = () =>
    parts
      .filter(([key]) => textOf(options()?.[key]).trim())
      .map(([key, selector]) => `${selector} { ${inTheme(textOf(options()?.[key]))} }`)
      .join('\n')
  watch(rules, (text) => (sheet.textContent = text), { immediate: true })
  document.head.append(sheet)
  onScopeDispose(() => sheet.remove())
}
