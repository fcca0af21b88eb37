import { onScopeDispose, watch } from 'vue'

/** The elements that are styled, and those among them that are not. */
export interface StyledPart {
  within: string
  except?: string
  /** The element that stands for the page, if not all that `within` finds do. */
  page?: string
}

/**
 * Shows style sheets that are written for a whole page on one part of it, for as long as their owner stands. What they
 * say of the page itself holds for the part.
 */
export function useScopedStyles(texts: () => readonly unknown[], part: StyledPart): void {
  let shown: CSSStyleSheet[] = []
  const show = (next: CSSStyleSheet[]) => {
    const others = document.adoptedStyleSheets.filter((sheet) => !shown.includes(sheet))
    document.adoptedStyleSheets = [...others, ...next]
    shown = next
  }
  watch(
    () => texts().map((text) => String(text ?? '')),
    async (all, _before, onCleanup) => {
      let isStale = false
      onCleanup(() => (isStale = true))
      show(all.map((text) => scopedSheet(text, part)))
      if (!all.some((text) => importRule.test(text))) return
      const sheets = await Promise.all(all.map(async (text) => [...(await importedBy(text)), text]))
      if (!isStale) show(sheets.flat().map((text) => scopedSheet(text, part)))
    },
    { immediate: true },
  )
  onScopeDispose(() => show([]))
}

function scopedSheet(text: string, part: StyledPart): CSSStyleSheet {
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(text)
  narrow(sheet.cssRules, part)
  return sheet
}

/** Selectors keep their weight, and may still begin outside the part. */
function narrow(rules: CSSRuleList, part: StyledPart): void {
  const { within, except } = part
  const inPart = `:where(${within}, ${within} *)${except ? `:where(:not(${except}, ${except} *))` : ''}`
  for (const rule of rules) {
    if (rule instanceof CSSStyleRule) {
      const selectors = selectorsIn(rule.selectorText).map((selector) => {
        if (wholePage.test(selector)) return `:where(${part.page ?? within})`
        const [pseudo = ''] = /(?:::[^\s>+~]+)?$/.exec(selector) ?? []
        return selector.slice(0, selector.length - pseudo.length) + inPart + pseudo
      })
      rule.selectorText = selectors.join()
    } else if (rule instanceof CSSGroupingRule) narrow(rule.cssRules, part)
  }
}

const wholePage = /^(?:(?:html|body|:root)[\s>]*)+$/

function selectorsIn(list: string): string[] {
  const selectors = ['']
  let depth = 0
  for (const sign of list) {
    if ('(['.includes(sign)) depth++
    if (')]'.includes(sign)) depth--
    if (sign === ',' && !depth) selectors.push('')
    else selectors.push((selectors.pop() ?? '') + sign)
  }
  return selectors.map((selector) => selector.trim())
}

const importRule = /@import\s+(?:url\(\s*)?["']?([^"')\s;]+)["']?\s*\)?([^;]*);/

/** The texts of the sheets that one names: of their own rules nobody could narrow the selectors. */
async function importedBy(
  text: string,
  base = document.baseURI,
  known = new Set<string>(),
): Promise<string[]> {
  const rules = text.replace(/\/\*.*?\*\//gs, '').matchAll(new RegExp(importRule, 'g'))
  const texts = Array.from(rules, async ([, address = '', media = '']) => {
    const { href } = new URL(address, base)
    if (known.has(href)) return []
    known.add(href)
    const reply = await fetch(href).catch(() => undefined)
    if (!reply?.ok) return []
    const imported = (await reply.text()).replace(
      /url\(\s*(["']?)(.*?)\1\s*\)/g,
      (_whole, _quote, file: string) => `url("${new URL(file, href).href}")`,
    )
    return [
      ...(await importedBy(imported, href, known)),
      media.trim() ? `@media ${media} {${imported}}` : imported,
    ]
  })
  return (await Promise.all(texts)).flat()
}
