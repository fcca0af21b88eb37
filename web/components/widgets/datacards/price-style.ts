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

/** Gives all price cards of the page the style of a design, for as long as its widget stands. */
export function usePriceStyle(options: () => Record<string, unknown> | undefined): void {
  const sheet = document.createElement('style')
  const rules = () =>
    parts
      .filter(([key]) => textOf(options()?.[key]).trim())
      .map(([key, selector]) => `${selector} { ${textOf(options()?.[key])} }`)
      .join('\n')
  watch(rules, (text) => (sheet.textContent = text), { immediate: true })
  document.head.append(sheet)
  onScopeDispose(() => sheet.remove())
}
