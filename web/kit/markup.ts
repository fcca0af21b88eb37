import createPurifier from 'dompurify'
import './markup.css'
import { withPlainSigns } from './escape'
import { withoutDepths } from './markup-depth'
import { writeOutTableStyles } from './table-styles'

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

/** Another site never takes the place of the page, where it could pass for a part of it. */
function opensApart(element: Element): void {
  element.setAttribute('target', '_blank')
  element.setAttribute('rel', 'noopener noreferrer')
}

function pagePurifier(): ReturnType<typeof createPurifier> {
  const purifier = createPurifier(window)
  purifier.addHook('afterSanitizeAttributes', (element) => {
    const isLink = element instanceof HTMLAnchorElement || element instanceof HTMLAreaElement
    if (isLink && /^https?:/.test(element.protocol) && element.host !== location.host) opensApart(element)
  })
  return purifier
}

/** Templates and comments may hold numbers, or nothing. */
const readable = (value: unknown) => withPlainSigns(withoutDepths(String(value ?? '')))

const designPurifier = pagePurifier()
const design = {
  USE_PROFILES: { html: true },
  FORBID_TAGS: ['style', 'form', 'input', 'button', 'select', 'textarea'],
  // A click on a label is one on its input, which may be any of the page.
  FORBID_ATTR: ['for'],
}

/**
 * Markup that a designer alone wrote: any look passes, nothing that runs or asks for input. What shows it is in
 * `markup-text.ts`.
 */
export function designMarkup(html: unknown): string {
  return designPurifier.sanitize(readable(html), design)
}

const styled = { ...design, FORBID_TAGS: [...design.FORBID_TAGS, 'audio', 'track', 'video'] }

/** The same around a record's values, which bring no players. */
export function styledMarkup(html: unknown): string {
  return designPurifier.sanitize(readable(html), styled)
}

const contentPurifier = pagePurifier()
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

/** Markup in record values and captions: formatting, links and pictures pass. What shows it is in `markup-text.ts`. */
export function contentMarkup(html: unknown): string {
  return contentPurifier.sanitize(readable(html), content)
}

/** The same for libraries that draw a text themselves: markup is in a box that it can't leave. */
export function boxedMarkup(text: string): string {
  return /[<&]/.test(text) ? `<div data-markup>${contentMarkup(text)}</div>` : text
}

/** What mails may hold beside text. Whatever plays, asks for input or brings something from elsewhere is left out. */
const mail = {
  USE_PROFILES: { html: true },
  FORBID_TAGS: 'audio button dialog form input option picture select source textarea track video'.split(' '),
  FORBID_ATTR: ['background', 'id', 'name', 'srcset'],
  ALLOW_DATA_ATTR: false,
  // Mails are whole pages, whose style sheet stands in the head.
  FORCE_BODY: true,
}

/** Styles that ask for no file. Escaped letters could hide the words. */
function withoutFiles(styles: string): string {
  return styles.replaceAll('\\', '').replace(/(?:url|src|image|image-set)\(/gi, 'none(')
}

// Relative addresses would lead to this server, in the name of whoever reads the mail.
const mailAddresses: Record<string, RegExp> = {
  src: /^(?:https?:\/\/|data:image\/)/i,
  href: /^(?:https?:\/\/|mailto:|tel:)/i,
}

function mailPurifier(): ReturnType<typeof createPurifier> {
  const purifier = createPurifier(window)
  purifier.addHook('uponSanitizeElement', (node, { tagName }) => {
    if (tagName !== 'style') return
    // Office programs put their style sheets into comment signs. What looks like markup is dropped after this.
    const styles = (node.textContent ?? '').replace(/<!--|-->/g, ' ')
    node.textContent = withoutFiles(styles)
  })
  purifier.addHook('uponSanitizeAttribute', (_element, attribute) => {
    const { attrName, attrValue } = attribute
    if (attrName === 'style') attribute.attrValue = withoutFiles(attrValue)
    if (mailAddresses[attrName]?.test(attrValue) === false) attribute.keepAttr = false
  })
  purifier.addHook('afterSanitizeAttributes', (element) => {
    if (element.hasAttribute('href')) opensApart(element)
  })
  return purifier
}

const framedPurifier = mailPurifier()

/** A mail for a frame of its own. Its pictures may lie anywhere: the frame's policy decides about them. */
export function mailMarkup(html: string): string {
  return framedPurifier.sanitize(withoutDepths(html), mail)
}

const quotedPurifier = mailPurifier()
quotedPurifier.addHook('beforeSanitizeAttributes', (element) => {
  // One program's paragraphs would stand apart without its style sheet, which is left out.
  if (element instanceof HTMLElement && element.matches('p[class^="Mso"]')) element.style.margin ||= '0'
})
quotedPurifier.addHook('afterSanitizeAttributes', (element) => {
  // What has no place of its own is clipped by the editor.
  if (element instanceof HTMLElement) element.style.removeProperty('position')
})

/**
 * A mail to write on, within the page, which none of its styles can cover. Its pictures keep their addresses: it must
 * not be drawn before those are dealt with.
 */
export function quotedMarkup(html: string): string {
  const shallow = withoutDepths(html)
  return quotedPurifier.sanitize(/<style/i.test(shallow) ? withTableStyles(shallow) : shallow, {
    ...mail,
    FORBID_TAGS: [...mail.FORBID_TAGS, 'style'],
    FORBID_ATTR: [...mail.FORBID_ATTR, 'class'],
  })
}

function withTableStyles(html: string): string {
  const page = new DOMParser().parseFromString(html, 'text/html')
  writeOutTableStyles(page)
  return page.documentElement.outerHTML
}
