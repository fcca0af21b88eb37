/*
 * Holds `steady` to comparing by content: rows replaced by equal ones give back the same object,
 * while a push into a nested list gives a new one.
 */
import { expect, test } from 'vitest'
import { reactive } from 'vue'
import { steady } from './steady'

test('what is drawn stays the same object until its rows say something else', () => {
  const host = reactive({ rows: [{ id: 1, children: [{ id: 2 }] }] })
  const drawn = steady(() => host.rows.map((row) => ({ ...row })))
  const first = drawn.value
  host.rows = [{ id: 1, children: [{ id: 2 }] }]
  expect(drawn.value).toBe(first)
  host.rows[0]?.children.push({ id: 3 })
  expect(drawn.value).not.toBe(first)
  expect(drawn.value[0]?.children).toHaveLength(2)
})
