// What the editor holds and what a mail says are two kinds of markup: readers elsewhere know none of the editor's
// classes, collapse blanks and give every paragraph a margin.

/** Shown in place of a picture that lies on another server: loading it would tell that server who reads. */
export const farPicture =
  'data:image/svg+xml,' +
  encodeURIComponent(
    '<svg xmlns="http://www.w3.org/2000/svg" width="96" height="64" viewBox="0 0 96 64"><rect x=".5" y=".5" width="95" height="63" rx="4" fill="#eef2f7" stroke="#b9c1cd"/><path d="m28 44 13-15 9 9 6-6 12 12z" fill="#98a2b1"/><circle cx="60" cy="23" r="4" fill="#98a2b1"/></svg>',
  )
const farAddress = 'data-address'

export function isFar(address: string): boolean {
  return !address.startsWith('data:')
}

/** Replaces the address of a picture on another server, so that nothing is loaded. */
export function keepFar(picture: Element, address = picture.getAttribute('src') ?? ''): void {
  if (!isFar(address)) return
  picture.setAttribute(farAddress, address)
  picture.setAttribute('src', farPicture)
}

export function addressOf(picture: Element): string {
  return picture.getAttribute(farAddress) ?? picture.getAttribute('src') ?? ''
}

/** In em, as the editor shows it. */
const indentStep = 3

/** How far a line of a mail is indented, in steps. */
export function indentIn({ style }: HTMLElement): number | undefined {
  const margin = /^(\d+)em$/.exec(style.direction === 'rtl' ? style.marginRight : style.marginLeft)
  return margin ? Math.min(Math.round(Number(margin[1]) / indentStep), 8) || undefined : undefined
}

/** The editor's content as a mail. */
export function toMail(editor: Element): string {
  // In a document of its own no picture is loaded a second time.
  const page = document.implementation.createHTMLDocument('')
  const root = page.importNode(editor, true)
  // Browsers are slow to write pictures of some megabytes, and this runs at every key.
  const placeholder = `picture${Math.random().toString(36).slice(2)}-`
  for (const mark of root.querySelectorAll('.ql-ui, .ql-cursor')) mark.replaceWith(...textIn(mark))
  const pictures = Array.from(root.querySelectorAll('img'), (picture, place) => {
    const address = addressOf(picture)
    picture.setAttribute('src', placeholder + place)
    picture.removeAttribute(farAddress)
    // As attributes they are known to all programs, and phones may draw the picture smaller.
    for (const side of ['width', 'height'] as const) {
      const pixels = /^(\d+)(?:\.\d+)?px$/.exec(picture.style[side])?.[1]
      if (!pixels) continue
      picture.setAttribute(side, pixels)
      picture.style[side] = ''
    }
    return address.replaceAll('&', '&amp;').replaceAll('"', '&quot;')
  })
  dropSpareLines(root)
  for (const code of root.querySelectorAll('.ql-code-block-container')) code.replaceWith(plainCode(code))
  for (const list of root.querySelectorAll(':scope > ol')) list.replaceWith(...nestedLists(list))
  for (const line of root.querySelectorAll<HTMLElement>(
    ':scope > :is(p, h1, h2, h3, h4, h5, h6, blockquote)',
  )) {
    line.style.margin = '0'
    const side = line.style.direction === 'rtl' ? 'marginRight' : 'marginLeft'
    if (indentOf(line)) line.style[side] = `${indentOf(line) * indentStep}em`
  }
  for (const quote of root.querySelectorAll<HTMLElement>(':scope > blockquote')) {
    quote.style.borderLeft = '4px solid #ccc'
    quote.style.paddingLeft = '16px'
  }
  keepBlanks(root)
  for (const kept of root.querySelectorAll('.mail-table')) kept.replaceWith(...kept.childNodes)
  for (const element of root.querySelectorAll('[class]')) element.removeAttribute('class')
  return root.innerHTML.replace(
    new RegExp(`${placeholder}(\\d+)`, 'g'),
    (_, place: string) => pictures[Number(place)] ?? '',
  )
}

/** Of the empty lines that stand alone beside a table, one is the editor's own: it is there to write on. */
function dropSpareLines(root: Element): void {
  if (!root.querySelector(':scope > .mail-table')) return
  let blank: Element | undefined
  let isWritten = false
  const endPart = () => {
    if (!isWritten) blank?.remove()
    blank = undefined
    isWritten = false
  }
  for (const line of [...root.children]) {
    if (line.matches('.mail-table')) endPart()
    else if (line.outerHTML === '<p><br></p>') blank = line
    else isWritten = true
  }
  endPart()
}

/** What the user has typed where the editor had put its cursor: it holds an invisible letter too. */
function textIn(mark: Element): string[] {
  const text = mark.classList.contains('ql-cursor') ? (mark.textContent ?? '').replaceAll('\uFEFF', '') : ''
  return text ? [text] : []
}

function indentOf(line: Element): number {
  return Number(/ql-indent-(\d)/.exec(line.className)?.[1] ?? 0)
}

function plainCode(code: Element): Element {
  const text = code.ownerDocument.createElement('pre')
  for (const line of code.children) {
    if (text.hasChildNodes()) text.append('\n')
    text.append(...line.childNodes)
  }
  for (const empty of text.querySelectorAll('br')) empty.remove()
  text.setAttribute('style', 'margin: 0; padding: 5px 10px; background-color: #f0f0f0; white-space: pre-wrap')
  return text
}

/** As the editor counts, by depth. */
const numbers = ['decimal', 'lower-alpha', 'lower-roman']

/** The editor keeps one flat list, whose lines say their kind and depth. */
function nestedLists(flat: Element): Element[] {
  const page = flat.ownerDocument
  const lists: Element[] = []
  const open: Element[] = []
  for (const line of [...flat.children]) {
    const depth = indentOf(line)
    const tag = line.getAttribute('data-list') === 'ordered' ? 'OL' : 'UL'
    open.length = Math.min(open.length, depth + 1)
    if (open[depth] && open[depth].tagName !== tag) open.length = depth
    while (open.length <= depth) {
      const list = page.createElement(tag)
      list.setAttribute('style', `margin: 0${tag === 'OL' ? `; list-style-type: ${numbers[depth % 3]}` : ''}`)
      const around = open.at(-1)
      if (around) (around.lastElementChild ?? around.appendChild(page.createElement('li'))).append(list)
      else lists.push(list)
      open.push(list)
    }
    line.removeAttribute('data-list')
    line.removeAttribute('class')
    open[depth]?.append(line)
  }
  return lists
}

/** Of several blanks, and of those at the edge of a line, readers show one or none unless they are told to. */
function keepBlanks(root: Element): void {
  const texts = root.ownerDocument.createTreeWalker(root, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) {
    const text = texts.currentNode as Text
    if (text.parentElement?.closest('pre, .mail-table')) continue
    text.data = text.data
      .replaceAll('\t', '    ')
      .replace(/^ /, startsLine(text) ? '\u00a0' : ' ')
      .replace(/ {2,}/g, (blanks) => '\u00a0'.repeat(blanks.length - 1) + ' ')
  }
}

function startsLine(text: Text): boolean {
  for (
    let node: Node | null = text;
    node && !/^(?:P|LI|H\d|BLOCKQUOTE|DIV)$/.test(node.nodeName);
    node = node.parentNode
  )
    if (node.previousSibling) return node.previousSibling.nodeName === 'BR'
  return true
}
