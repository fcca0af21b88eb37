// The editor of formatted texts. Large: take it with `import()` only.
import ResizeModule from '@botom/quill-resize-module'
import Quill, { Parchment, type Delta, type QuillOptions, type Range } from 'quill'
import type CodeBlock from 'quill/formats/code'
import type Link from 'quill/formats/link'
import Keyboard from 'quill/modules/keyboard'
import type Toolbar from 'quill/modules/toolbar'
import 'quill/dist/quill.snow.css'
import './editor.css'
import './pictures.css'
import { followWriting } from '../followed-writing'
import { contentMarkup } from '../markup'
import { clearFormats } from './clear-formats'
import { selectAll, selectEmbeds, tableKeys } from './embeds'
import { dropLostPictures, paste, pastePictures } from './paste'
import { frameSettings, storeShownSize } from './picture-frame'
import { insertPictures, pictureTypes } from './pictures'
import { simplify } from './read-markup'
import { makeOneTabStop } from './toolbar'
import { keepWideBlanks, tabSign } from './wide-blanks'

Quill.register('modules/resize', ResizeModule)
// Pictures stay in lines that become code, and in what is copied of them.
const code = Quill.import('formats/code-block') as typeof CodeBlock
code.allowedChildren = [...code.allowedChildren, Parchment.EmbedBlot]
Object.assign(code.requiredContainer.prototype, { html: undefined })
// People leave out how an address begins, which would lead to a page of this server.
const link = Quill.import('formats/link') as typeof Link
const { sanitize } = link
link.sanitize = (address) => sanitize.call(link, address.replace(/^\s*(?=www\.)/i, 'http://'))

/** What the editor's own parts say, by the class of a button or the key of a text on pictures. */
export type EditorTexts = Readonly<Record<string, string>>

export interface RichTextEditor {
  /** Replaces the text without telling of it. */
  show(markup: string): void
  /** Writes at the end, as the user would. */
  append(text: string): void
  /** Gives it the keyboard, with the cursor where it was or with that part of the text selected. */
  focus(start?: number, end?: number): void
  close(): void
}

export function createRichTextEditor(
  area: HTMLElement,
  options: QuillOptions,
  {
    markup,
    texts,
    labelledBy,
    format,
    onChange,
    onPicturesLost,
    during = (work) => work(),
  }: RichTextSettings,
): RichTextEditor {
  const { resize, ...modules } = options.modules ?? {}
  let isWriting = false
  /** Counts the texts that it has shown. */
  let shown = 0
  const quill = new Quill(area, {
    ...options,
    ...(format && { registry: format.registry() }),
    modules: {
      ...modules,
      ...format?.modules,
      uploader: {
        mimetypes: pictureTypes,
        handler(this: { quill: Quill }, range: Range, files: File[]) {
          const current = shown
          const insert = () => insertPictures(this.quill, range, files, () => shown === current)
          during(insert).catch(console.error)
        },
      },
      keyboard: { bindings: { ...tabKeys(() => isWriting), ...tableKeys, selectAll } },
      resize: {
        ...(resize as object | undefined),
        ...frameSettings,
        locale: texts,
        onResizeEnd: (picture: HTMLElement) => storeShownSize(quill, picture),
      },
    },
  })
  const { root } = quill
  const embeds = selectEmbeds(quill)
  keepWideBlanks(quill)
  pastePictures(quill)
  quill.clipboard.onPaste = (range, { text, html }) => {
    if (!html) return paste(quill, range, { text })
    const page = new DOMParser().parseFromString(html, 'text/html')
    if (dropLostPictures(page)) onPicturesLost?.()
    const adapt = format?.adapt ?? simplify
    adapt(page)
    // The whole page: its first tag tells which program has written it.
    paste(quill, range, { text, html: page.documentElement.outerHTML })
  }
  const tools = quill.getModule('toolbar') as Toolbar
  tools.addHandler('clean', () => clearFormats(tools))
  followWriting(root, (isNow) => (isWriting = isNow))
  root.setAttribute('role', 'textbox')
  root.setAttribute('aria-multiline', 'true')
  if (labelledBy) root.setAttribute('aria-labelledby', labelledBy)
  // The editor calls itself empty until the first word is whole.
  for (const type of ['compositionstart', 'compositionend'])
    root.addEventListener(type, () => root.classList.toggle('composing', type === 'compositionstart'))
  const toolbar = area.previousElementSibling
  if (toolbar instanceof HTMLElement) makeOneTabStop(toolbar, area)
  nameTools(toolbar, texts)
  if (format) nameChoices(toolbar, format.choices)

  const show = (html: string) => {
    shown++
    quill.setContents(
      format?.read(html, quill) ?? quill.clipboard.convert({ html: asWritten(contentMarkup(html)) }),
      'silent',
    )
    // Undoing would bring back the text of another record.
    quill.history.clear()
  }
  show(markup)
  quill.on('text-change', () => {
    // Of a text that was deleted the first cell of its table would stay, and take up all that follows.
    if (quill.getLength() === 1 && quill.getFormat(0).table) quill.formatLine(0, 1, 'table', false, 'user')
    // An empty heading or list is no text.
    onChange(quill.getLength() === 1 ? '' : (format?.write(root) ?? root.innerHTML))
  })

  return {
    show,
    append: (text) => void quill.insertText(Math.max(quill.getLength() - 1, 0), text, 'user'),
    focus(start, end = start) {
      if (start === undefined || end === undefined) quill.focus()
      else quill.setSelection(start, end - start)
    },
    close() {
      shown++
      embeds.close()
      const module = quill.getModule('resize') as { destroy?(): void } | undefined
      module?.destroy?.()
    },
  }
}

