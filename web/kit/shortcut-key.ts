/** What a shortcut names a key by. With Caps Lock, with Alt on some keyboards and in other scripts its letter stays the same. */
export function shortcutKey({ key, code = '' }: Pick<KeyboardEvent, 'key' | 'code'>): string {
  if (/^[a-z\d]$/i.test(key)) return key.toLowerCase()
  return /^(?:Key|Digit)(\w)$/.exec(code)?.[1]?.toLowerCase() ?? key
}
