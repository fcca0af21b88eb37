import Quill, { Parchment, Range } from 'quill'
import type { Context } from 'quill/modules/keyboard'
import { pictureFrame } from './picture-frame'

type Embed = Parchment.EmbedBlot

/**
 * A press selects a picture, or a table that is kept as it was written, as text is selected: all keys do with it what
 * they do with text. Whether one is selected, only the editor's own range says; the frame around a picture follows it.
 */
export function selectEmbeds(quill: Quill): { close(): void } {
  const { root, container, selection } = quill
  const frame = pictureFrame(root)
  let selected: Embed | undefined

  function embedInRange(): Embed | undefined {
    const { index, length } = selection.savedRange
    if (length !== 1 || !quill.hasFocus()) return undefined
    return quill.scroll.descendants(Parchment.EmbedBlot, index, 1).find((embed) => embed.length())
  }
  function follow(): void {
    // The editor takes up the new range when the mouse is released.
    if (selection.mouseDown) return
    const { index, length } = selection.savedRange
    // No letter can be written on a table: the caret passes it.
    if (!length && quill.hasFocus() && quill.getLine(index)[0] instanceof Parchment.EmbedBlot)
      return quill.setSelection(index + 1, 'silent')
    const isFrameUsed = frame.holds(document.activeElement) && root.contains(selected?.domNode ?? null)
    const current = isFrameUsed ? selected : embedInRange()
    // What happens to it is undone by itself, without what was typed just before.
    if (current && current !== selected) quill.history.cutoff()
    selected = current
    frame.show(current?.domNode instanceof HTMLImageElement ? current.domNode : undefined)
  }
  /** The frame's module lays it over the picture again whenever the text scrolls. */
  const moveFrame = () => void root.dispatchEvent(new Event('scroll'))
  const focusText = () => quill.focus({ preventScroll: true })

  root.addEventListener('mousedown', (event) => {
    const embed = embedAt(event.target)
    if (!embed) return
    // The browser would drag it, or put the caret into the table.
    event.preventDefault()
    // The editor's own method would scroll to the end of a large picture.
    selection.setRange(new Range(quill.getIndex(embed), 1), 'user')
  })
  // Links in a table would open.
  root.addEventListener('click', (event) => {
    if (embedAt(event.target)) event.preventDefault()
  })
  // Hears also of silent changes.
  quill.on('editor-change', (kind: string) => (kind === 'text-change' ? moveFrame() : follow()))
  root.addEventListener('scroll', follow)
  // Pictures above it may come late.
  root.addEventListener('load', moveFrame, true)
  const sizes = new ResizeObserver(moveFrame)
  sizes.observe(root)
  container.addEventListener('focusin', follow)
  container.addEventListener('focusout', ({ relatedTarget }) => {
    if (!container.contains(relatedTarget as Node | null)) follow()
  })
  // The frame's module closes it at any press elsewhere, also on the toolbar.
  document.addEventListener('mouseup', follow)

  container.addEventListener('mousedown', (event) => {
    if (!frame.holds(event.target) || event.target instanceof HTMLInputElement) return
    event.preventDefault()
    focusText()
  })
  // The width in percent comes before the frame's module reads it.
  const limitWidth = ({ target }: Event) => {
    if (target instanceof HTMLInputElement && target.dataset.type === 'width' && Number(target.value) > 100)
      target.value = '100'
  }
  container.addEventListener('change', limitWidth, true)
  // The panel for the picture's texts takes the keyboard, and gives it back.
  container.addEventListener('click', ({ target }) => {
    if (!(target instanceof HTMLButtonElement) || !frame.holds(target)) return
    if (target.ariaExpanded === 'true') frame.focusPanel()
    else if (target.closest('[hidden]')) focusText()
  })
  const onKey = (event: KeyboardEvent) => {
    const { key, target } = event
    if (!selected) return
    const index = quill.getIndex(selected)
    const isInFrame = frame.holds(target)
    if (key === 'Escape') {
      event.preventDefault()
      // It isn't meant for the dialog around the editor.
      event.stopPropagation()
      if (isInFrame) {
        frame.closePanel()
        focusText()
      } else quill.setSelection(index + 1, 'silent')
    } else if (isInFrame) {
      if (key === 'Enter' && frame.savePanel(target)) event.preventDefault()
      if (target instanceof HTMLInputElement || (key !== 'Delete' && key !== 'Backspace')) return
      event.preventDefault()
      focusText()
      quill.deleteText(index, 1, 'user')
    } else if (isWritten(event)) passTable()
  }
  /** A table may be the whole mail that somebody forwards: what is written doesn't replace it, and joins no other text. */
  function passTable(): void {
    if (!isTable(selected)) return
    const below = quill.getIndex(selected) + 1
    if (quill.getLine(below)[0]?.length() !== 1) quill.insertText(below, '\n', 'user')
    quill.setSelection(below, 'silent')
  }
  container.addEventListener('keydown', onKey, true)
  // Keyboards of phones and for Chinese name no keys.
  for (const writing of ['compositionstart', 'paste']) root.addEventListener(writing, passTable, true)
  const writeBelow = (event: InputEvent) => {
    if (event.inputType !== 'insertText' || !isTable(selected)) return
    event.preventDefault()
    passTable()
    quill.insertText(quill.getSelection()?.index ?? 0, event.data ?? '', 'user')
  }
  container.addEventListener('beforeinput', writeBelow, true)
  container.addEventListener('keydown', ({ target }) => {
    // Resizing by keys gives the focus to the text.
    if (selected && frame.holds(target) && !frame.holds(document.activeElement))
      (target as HTMLElement).focus()
  })
  return {
    close() {
      sizes.disconnect()
      document.removeEventListener('mouseup', follow)
    },
  }
}

const isTable = (embed: Embed | undefined): embed is Embed =>
  embed?.statics.scope === Parchment.Scope.BLOCK_BLOT

function embedAt(place: EventTarget | null): Embed | undefined {
  const blot = Quill.find(place as Node, true)
  return blot instanceof Parchment.EmbedBlot && blot.length() ? blot : undefined
}

/** From a selected table the browser would go on to select the whole page. */
export const selectAll = {
  key: 'a',
  shortKey: true,
  handler(this: { quill: Quill }): void {
    this.quill.selection.setRange(new Range(0, this.quill.getLength()), 'user')
  },
}

/** Beside a table, the first press selects it. Quill would delete it unseen, or fail. */
const tableKey = (key: 'Delete' | 'Backspace') => ({
  key,
  collapsed: true,
  ...(key === 'Delete' ? { suffix: /^$/ } : { offset: 0 }),
  handler(this: { quill: Quill }, { index }: Range, { line, empty }: Context): boolean {
    const [next, last] = key === 'Delete' ? [line.next, line.prev] : [line.prev, line.next]
    if (!(next instanceof Parchment.EmbedBlot)) return true
    // An empty line goes first, unless it must stay beside the table.
    if (empty && last && !(last instanceof Parchment.EmbedBlot)) return true
    this.quill.selection.setRange(new Range(key === 'Delete' ? index + 1 : index - 1, 1), 'user')
    return false
  },
})

export const tableKeys = { deleteToTable: tableKey('Delete'), eraseToTable: tableKey('Backspace') }

const isWritten = ({ key, ctrlKey, metaKey }: KeyboardEvent) =>
  key === 'Enter' || (key.length === 1 && !ctrlKey && !metaKey)
