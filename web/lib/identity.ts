import { toRaw } from 'vue'

const numbers = new WeakMap<object, number>()
let last = 0

/** The same number for a record wherever it is moved and whatever becomes of its keys: what is drawn for it moves along. */
export function identityOf(record: object): number {
  const raw = toRaw(record)
  const number = numbers.get(raw) ?? ++last
  numbers.set(raw, number)
  return number
}
