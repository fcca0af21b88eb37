/*
 * Checks which units are found in titles and notes, and by what factor a column's numbers are
 * multiplied for its field.
 */
import { expect, test } from 'vitest'
import { countedFor, countedIn } from './counted-in'

test.each([
  ['单位：万元', '万元', 10_000],
  ['编制单位：恒昌贸易有限公司　2026年12月　单位: 人民币千元', '千元', 1000],
  ['2026 年预算表（百万元）', '百万元', 1_000_000],
  ['注：以上金额单位为万元', '万元', 10_000],
  ['期初余额(万) 借方', '万', 10_000],
  ['金额（元）', '元', 1],
  ["Balance sheet, RMB'000", "RMB'000", 1000],
  ['Amounts in millions', 'in millions', 1_000_000],
])('%s counts in %s', (text, name, factor) => {
  expect(countedIn(text)).toEqual({ name, factor })
})

test.each([
  '编制单位：万达商贸',
  '往来单位',
  '单位',
  '重量（千克）',
  '百货（千岛湖店）',
  "the '000,000 series",
  '万元户',
  '（十）其他',
])('%s says nothing of numbers', (text) => expect(countedIn(text)).toBeUndefined())

test('a heading counts before what stands above it, and a field may be counted so itself', () => {
  const above = countedIn('单位：万元')
  expect(countedFor('借方', above)).toMatchObject({ factor: 10_000 })
  // The heading's own 元 has factor 1 and overrides the 万元 above, so nothing is left to multiply.
  expect(countedFor('单价（元）>单价', above)).toBeUndefined()
  // Without ">" the title is heading and field at once: 10,000 / 10,000 is 1.
  expect(countedFor('注册资本（万元）', above)).toBeUndefined()
  expect(countedFor('金额（千元）>金额')).toMatchObject({ name: '千元', factor: 1000 })
})
