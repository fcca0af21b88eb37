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

/** A word that is being composed in place of something marked. */
interface Word {
  before: string
  /** Of what was marked. */
  place: [number, number]
  /** Changes so far: browsers undo them in one step or in several. */
  steps: number
}

/** A word that is given up in a box gives back what was marked when it began. Browsers would only do so when asked. */
export function giveBackMarked(): void {
  let word: Word | undefined
  const begin = ({ target }: CompositionEvent) => {
    const { selectionStart, selectionEnd } = target as Partial<Box>
    word = selectionStart === selectionEnd ? undefined : { before: '', place: [0, 0], steps: 0 }
  }
  const follow = ({ data, target }: InputEvent) => {
    if (!word) return
    if (word.steps++) return
    const { value, selectionStart, selectionEnd } = target as Box
    Object.assign(word, { before: value, place: [selectionStart ?? 0, selectionEnd ?? 0] })
    // Phones take up a whole word again of which only the end is corrected.
    const marked = value.slice(...word.place)
    if (data && marked.startsWith(data) && data.length >= marked.length - 1) word = undefined
  }
  const end = ({ data, target }: CompositionEvent) => {
    const given = data ? undefined : word
    word = undefined
    if (!given) return
    const box = target as Box
    while (given.steps-- > 0 && box.value !== given.before) document.execCommand('undo')
    box.setSelectionRange(...given.place)
  }
  addEventListener('compositionstart', begin, true)
  // After the box: some write their value otherwise as soon as somebody types.
  addEventListener('beforeinput', follow)
  addEventListener('compositionend', end, true)
}
