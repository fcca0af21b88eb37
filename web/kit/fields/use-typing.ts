import { nextTick, onBeforeUnmount, onBeforeUpdate, onUpdated, shallowRef } from 'vue'
import { isInterrupted } from './drop'
import { isTypedAnew, isUntouched, settle } from './hands'

type Box = HTMLInputElement | HTMLTextAreaElement

/**
 * What is being typed into a box. It counts until the box is left, however that happens: by mouse or key, for a save, or
 * because the box itself goes. From then on the box shows the record again.
 */
export interface Typing {
  /** What the box shows. A template calls it itself, so that each change behind it draws the box anew. */
  shown(): string
  /** What was typed; nothing before the first key. */
  typed(): string | undefined
  /** Ends it, and gives what was typed if that is another text than before. */
  end(): string | undefined
  /** Ends it, and the record takes over what was typed. False when that is no other text than before. */
  finish(): boolean
  /** For the element that is typed into. */
  listeners: Record<
    'focus' | 'input' | 'compositionend' | 'change' | 'blur' | 'keydown',
    (event: Event) => void
  >
}

export interface TypingOptions {
  /** The record's value as the box writes it. */
  text(): string
  /** For a record that follows every key. What scripts make of a text at once, such as capitals, counts as typed. */
  write?(typed: string): void
  take(typed: string, before: string): void
  /** For an owner that follows the keys by itself: gives it back what stood there. */
  restore?(before: string): void
  /** What stood there was typed once more: no answer that comes late may change it. */
  confirm?(): void
}

interface Entry {
  before: string
  typed: string
  /** What is still being composed the record can't have, whatever stood there before: the box alone knows it. */
  isInRecord: boolean
  /** Nothing that was taken back. */
  isWritten: boolean
}

export function useTyping({ text, write, take, restore, confirm }: TypingOptions): Typing {
  const entry = shallowRef<Entry>()
  let box: Box | undefined
  /** How the box was when the word began that is being composed in it. */
  let composedIn: { text: string; entry: Entry | undefined } | undefined

  function shown(): string {
    const now = entry.value
    return !now || now.isInRecord ? text() : now.typed
  }

  function note(typed: string, isWhole = true, isWritten = true): Entry {
    const { before = text() } = entry.value ?? {}
    const isInRecord = isWhole && (Boolean(write) || typed === before)
    return (entry.value = { before, typed, isInRecord, isWritten })
  }

  function enter({ target }: Event): void {
    box = target as Box
    // Another one may have taken its place amid a word.
    composedIn = undefined
  }

  function onInput(event: Event): void {
    box = event.target as Box
    const { type, isComposing, data, inputType = '' } = event as InputEvent
    if (isComposing) composedIn ??= { text: shown(), entry: entry.value }
    if (type === 'compositionend') {
      const begun = composedIn
      composedIn = undefined
      const isGivenUp = !data && box.value === begun?.text
      // The record has never had that word, and may have got something new meanwhile.
      if (write && isGivenUp) return void (entry.value = begun?.entry)
    }
    // While a Chinese word is being composed, its letters are no text yet.
    const written = note(box.value, !composedIn, Boolean(data) && !inputType.startsWith('history'))
    if (!write || composedIn) return
    write(box.value)
    // What the record gets from here on is not what the user types.
    void nextTick(() => Object.assign(written, { typed: text(), isInRecord: text() === written.before }))
  }

  function end(): string | undefined {
    const { before, typed } = entry.value ?? {}
    if (entry.value) settle(box)
    entry.value = undefined
    return typed === before ? undefined : typed
  }

  function finish(): boolean {
    const { before = '', isWritten } = entry.value ?? {}
    const typed = end()
    if (typed !== undefined) take(typed, before)
    else if (isWritten) confirm?.()
    return typed !== undefined
  }

  /** Who comes back types on. */
  const leave = (event: Event) => void (isInterrupted(event) || finish())

  /**
   * Enter ends it, also where browsers have told of the change when the box was interrupted. Escape takes back what is typed
   * anew, and nothing that the record has got meanwhile. Texts stay.
   */
  function pressKey(event: Event): void {
    if ((event as KeyboardEvent).key === 'Enter' && box instanceof HTMLInputElement) finish()
    const { before = '', typed } = entry.value ?? {}
    if ((event as KeyboardEvent).key !== 'Escape' || !isTypedAnew(box) || end() === undefined) return
    event.preventDefault()
    event.stopPropagation()
    if (restore) restore(before)
    else if (text() === typed) write?.(before)
  }

  onBeforeUnmount(finish)
  keepCursor(() => box)
  return {
    shown,
    typed: () => entry.value?.typed,
    end,
    finish,
    listeners: {
      focus: enter,
      input: onInput,
      compositionend: onInput,
      change: leave,
      blur: leave,
      keydown: pressKey,
    },
  }
}

/**
 * The browser puts the cursor behind a text that a script has changed. It belongs before the letters that follow it, and
 * what was marked as a whole stays marked: the key Tab has led there to type something else.
 */
function keepCursor(entered: () => Box | undefined): void {
  let before = { text: '', behind: 0, isMarked: false }
  onBeforeUpdate(() => {
    const { value = '', selectionStart, selectionEnd } = entered() ?? {}
    const behind = value.length - (selectionEnd ?? value.length)
    before = { text: value, behind, isMarked: !selectionStart && !behind }
  })
  onUpdated(() => {
    const box = entered()
    if (!box || box !== document.activeElement || box.value === before.text) return
    if (isUntouched(box)) return box.select()
    // Only boxes for texts know their cursor.
    if (typeof box.selectionEnd !== 'number') return
    const place = Math.max(0, box.value.length - before.behind)
    box.setSelectionRange(before.isMarked ? 0 : place, place)
  })
}
