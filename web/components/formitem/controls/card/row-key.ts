import { toRaw } from 'vue'
import type { Row } from '@/components/host'

const keys = new WeakMap<Row, number>()
let last = 0

/** Tells the cards of rows apart, which need no key field. */
export function rowKey(shown: Row): number {
  const row = toRaw(shown)
  const key = keys.get(row) ?? ++last
  keys.set(row, key)
  return key
}
