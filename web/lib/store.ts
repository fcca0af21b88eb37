/**
 * The key-value store that all pages of the client share in one browser. Values are texts, records are kept as
 * JSON text, and an empty text means "not set".
 */
export const store = {
  get(key: string): string {
    return localStorage.getItem(key) ?? ''
  },
  set(key: string, value: unknown): void {
    localStorage.setItem(key, storedText(value))
  },
}

function storedText(value: unknown): string {
  if (value === null || value === undefined) return ''
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}
