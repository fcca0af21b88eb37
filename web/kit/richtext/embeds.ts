import Quill, { Delta, Parchment, Range } from 'quill'
import { placeTools } from './picture-tools'

type Embed = Parchment.EmbedBlot

/**
 * A click selects a picture, or a table that is kept as it was written, as text is selected: all keys do with it what
 * they do with text. The frame that resizes a picture stays as long as the picture is selected and in sight.
 */
export function selectEmbeds(quill: Quill): { close(): void } {
  const { root, container } = quill
  let selected: Embed | undefined

  const frame = () => container.querySelector<HTMLElement>('#editor-resizer')
  const isInFrame = (place: EventTarget | null) => Boolean(frame()?.contains(place as Node))
  const isAround = ({ index, length }: Range, embed: Embed) => length === 1 && index === quill.getIndex(embed)

  function letGo(): void {
    selected = undefined
    // The frame's module closes it at a press elsewhere, and offers no other way.
    if (frame()) root.dispatchEvent(new PointerEvent('pointerdown'))
  }
  function select(embed: Embed): void {
    selected = embed
    // What happens to it is undone by itself, without what was typed just before.
    quill.history.cutoff()
    // The editor's own method would scroll to the end of a large picture.
    quill.selection.setRange(new Range(quill.getIndex(embed), 1), 'user')
  }
  function follow(): void {
    const shown = frame()
    if (shown && selected && !placeTools(shown, selected.domNode as Element, root)) letGo()
  }
  /** The module lays its frame over the picture again whenever the text scrolls. */
  const moveFrame = () => void (frame() && root.dispatchEvent(new Event('scroll')))

  // The module has listened before, so that its frame is there.
  root.addEventListener('click', ({ target }) => {
    const embed = Quill.find(target as Node, true)
    if (!(embed instanceof Parchment.EmbedBlot) || !embed.length()) return
    const isPicture = embed.domNode === target
    if (!isPicture) letGo()
    // Who has marked some text of a table wants to copy it.
    if (isPicture || getSelection()?.isCollapsed !== false) select(embed)
  })
  // Hears also of silent changes.
  quill.on('editor-change', (...[kind, range]) => {
    if (!selected) return
    if (!root.contains(selected.domNode)) letGo()
    else if (kind === 'text-change') moveFrame()
    // Without a range, somebody uses the frame.
    else if (range && !isAround(range, selected)) letGo()
  })
  root.addEventListener('scroll', follow)
  // Pictures above it may come late.
  root.addEventListener('load', moveFrame, true)
  const sizes = new ResizeObserver(moveFrame)
  sizes.observe(root)

  container.addEventListener('click', ({ target, detail }) => {
    // The keyboard goes on from the button.
    if (selected && detail && target instanceof HTMLButtonElement && isInFrame(target)) select(selected)
    follow()
  })
  const onKey = (event: KeyboardEvent) => {
    const { key, target } = event
    if (!selected || target instanceof HTMLInputElement) return
    const index = quill.getIndex(selected)
    if (key === 'Escape') {
      event.preventDefault()
      event.stopPropagation()
      quill.setSelection(index + 1, 'silent')
    } else if (isInFrame(target)) {
      if (key !== 'Delete' && key !== 'Backspace') return
      event.preventDefault()
      select(selected)
      root.dispatchEvent(new KeyboardEvent('keydown', event))
    } else if (selected.statics.scope === Parchment.Scope.BLOCK_BLOT && isWritten(event)) {
      // A line of its own for what is written in place of a table.
      quill.updateContents(new Delta().retain(index).delete(1).insert('\n'), 'user')
      quill.setSelection(index, 'silent')
    }
  }
  container.addEventListener('keydown', onKey, true)
  container.addEventListener('keydown', (event) => {
    const { key, target } = event
    if (!isInFrame(target)) return
    // It has closed the panel for the picture's texts, and is not meant for the dialog around the editor.
    if (key === 'Escape') event.stopPropagation()
    // Resizing by keys gives the focus to the text.
    else if (!isInFrame(document.activeElement)) (target as HTMLElement).focus()
  })
  return { close: () => sizes.disconnect() }
}

/** Quill would join the line with the table below it, and fail. */
export const deleteTableBelow = {
  key: 'Delete',
  collapsed: true,
  empty: false,
  suffix: /^$/,
  handler(this: { quill: Quill }, { index }: Range): boolean {
    const [below] = this.quill.getLine(index + 1)
    if (!(below instanceof Parchment.EmbedBlot)) return true
    this.quill.deleteText(index + 1, 1, 'user')
    return false
  },
}

/** Whether a key writes, also by an input method. */
function isWritten({ key, ctrlKey, metaKey }: KeyboardEvent): boolean {
  return key === 'Process' || (key.length === 1 && !ctrlKey && !metaKey)
}
