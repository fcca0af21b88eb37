/*
 * Checks rounding, amounts, capital numerals and sums, often with values that binary fractions
 * can't hold exactly. The first test replaces `toFixed` on the shared prototype, and the
 * replacement stays until `afterAll`.
 */
import { afterAll, expect, test } from 'vitest'
import { doSum, formatMoney, formatNumber, installNumberRule, upDigit } from './numbers'

/**
 * Has to be read before `installNumberRule` runs, or the replacement itself would be put back.
 */
const standard = Number.prototype.toFixed
afterAll(() => void (Number.prototype.toFixed = standard))

test('the rule stands in place of the standard conversion', () => {
  installNumberRule()
  expect((1.005).toFixed(2)).toBe('1.01')
  expect(() => (1).toFixed(21)).toThrow(new RangeError('toFixed() digits argument must be between 0 and 20'))
})

test('numbers are rounded, and other values give nothing', () => {
  expect([2.005, '2.50', 'abc', null].map((value) => formatNumber(value, 2))).toEqual([
    2.01,
    2.5,
    undefined,
    undefined,
  ])
})

// Halves go towards the larger number: 1234.5 becomes 1,235, but -1234.5 becomes -1,234.
test.each([
  [[1234567.891, 2], '1,234,567.89'],
  [[1234.5], '1,235'],
  [[1234.5, 2, true], '1,234.50'],
  [[0.1, 2, true], '0.10'],
  [[-1234567], '-1,234,567'],
  [[-1234.5], '-1,234'],
  [[1234.5678, 4], '1,234.5678'],
  [[undefined], undefined],
  [['abc'], ''],
  [[''], '0'],
  [[0.7 * 1.15, 2], '0.81'],
] as [Parameters<typeof formatMoney>, string | undefined][])('the amount %j is %s', (amount, text) => {
  expect(formatMoney(...amount)).toBe(text)
})

// Digits beyond the second are cut, so 1.999 counts as 1.99, yet 4.35 * 100, stored just below
// 435, counts as 435. In 100000001 the empty group and the zeros after it shrink to one 零.
test.each([
  [0, '零元整'],
  [0.5, '伍角'],
  [0.07, '柒分'],
  [1.5, '壹元伍角'],
  [1.999, '壹元玖角玖分'],
  [4.35 * 100, '肆佰叁拾伍元整'],
  [20.1, '贰拾元壹角'],
  [100.05, '壹佰元伍分'],
  [1001, '壹仟零壹元整'],
  [10000, '壹万元整'],
  [10005, '壹万零伍元整'],
  [60000.5, '陆万元伍角'],
  [101010.1, '壹拾万壹仟零壹拾元壹角'],
  [100000000, '壹亿元整'],
  [100000001, '壹亿零壹元整'],
  [123456789.12, '壹亿贰仟叁佰肆拾伍万陆仟柒佰捌拾玖元壹角贰分'],
  [-35.6, '欠叁拾伍元陆角'],
  [-0.5, '欠伍角'],
  [1e12, '1000000000000'],
])('%s in capital numerals is %s', (amount, text) => {
  expect(upDigit(amount)).toBe(text)
})

/** Added one after another they are off by cents. */
const manyAmounts = Array<number>(5000).fill(10_000_000_000.37)

test('sums skip what is empty or no number', () => {
  expect(doSum([1, '2.5', '', null, 'abc'])).toBe(3.5)
  expect(doSum([{ money: 1 }, {}, null, { money: '2' }], 'money')).toBe(3)
  expect(doSum([])).toBe(0)
  expect(doSum(manyAmounts)).toBe(50_000_000_001_850)
})
