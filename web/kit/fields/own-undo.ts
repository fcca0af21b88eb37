/**
 * The browser's undo takes back what was typed last on the whole page, also where nobody is or looks. For `beforeinput`
 * on its way down.
 */
export function keepUndoInField(event: InputEvent): void {
  const isUndo = event.inputType.startsWith('history')
  if (!isUndo || event.target === document.activeElement) return
  event.preventDefault()
  // Formatted texts undo by themselves.
  event.stopPropagation()
}

type Box = HTMLInputElement | HTMLTextAreaElement

/** A word that is given up in a box gives back what was marked when it began. Browsers would only do so when asked. */
export function giveBackMarked(): void {
  let marked: { text: string; place: [number, number] } | undefined
  const follow = (
    type: 'compositionstart' | 'compositionupdate' | 'compositionend',
    listener: (event: CompositionEvent) => void,
  ) => addEventListener(type, listener, true)
  follow('compositionstart', ({ target }) => {
    const { value = '', selectionStart, selectionEnd } = target as Partial<Box>
    const place: [number, number] = [selectionStart ?? 0, selectionEnd ?? 0]
    const text = value.slice(...place)
    marked = text ? { text, place } : undefined
  })
  // Phones compose a word anew that is only corrected.
  follow('compositionupdate', ({ data }) => {
    if (data && marked?.text.startsWith(data)) marked = undefined
  })
  follow('compositionend', ({ data, target }) => {
    if (!marked || data) return
    document.execCommand('undo')
    ;(target as Box).setSelectionRange(...marked.place)
  })
}
