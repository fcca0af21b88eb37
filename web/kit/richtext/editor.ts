// The editor of formatted texts. Large: take it with `import()` only.
import ResizeModule from '@botom/quill-resize-module'
import Quill, { type QuillOptions } from 'quill'
import 'quill/dist/quill.snow.css'
import './editor.css'
import { contentMarkup } from '../markup'

Quill.register('modules/resize', ResizeModule)

/** What the editor's own parts say, by the class of a button or the key of a text on pictures. */
export type EditorTexts = Readonly<Record<string, string>>

export interface RichTextEditor {
  /** Replaces the text without telling of it. */
  show(markup: string): void
  /** Writes at the end, as the user would. */
  append(text: string): void
  focus(): void
  close(): void
}

export function createRichTextEditor(
  area: HTMLElement,
  options: QuillOptions,
  { markup, texts, labelledBy, onChange }: RichTextSettings,
): RichTextEditor {
  const { resize, ...modules } = options.modules ?? {}
  const settings = typeof resize === 'object' ? resize : {}
  const quill = new Quill(area, {
    ...options,
    modules: { ...modules, resize: { ...settings, locale: texts } },
  })
  const { root } = quill
  root.setAttribute('role', 'textbox')
  root.setAttribute('aria-multiline', 'true')
  if (labelledBy) root.setAttribute('aria-labelledby', labelledBy)
  nameTools(area.previousElementSibling, texts)

  const show = (html: string) =>
    quill.setContents(quill.clipboard.convert({ html: contentMarkup(html) }), 'silent')
  show(markup)
  quill.history.clear()
  quill.on('text-change', () => onChange(quill.editor.isBlank() ? '' : root.innerHTML))

  return {
    show,
    append: (text) => void quill.insertText(Math.max(quill.getLength() - 1, 0), text, 'user'),
    focus: () => quill.focus(),
    close() {
      const module = quill.getModule('resize') as { destroy?(): void } | undefined
      module?.destroy?.()
    },
  }
}

interface RichTextSettings {
  markup: string
  texts: EditorTexts
  /** The id of the element that names the field. */
  labelledBy?: string
  onChange(markup: string): void
}

function nameTools(toolbar: Element | null, texts: EditorTexts): void {
  for (const tool of toolbar?.querySelectorAll('button, .ql-picker-label') ?? []) {
    const owner = tool.closest('.ql-picker') ?? tool
    const kind = [...owner.classList].map((name) => name.replace('ql-', '')).find((name) => name in texts)
    const value = tool instanceof HTMLButtonElement ? tool.value : ''
    const text = texts[`${kind ?? ''}${value}`] ?? texts[kind ?? '']
    if (!text) continue
    tool.setAttribute('aria-label', text)
    tool.setAttribute('title', text)
  }
}
