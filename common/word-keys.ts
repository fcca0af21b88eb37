const keys = /^(Escape|Enter|NumpadEnter|Tab|Arrow\w+)$/

interface Key {
  code: string
  isComposing: boolean
  keyCode: number
}

/** Whether an input method has a key. Only its old number says so before the word, and in Safari behind it. */
export const isComposed = ({ isComposing, keyCode }: Key) => isComposing || keyCode === 229

/** Whether a key chooses or ends a word amid its letters: it belongs to the input method alone. */
export const isWordKey = (event: Key) => isComposed(event) && keys.test(event.code)
