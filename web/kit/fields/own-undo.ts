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

/** A word that is given up gives back what was marked when it began. Browsers would only do so when asked. */
export function giveBackMarked(): void {
  let marked = ''
  const follow = (
    type: 'compositionstart' | 'compositionupdate' | 'compositionend',
    listener: (event: CompositionEvent) => void,
  ) => addEventListener(type, listener, true)
  follow('compositionstart', ({ target }) => (marked = markedIn(target)))
  // Phones compose a word anew that is only corrected.
  follow('compositionupdate', ({ data }) => (marked = data && marked.startsWith(data) ? '' : marked))
  follow('compositionend', ({ data }) => void (marked && !data && document.execCommand('undo')))
}

function markedIn(target: EventTarget | null): string {
  const isBox = target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement
  return isBox
    ? target.value.slice(target.selectionStart ?? 0, target.selectionEnd ?? 0)
    : String(getSelection())
}
