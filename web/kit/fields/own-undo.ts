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
  let marked: { before: string; text: string; place: [number, number] } | undefined
  /** How many letters were composed: browsers undo them in one step or in several. */
  let steps = 0
  const begin = () => {
    marked = undefined
    steps = 0
  }
  addEventListener('compositionstart', begin, true)
  // After the box: some write their value otherwise as soon as somebody types.
  addEventListener('beforeinput', ({ data, target }) => {
    if (!steps++) {
      const { value = '', selectionStart, selectionEnd } = target as Partial<Box>
      const place: [number, number] = [selectionStart ?? 0, selectionEnd ?? 0]
      marked = { before: value, text: value.slice(...place), place }
    }
    // Phones compose a word anew that is only corrected.
    if (data && marked?.text.startsWith(data)) marked = undefined
  })
  const end = ({ data, target }: CompositionEvent) => {
    if (data || !marked?.text) return
    const box = target as Box
    while (steps-- > 0 && box.value !== marked.before) document.execCommand('undo')
    box.setSelectionRange(...marked.place)
  }
  addEventListener('compositionend', end, true)
}
