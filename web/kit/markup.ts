import createPurifier from 'dompurify'

const formatting = {
  ALLOWED_TAGS: ['b', 'strong', 'i', 'em', 'u', 'br', 'span', 'p'],
  ALLOWED_ATTR: ['style'],
  ALLOW_DATA_ATTR: false,
  ALLOW_ARIA_ATTR: false,
}
const harmlessRule = /^\s*(?:color\s*:\s*(?:#?\w+|(?:rgb|hsl)a?\([\d\s.,%/]+\))|font-weight\s*:\s*\w+)\s*$/i

// An instance of its own, so that the rule for styles holds here alone.
const purifier = createPurifier(window)
purifier.addHook('uponSanitizeAttribute', (_element, attribute) => {
  attribute.attrValue = attribute.attrValue
    .split(';')
    .filter((rule) => harmlessRule.test(rule))
    .join(';')
  attribute.keepAttr = attribute.attrValue !== ''
})

/** Markup for messages: line breaks and plain formatting pass, nothing else. */
export function safeMarkup(html: string): string {
  return purifier.sanitize(html, formatting)
}

const designPurifier = createPurifier(window)

/** Markup that a designer wrote into a page: any look passes, nothing that runs or asks for input. */
export function styledMarkup(html: string): string {
  const FORBID_TAGS = ['style', 'form', 'input', 'button', 'select', 'textarea']
  return designPurifier.sanitize(html, { USE_PROFILES: { html: true }, FORBID_TAGS })
}
