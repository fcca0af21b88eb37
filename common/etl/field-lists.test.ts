/*
 * Checks how a node's field list is brought in line with its source: what stays, what goes, what
 * is added and how it is numbered. Tables, outputs, aggregates and unions differ in these points,
 * so they are tested apart.
 */
import { expect, it } from 'vitest'
import { getUnionFields, mergeOutput, mergeSchema, mergeSums } from './field-lists'
import type { FieldRecord } from './process'

const field = (fieldname: string, more: Partial<FieldRecord> = {}): FieldRecord => ({ fieldname, ...more })

it('merges the columns of a table: edits stay, numbers of new fields begin anew', () => {
  const edited = field('no', { orifieldname: 'code', sortno: 10, fieldtitle: '编号' })
  const columns = ['code', 'total', 'city'].map((cfieldname) => ({ cfieldname, cdbtype: 'text' }))
  // `gone` falls out since no column bears its name. `total` and `city` are numbered 10 and 20
  // among themselves, so 10 occurs twice.
  const merged = mergeSchema([edited, field('gone', { orifieldname: 'gone' })], columns)
  expect(merged.map(({ sortno, orifieldname, fieldname }) => [sortno, orifieldname, fieldname])).toEqual([
    [10, 'code', 'no'],
    [10, 'total', 'total'],
    [20, 'city', 'city'],
  ])
  expect(merged[0]).toBe(edited)
})

const source = [field('code', { fieldtitle: '编号' }), field('total')]

it.each([
  ['excelout', { width: 26 }, {}],
  ['tableout', { tofieldname: 'code' }, {}],
  ['dataout', { tofieldname: 'code', orifieldname: 'code' }, { orifieldname: 'code' }],
])('%s: defaults come with the first fields only', (name, first, later) => {
  expect(mergeOutput({ name, fields: [] }, source)[0]).toEqual({ ...source[0], ...first })
  const fields = [
    field('total', { orifieldname: 'total', tofieldname: 'ntotal' }),
    field('x', { orifieldname: 'x' }),
  ]
  // `total` stays in front although the source has it second, `x` goes, and `code` is added
  // without a width or target name.
  expect(mergeOutput({ name, fields }, source)).toEqual([fields[0], { ...source[0], ...later }])
})

it('knows a renamed field of a result by where it comes from', () => {
  // Were fields matched by `fieldname` here, `编号` would go and `code` would come in anew.
  const fields = [field('编号', { orifieldname: 'code' }), field('total', { orifieldname: 'total' })]
  expect(mergeOutput({ name: 'dataout', fields }, source)).toEqual(fields)
})

it('adds to an aggregate what it lacks, and nothing the second time', () => {
  const once = mergeSums([field('n', { orifieldname: 'gone', bgroup: '1' })], source)
  expect(once.map(({ fieldname, bgroup }) => [fieldname, bgroup])).toEqual([
    ['n', '1'],
    ['code', '否'],
    ['total', '否'],
  ])
  expect(mergeSums(once, source)).toEqual(once)
})

it('numbers the fields of a union anew, without the marks of a grid', () => {
  const marked = { ...field('b', { sortno: 7, orifieldname: 'x' }), sys_zolvaguid: '1' }
  // Sorted by the old numbers 3 and 7, with the field that has none last, then numbered from 10.
  // The `x` gives way to the field's own name.
  expect(getUnionFields([field('c'), marked, field('a', { sortno: 3 })])).toEqual([
    field('a', { sortno: 10, orifieldname: 'a' }),
    field('b', { sortno: 20, orifieldname: 'b' }),
    field('c', { sortno: 30, orifieldname: 'c' }),
  ])
})
