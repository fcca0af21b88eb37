/*
 * Checks how storedForm turns pasted dates and ticks into what their columns store; a date that
 * can't exist, such as 20240231, becomes the empty text.
 */
import { expect, test } from 'vitest'
import { storedForm } from './pasted-value'

test.each([
  ['2024-5-1', '2024/05/01'],
  ['2024年5月1日', '2024/05/01'],
  ['May 1, 2024', '2024/05/01'],
  ['2024/5/1 8:30', '2024/05/01'],
  ['20240501', '2024/05/01'],
  ['20240231', ''],
  ['2026/02/30', ''],
  ['abc 1', ''],
  ['4500', ''],
])('%s pasted into a date column', (text, stored) => {
  expect(storedForm(text, { edittype: 'date' })).toBe(stored)
})

test.each([
  [1, { truelabel: '1', falselabel: '0' }, '1'],
  ['0', { truelabel: 1, falselabel: 0 }, 0],
  ['true', { truelabel: true, falselabel: false }, true],
])('%j in a column of check boxes with %j', (value, options, stored) => {
  // toBe compares types too: the text "0" has to give the number 0 of falselabel.
  expect(storedForm(value, { edittype: 'checkbox', options: { options } })).toBe(stored)
})