/** In the editor's own markup each blank counts, and in a plain text each line. The clipboard would leave one of several. */
function asWritten(markup: string): string {
  const page = new DOMParser().parseFromString(markup, 'text/html')
  const { body } = page
  const plain = body.firstElementChild ? '' : (body.textContent ?? '')
  if (plain.includes('\n')) body.replaceChildren(...plain.split('\n').map(lineOf))
  simplify(page)
  const texts = page.createTreeWalker(body, NodeFilter.SHOW_TEXT)
  while (texts.nextNode()) {
    const text = texts.currentNode as Text
    if (text.data.includes('\n') || !text.parentElement?.closest(lines)) continue
    text.data = text.data.replaceAll(' ', '\u00a0').replaceAll('\t', tabSign)
  }
  return body.innerHTML
}

function lineOf(text: string): HTMLElement {
  const line = document.createElement('p')
  line.textContent = text
  return line
}

const lines = 'p, h1, h2, h3, h4, h5, h6, li, td, blockquote, .ql-code-block'

/** Another markup than the editor's own, for texts that others read. */
export interface TextFormat {
  registry(): QuillOptions['registry']
  modules: QuillOptions['modules']
  /** What the toolbar's lists say, by format and value. */
  choices: Readonly<Record<string, Readonly<Record<string, string>>>>
  /** Makes a copied page ready for the editor. */
  adapt(page: Document): void
  /** The harmless part of a markup, as the editor holds it. */
  read(markup: string, quill: Quill): Delta
  write(content: HTMLElement): string
}

interface RichTextSettings {
  markup: string
  texts: EditorTexts
  /** The id of the element that names the field. */
  labelledBy?: string
  format?: TextFormat
  onChange(markup: string): void
  /** A pasted text came without its pictures. */
  onPicturesLost?(): void
  /** Does work that the text is not whole without. */
  during?(work: () => Promise<void>): Promise<unknown>
}

/** Tab leads on to the next field. Who writes indents lists and code with it. */
function tabKeys(isWriting: () => boolean): Record<string, unknown> {
  const names = ['indent', 'outdent', 'indent code-block', 'outdent code-block']
  const indents = names.flatMap((name) => {
    const binding = Keyboard.DEFAULTS.bindings[name]
    if (typeof binding !== 'object' || !('handler' in binding)) return []
    const { handler } = binding
    const indent: typeof handler = function (...given) {
      return isWriting() ? handler?.apply(this, given) : true
    }
    return [[name, { ...binding, handler: indent }]]
  })
  return { ...Object.fromEntries(indents), tab: null, 'remove tab': null }
}

function nameTools(toolbar: Element | null, texts: EditorTexts): void {
  for (const tool of toolbar?.querySelectorAll('button, .ql-picker-label') ?? []) {
    const owner = tool.closest('.ql-picker') ?? tool
    const value = tool instanceof HTMLButtonElement ? tool.value : ''
    const text = [...owner.classList]
      .map((name) => name.replace('ql-', ''))
      .map((kind) => texts[kind + value] ?? texts[kind])
      .find(Boolean)
    if (!text) continue
    tool.setAttribute('aria-label', text)
    tool.setAttribute('title', text)
  }
}

/** Writes a format's own words into the lists of the toolbar. */
function nameChoices(toolbar: Element | null, choices: TextFormat['choices']): void {
  for (const [kind, texts] of Object.entries(choices)) {
    for (const choice of toolbar?.querySelectorAll(`.ql-${kind} :is(.ql-picker-label, .ql-picker-item)`) ??
      [])
      choice.setAttribute('data-label', texts[choice.getAttribute('data-value') ?? ''] ?? '')
  }
}
