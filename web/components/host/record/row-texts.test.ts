/*
 * Turns a row's texts into records and back, with one record edited and another replaced in
 * between.
 */
import { expect, test } from 'vitest'
import { reactive } from 'vue'
import { readRowTexts, storedRow } from './row-texts'

test('texts that hold records are read once and kept as they were, unless they changed', () => {
  const texts = { a: "{ x: 1, y: 'b' }", b: '[{"x":1}]', c: '备注: {未完', d: 'a:b', e: '{"x":1}' }
  const row = reactive<Record<string, unknown>>({ ...texts })
  readRowTexts(row)
  expect(row).toEqual({ ...texts, a: { x: 1, y: 'b' }, b: [{ x: 1 }], e: { x: 1 } })
  Object.assign(row.e as object, { x: 2 })
  row.b = '{"typed":1}'
  // The row's texts are noted already, so this reads nothing and `b` stays a text.
  readRowTexts(row)
  expect(storedRow(row)).toEqual({ ...texts, b: '{"typed":1}', e: '{"x":2}' })
})
