// @vitest-environment happy-dom
import '@/lib/test-page'
import { effectScope, reactive } from 'vue'
import { beforeEach, expect, test, vi } from 'vitest'
import type { GridColumn, TableDescriptor } from '@common/design'
import { createGrid } from '../create-grid'

const log = vi.spyOn(console, 'error').mockImplementation(() => undefined)
beforeEach(() => log.mockClear())

/**
 * The grid is made in an effect scope so that its computed values and watchers have an owner
 * outside a component. setFormulaCol has to run before formulaVal is asked, which otherwise finds
 * no compiled method and returns an empty text.
 */
function gridOf(cols: GridColumn[], more = {}) {
  const config = reactive({
    type: 'table',
    name: 'grid',
    datasource: 'lines',
    cols,
    ...more,
  }) as TableDescriptor
  const grid = effectScope().run(() => createGrid({ config, pagetype: 'inner', innerdata: [] }, null))
  if (!grid) throw new Error('There is no grid')
  grid.setFormulaCol()
  return grid
}

const amount = { field: 'amount', viewtype: 'number', viewformatter: '0.00', formula: '{count}*{price}' }
/**
 * Sits on count but writes into amount, so a change of count itself sets it off: 2.5*(3-1) makes
 * 5.
 */
const target = { field: 'count', formula: '{price}*({count}-1)', targetfield: 'amount' }
const kind = { field: 'amount', formula: `'{kind}' == "it's" ? {count} : 0` }

// Each row starts with the amount 'before': where that is expected, nothing was written, while
// null is a written empty result. A target formula takes a missing value as 0, so 1/{price} is not
// finite and computeTarget leaves the field alone.
test.each([
  ['numbers and texts that read as numbers', amount, { count: 2, price: '3' }, 6],
  ['no value at all', amount, { count: 2, price: null }, 0],
  ['an empty text', amount, { count: 2, price: '' }, 'before'],
  ['a script in a value', amount, { count: 2, price: 'alert(1)' }, 'before'],
  ['a missing field', amount, { count: 2 }, null],
  ['a division by zero', { ...amount, formula: '{count}/{price}' }, { count: 2, price: 0 }, null],
  ['a text between quotation marks', kind, { count: 2, kind: "it's" }, 2],
  [
    'a trigger list without the field',
    { ...amount, formulafields: ['price'] },
    { count: 2, price: 3 },
    'before',
  ],
  ['another field as their target, and a number as a text', target, { count: 3, price: '2.5' }, 5],
  [
    'another field as their target, and a script in a value',
    target,
    { count: 3, price: 'alert(1)' },
    'before',
  ],
  [
    'another field as their target, and nothing to divide by',
    { ...target, formula: '1/{price}' },
    { price: null },
    'before',
  ],
  ['a result for another field', { ...amount, targetfield: 'other' }, { count: 2, price: 3 }, 'before'],
])('value formulas with %s', (_case, column, values, expected) => {
  const row = { amount: 'before', ...values }
  gridOf([column]).formulaExecute('count', row)
  expect(row.amount).toBe(expected)
})

test('later formulas see what earlier ones wrote, in the order of the columns', () => {
  const row = { count: 2, price: 3 }
  // Tax has to read the new amount: 2*3 is 6, and 6*0.1 is 0.6. Plain floating point gives
  // 0.6000000000000001, which the exact match would refuse.
  gridOf([amount, { field: 'tax', formula: '{amount}*0.1+{count}*0' }]).formulaExecute('count', row)
  expect(row).toMatchObject({ amount: 6, tax: 0.6 })
})

test.each([
  ['count', { price: 15, count: 2, amount: 30, tax: 3 }],
  ['amount', { price: 22.5, count: 2, amount: 45, tax: 4.5 }],
])('what formulas write sets off others, but no circle: %s has changed', (field, expected) => {
  // 15*2 is not the 45 given here, so the result tells which side was worked out anew: a changed
  // count makes amount 30, a changed amount makes price 45/2 = 22.5.
  const row = { tax: 0, price: 15, count: 2, amount: 45 }
  const amount = { field: 'amount', formula: '{count}*{price}', formulafields: ['count', 'price'] }
  const price = { field: 'price', formula: '{amount}/{count}', formulafields: ['amount'] }
  // Tax stands before amount and still has to become 30*0.1 = 3, so the place of a column alone
  // can't decide the order.
  gridOf([{ field: 'tax', formula: '{amount}*0.1' }, price, { field: 'count' }, amount]).formulaExecute(
    field,
    row,
  )
  expect(row).toEqual(expected)
})

test('display formulas read columns by field or title; a fault leaves their cells empty', () => {
  const formula = (key: string, displayFormula: string) => ({
    key,
    coltype: 'formula',
    label: key,
    displayFormula,
  })
  // One title begins with the other: replacing 数量 inside 数量合计 would spoil formula b. Formula c
  // fails when it runs, d when it is compiled.
  const grid = gridOf([
    { field: 'n', label: '数量', viewtype: 'number' },
    { field: 'total', label: '数量合计' },
    formula('a-1', 'return item.n * 2'),
    formula('b', 'return 数据列.数量合计 + 数据列.数量 + row.own'),
    formula('c', 'return item.none.more'),
    formula('d', 'return ('),
  ])
  const texts = (row: object) => ['a-1', 'b', 'c', 'd', 'e'].map((key) => grid.formulaVal(key, { ...row }))
  // Without values n reads as 0 and total as an empty text, which makes '0!' in b. No column has
  // the key e, so there is no method to call.
  expect(texts({ own: '!' })).toEqual([0, '0!', '', '', ''])
  expect(texts({ n: '4', total: 'T', own: '' })).toEqual([8, 'T4', '', '', ''])
  expect(log).toHaveBeenCalledWith('公式列公式错误:', expect.any(String))
})
