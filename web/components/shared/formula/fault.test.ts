// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, it } from 'vitest'
import { formulaFault } from './fault'

/**
 * The second title holds a slash, a percent sign and brackets, so its formula parses only once the
 * whole path has been replaced by `field`.
 */
const titles = ['单价', '2026年/元(%)']

// The formula with braces passes only on the second try, as a returned expression.
it.each([
  ['return 数据列.单价 * 2', true],
  ['return 数据列.2026年/元(%) * 2', true],
  ['{price} * {count}', true],
  ['', true],
  ['const rows = await zolva.QueryData()\nreturn rows[0]', true],
  ['return "[" + 数据列.单价 + "]"]"', false],
  ['return (数据列.单价', false],
])('a formula is checked as what it will run as: %s', (value, isSound) => {
  const fields = [
    { modulecode: 'col', modulename: '数据列', fields: titles.map((title) => ({ field: 'f', title })) },
  ]
  expect(formulaFault({ value, fields }) === undefined).toBe(isSound)
})
