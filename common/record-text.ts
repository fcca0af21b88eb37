import JSON5 from 'json5'

const unsafeKeys = ['__proto__', 'constructor', 'prototype']
/** Any but the plainest escapes may spell such a key. */
const mayHoldUnsafeKey = /__proto__|constructor|prototype|\\[^"\\/bfnrt]/

/**
 * Reads a record that arrives as text: strict JSON first, since designs are large, then the looser record
 * notation. The text is data and is never run. A value that is no text is returned as it is.
 */
export function parseRecord<T = unknown>(value: unknown): T {
  if (typeof value !== 'string') return value as T
  return withoutUnsafeKeys(parseText(value), value) as T
}

/** The same for a text that has to be JSON. */
export function parseStrictRecord(text: string): unknown {
  return withoutUnsafeKeys(JSON.parse(text), text)
}

/** The record in a text that may be anything, such as the error page of a server in between: nothing where it is none. */
export function recordIn<T = unknown>(text: string): T | undefined {
  try {
    return parseRecord<T>(text)
  } catch {
    return undefined
  }
}

function withoutUnsafeKeys(parsed: unknown, text: string): unknown {
  if (mayHoldUnsafeKey.test(text)) dropUnsafeKeys(parsed)
  return parsed
}

function parseText(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return JSON5.parse(text)
  }
}

function dropUnsafeKeys(value: unknown): void {
  if (typeof value !== 'object' || value === null) return
  for (const key of unsafeKeys) {
    if (Object.hasOwn(value, key)) delete (value as Record<string, unknown>)[key]
  }
  for (const child of Object.values(value)) dropUnsafeKeys(child)
}
