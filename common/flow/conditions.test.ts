/*
 * Checks that lines from a designer and the equivalent written text come to the same condition.
 * Rows built from a compact notation go through conditionOfRows, and the result must equal what
 * parseCondition makes of the text. The other tests cover values that look like syntax, brackets
 * that don't pair, and when a condition counts as set.
 */
import { expect, test } from 'vitest'
import { parseCondition } from '../condition/parse'
import { bracketsMatch, conditionOfRows, isConditionSet, type ConditionRow } from './conditions'

/** "and ( a =x )": connector, brackets, field, comparison with its value; a bare "=" has none. */
const rowsOf = (text: string): ConditionRow[] =>
  text.split(';').map((line) => {
    const [, and, left, field, value, right] = /^(and|or) (\(?)(\w*)=(\w*)(\)?)$/.exec(line.trim()) ?? []
    return { and, left, field, compare: "='*'", value, right }
  })

// A line without a field drops out with its bracket, so "(=1" opens nothing, while "(a=" still
// opens a group that the next lines fill.
test.each([
  ['and a=1; or b=2; and c=3', "a = '1' or b = '2' and c = '3'"],
  ['and a=1; and (b=2; or c=3)', "a = '1' and (b = '2' or c = '3')"],
  ['and (a=; or b=2; or c=3); and d=4', "(b = '2' or c = '3') and d = '4'"],
  ['and (a=; and b=); and d=4', "d = '4'"],
  ['and (=1; and b=2', "b = '2'"],
  ['and a=', ''],
])('the lines %j mean %j', (lines, text) => {
  expect(bracketsMatch(rowsOf(lines))).toBe(true)
  expect(conditionOfRows(rowsOf(lines))).toEqual(parseCondition(text))
})

test('values are data, whatever they hold', () => {
  const row = { field: 'a', compare: " like '*%' ", value: "x' or 1=1 $&" }
  expect(conditionOfRows([row])).toMatchObject({ comparison: 'like', value: "x' or 1=1 $&%" })
  expect(() => conditionOfRows([{ ...row, compare: "='*' or 1=1" }])).toThrow('无法识别')
  // The braces keep their underscore as a placeholder, but the typed "%" is escaped because the
  // value doesn't begin with one; the last "%" comes from the template.
  expect(conditionOfRows([{ ...row, value: '{a_b} 50%' }])).toMatchObject({ value: '{a_b} 50[%]%' })
  expect(conditionOfRows([{ ...row, value: '%a_b%' }])).toMatchObject({ value: '%a[_]b%%' })
})

test('brackets that close nothing are found', () => {
  // The second case has as many opening as closing brackets, but its depth falls to -1 at the
  // first line.
  for (const lines of ['and (a=1; and b=2', 'and a=1); and (b=2']) {
    expect(bracketsMatch(rowsOf(lines))).toBe(false)
    expect(() => conditionOfRows(rowsOf(lines))).toThrow('左右括号不匹配')
  }
})

test('a condition is set by its lines or by its text', () => {
  expect([isConditionSet([], ' '), isConditionSet(undefined, 'a = 1'), isConditionSet([{}], '')]).toEqual([
    false,
    true,
    true,
  ])
})
