/** What a shortcut names a key by. With Caps Lock, with Alt on some keyboards and in other scripts its letter stays the same. */
export function shortcutKey({ key, code = '' }: Pick<KeyboardEvent, 'key' | 'code'>): string {
  if (/^[a-z\d]$/i.test(key)) return key.toLowerCase()
  return /^(?:Key|Digit)(\w)$/.exec(code)?.[1]?.toLowerCase() ?? key
}

/** The same for a key that is pressed with Alt while somebody types: a sign that Alt has written, as on a Mac, is meant. */
export function shortcutKeyInText(event: Pick<KeyboardEvent, 'key' | 'code'>): string {
  const isOfOtherScript = /^(?!\p{Script=Latin})\p{L}$/u.test(event.key)
  return isOfOtherScript ? shortcutKey(event) : event.key.toLowerCase()
}
