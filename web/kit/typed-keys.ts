/** Keys that follow each other within this time, in milliseconds, belong to one word or number. */
const longestGap = 500

export const isSameWord = ({ timeStamp }: Event, before: number): boolean => timeStamp - before < longestGap

/** Whether a key writes, or leads on to the next field. */
export const isTypedKey = (event: Event): boolean =>
  event instanceof KeyboardEvent &&
  !event.ctrlKey &&
  !event.metaKey &&
  (event.key.length === 1 || /^(Tab|Enter|Backspace|Delete|Process)$/.test(event.key))

/** Where a word is being composed: its user may look at what is offered for it as long as they like. */
let composedIn: EventTarget | null = null

export function followWords(): void {
  addEventListener('compositionstart', ({ target }) => (composedIn = target), true)
  addEventListener('compositionend', () => (composedIn = null), true)
}

/** Runs `act` after a time, but in the middle of no word. Gives what calls it off. */
export function betweenWords(act: () => void, patience: number): () => void {
  let typedAt = -Infinity
  const note = (event: Event) => void (isTypedKey(event) && (typedAt = event.timeStamp))
  const end = () => {
    clearTimeout(timer)
    removeEventListener('keydown', note, true)
  }
  const tryToAct = () => {
    const isAmidWord = composedIn !== null && composedIn === document.activeElement
    const rest = isAmidWord ? longestGap : typedAt + longestGap - performance.now()
    if (rest > 0) return void (timer = setTimeout(tryToAct, rest))
    end()
    act()
  }
  let timer = setTimeout(tryToAct, patience)
  addEventListener('keydown', note, true)
  return end
}
