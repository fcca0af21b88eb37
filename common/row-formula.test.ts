/*
 * Evaluates formulas over one row of mixed values, and checks that other scripts are refused on
 * reading, before any evaluation.
 */
import { expect, test } from 'vitest'
import { readFormula } from './row-formula'

const row: Record<string, unknown> = {
  rate: '125.5',
  hours: 2,
  none: undefined,
  code: 'A7',
  empty: '',
  done: '1',
}

// An undefined field stays an operand, so multiplying by it gives NaN; an unquoted text that is no
// number makes the whole result undefined.
test.each([
  ['{rate}*{hours}', 251],
  ['{rate} - {hours} * 2 - 1', 120.5],
  ['-({rate}+1) % 10 / {hours}', -3.25],
  ['({none}||0) + {hours}', 2],
  ['{hours} > 1 ? {done} ? 5 : 6 : 7', 5],
  ["'{code}' == 'A7' && {hours} <= 2 ? Math.round({rate}) : Math.max(1, 2)", 126],
  ["'{code}' + '-' + {hours}", 'A7-2'],
  ['{rate}*{none}', NaN],
  ['{rate}*{empty}', undefined],
  ['{code}*2', undefined],
])('%s gives %j', (formula, result) => {
  expect(readFormula(formula)?.((field) => row[field])).toBe(result)
})

// So many open brackets may exhaust the stack, and that error must end as undefined, too.
test.each([
  '_this.price({rate})',
  '{rate}; alert(1)',
  'constructor.constructor("x")',
  '{rate}*',
  '(1',
  'Math.random()',
  '',
  '('.repeat(50_000),
])('%s is no arithmetic', (formula) => {
  expect(readFormula(formula)).toBeUndefined()
})
