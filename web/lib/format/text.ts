/** A text without the white space around it; "" for an absent value; anything else unchanged. */
export function getStr(value: unknown): unknown {
  return typeof value === 'string' ? value.trim() : (value ?? '')
}

/** A value as it is shown; "" for an absent one. */
export function textOf(value: unknown): string {
  return String(value ?? '')
}

export function isnull<T, D>(value: T, fallback: D): NonNullable<T> | D {
  return value === '' ? fallback : isnull1(value, fallback)
}

/** Like `isnull`, but the empty text stays. */
export function isnull1<T, D>(value: T, fallback: D): NonNullable<T> | D {
  return value ?? fallback
}

/** Replaces every match; the pattern is the source of a regular expression. */
export function replaceAll(text?: unknown, pattern?: string, replacement?: unknown): string {
  if ([text, pattern, replacement].some((part) => part === undefined || part === null)) return ''
  return String(text).replace(new RegExp(pattern ?? '', 'g'), String(replacement))
}

/** Puts the value in place of every "{value}". */
export function stringFormat(template: string, value: unknown): string {
  return template.replace(/\{value\}/gi, () => String(value ?? ''))
}

export function urlEncode(value: string | number | boolean): string {
  return encodeURIComponent(value)
}

/** A deep copy of what JSON can carry. */
export function copyObject<T>(value: T): T {
  return value === undefined ? value : (JSON.parse(JSON.stringify(value)) as T)
}

/** A text of single-byte characters as bytes. */
export function s2ab(binary: string): ArrayBuffer {
  return Uint8Array.from(binary, (character) => character.charCodeAt(0)).buffer
}

declare global {
  interface String {
    /** Whether the text begins with a match of the pattern. */
    startWith(pattern: string): boolean
    endWith(suffix: string): boolean
    /** The text without `count` characters from `start` on. */
    remove(start: number, count: number): string
  }
}

/** Gives every text of the page the operations that scripts call on texts. */
export function installTextOperations(): void {
  const operations: Pick<string, 'startWith' | 'endWith' | 'remove'> = {
    startWith(this: string, pattern) {
      return new RegExp('^' + pattern).test(this)
    },
    endWith(this: string, suffix) {
      return this.endsWith(suffix)
    },
    remove(this: string, start, count) {
      return this.slice(0, start) + this.slice(start + count)
    },
  }
  for (const [name, value] of Object.entries(operations)) {
    Object.defineProperty(String.prototype, name, { value, writable: true, configurable: true })
  }
}
