const keys = /^(Escape|Enter|NumpadEnter|Tab|Arrow\w+)$/

/**
 * Whether a key chooses or ends a word amid its letters: it belongs to the input method alone. Safari tells of it when the
 * word is done, and only its old number says so.
 */
export const isWordKey = (event: { code: string; isComposing: boolean; keyCode: number }) =>
  (event.isComposing || event.keyCode === 229) && keys.test(event.code)
