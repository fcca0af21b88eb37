// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { labelText } from './label-text'

// Codes are compared as text, so the number 2 matches '2', and a value without an entry stays as
// it is. 30 December 2024 lies in ISO week 1 of 2025, hence 2025 beside a week alone but 2024
// beside month and day.
test.each([
  [1234.5, { formatter: '#,###.00', displaytext: '{v} 元' }, '1,234.50 元'],
  ['2', { formatter: 'custome', enumarr: [{ code: 2, name: '已发货' }] }, '已发货'],
  ['3', { formatter: 'custome', enumarr: [{ code: 2, name: '已发货' }] }, '3'],
  ['2024/03/05 08:07', { formatter: 'yyyy-MM-dd' }, '2024-03-05'],
  ['2024/03/05', { formatter: 'WW' }, '10'],
  ['2024/12/30', { formatter: 'yyyy 第 WW 周' }, '2025 第 01 周'],
  ['2024/12/30', { formatter: 'yyyy-MM-dd [WW]WW' }, '2024-12-30 WW01'],
  ['soon', { formatter: 'yyyy-MM-dd' }, 'soon'],
  [null, { formatter: '#' }, ''],
])('%j with %j reads %j', (value, options, expected) => {
  expect(labelText(value, options)).toBe(expected)
})
