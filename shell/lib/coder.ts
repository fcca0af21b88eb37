const hasChinese = (value: unknown): value is string =>
  typeof value === 'string' && /[\u4e00-\u9fa5]/.test(value)

const mapValues = (record: object, change: (value: unknown) => unknown) =>
  Object.fromEntries(Object.entries(record).map(([key, value]) => [key, change(value)]))

function unescaped(value: unknown): unknown {
  try {
    return typeof value === 'string' ? decodeURIComponent(value) : value
  } catch {
    // A plain "%" was never an escape.
    return value
  }
}

/** Packs a record into Base64 text for an address. Scripts of pages use it too. */
export const coder = {
  encode(record: object): string {
    const escaped = mapValues(record, (value) => (hasChinese(value) ? encodeURIComponent(value) : value))
    const bytes = new TextEncoder().encode(JSON.stringify(escaped))
    // The server would read a "+" as a blank.
    return btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join('')).replaceAll('+', '%2B')
  },

  decode(text: unknown): unknown {
    if (typeof text !== 'string') return text
    const base64 = text.replace(/%2B/gi, '+').replace(/[^A-Za-z0-9+/=]/g, '')
    const bytes = Uint8Array.from(atob(base64), (character) => character.charCodeAt(0))
    return mapValues(JSON.parse(new TextDecoder().decode(bytes)) as object, unescaped)
  },
}
