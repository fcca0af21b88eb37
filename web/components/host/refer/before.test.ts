/*
 * Checks how a script's answer becomes filter, parameters and refusal, and when a condition counts
 * as changed.
 */
import { expect, test } from 'vitest'
import { conditionChanged, referCondition } from './before'

test.each([
  [undefined, { filter: '', para: {}, refused: false }],
  ["m.a='1'", { filter: "m.a='1'", para: {}, refused: false }],
  [{ para: { a: 1 } }, { filter: '', para: { a: 1 }, refused: false }],
  [false, { filter: 'false', para: {}, refused: true }],
  [{ filter: false }, { filter: 'false', para: {}, refused: true }],
])('the answer %j before a reference', (answer, expected) => {
  expect(referCondition(answer)).toEqual(expected)
})

test('a reference form is rebuilt when condition or parameters differ from the last time', () => {
  // Each call overwrites what is kept here, so the order of the expectations matters.
  const cache = {}
  const changed = (filter: string, para: object) =>
    conditionChanged(cache, 'type_header', 'type_header1', referCondition({ filter, para }))
  expect(changed('a', { x: 1 })).toBe(true)
  // Trimming and comparison as strings make ' a' and '1' equal the kept 'a' and 1.
  expect(changed(' a', { x: '1' })).toBe(false)
  expect(changed('b', { x: 1 })).toBe(true)
  expect(changed('b', { x: 1, y: 2 })).toBe(true)
  // The dropped y counts too: 2 against undefined.
  expect(changed('b', { x: 1 })).toBe(true)
})
