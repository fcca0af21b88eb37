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

const contentPurifier = createPurifier(window)
contentPurifier.addHook('uponSanitizeAttribute', (_element, attribute) => {
  if (attribute.attrName === 'src')
    attribute.keepAttr = /^(?:https?:|data:image\/|(?![a-z][a-z\d+.-]*:))/i.test(attribute.attrValue)
})

const content = {
  ALLOWED_TAGS:
    'a b blockquote br code del div em font h1 h2 h3 h4 h5 h6 hr i img ins li mark ol p pre s small span strong sub sup table tbody td th thead tr u ul'.split(
      ' ',
    ),
  ALLOWED_ATTR:
    'align alt class color colspan data-list height href rowspan size src style target title width'.split(
      ' ',
    ),
  ALLOWED_URI_REGEXP: /^(?:https?:|mailto:|data:image\/|(?![a-z][a-z\d+.-]*:))/i,
  ALLOW_DATA_ATTR: false,
}

/** Markup in record values and captions: formatting, links and pictures pass. */
export function contentMarkup(html: string): string {
  return contentPurifier.sanitize(html, content)
}
