/*
 * Checks that a record, from a server's answer or a draft's values, ends with numbers in its
 * number fields and texts elsewhere. The tests share one small model, which the second extends
 * with inputs that take numbers.
 */
import { expect, test } from 'vitest'
import { numbersRead, readRecord } from './read'

const items = { qty: { field: 'qty', dbtype: '数字' }, note: { field: 'note' } }
const head = (field: string, dbtype?: string) => ({ field, title: '', type: 'string', dbtype })
const model = {
  headitems: { rate: head('rate', 'number'), rest: head('rest', 'number'), note: head('note') },
  bodyitems: { lines: { type: 'datamodel' as const, dscode: '', items } },
  headInputs: [],
  lineInputs: [],
  gridControls: [],
}

test('number fields hold numbers, whether a server or an older draft has texts for them', () => {
  const lines = [
    { qty: '1.50', note: '1' },
    { qty: 2, note: '' },
  ]
  // `rest` is missing because its empty text becomes `undefined`, which `toEqual` takes for
  // absent.
  const read = { rate: 50, note: '7', lines: [{ qty: 1.5, note: '1' }, lines[1]] }
  expect(readRecord(model, ['lines'], { head: [{ rate: '50.00', rest: '', note: '7' }], lines })).toEqual(
    read,
  )
  expect(numbersRead(model, { rate: '50', note: '7', lines })).toEqual(read)
})

test('texts hold numbers where numbers are typed into them', () => {
  const cols = [{ field: 'note', edittype: 'number' as const }]
  const typed = {
    ...model,
    headInputs: [
      { type: 'number', field: 'note' },
      { type: 'number', field: 'other', isfilter: true },
    ],
    gridControls: [{ name: 'grid', datasource: 'Lines', cols }],
  }
  expect(numbersRead(typed, { note: '7', other: '7', lines: [{ note: '7' }] })).toEqual({
    note: 7,
    other: '7',
    lines: [{ note: 7 }],
  })
})

test('a text that a number could not hold stays as it is', () => {
  // `rate` has 19 digits, counting both sides of the point, more than a double keeps exactly;
  // `rest` has one, but does not read as a number.
  const values = { rate: '12345678901234567.89', rest: '约 5' }
  expect(numbersRead(model, values)).toEqual(values)
})
