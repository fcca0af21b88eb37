import { toRaw } from 'vue'

const keys = new WeakMap<object, number>()
let last = 0

/** The same number for an entry wherever it is moved, so that its inputs move with it. */
export function entryKey(entry: object): number {
  const raw = toRaw(entry)
  const key = keys.get(raw) ?? ++last
  keys.set(raw, key)
  return key
}
