/*
 * Saves one record again and again and reads it back. Its head and its one line have the same
 * fields, so each set of values is checked in both places. The key from the first save goes into
 * the later ones, and each step builds on what the one before has stored.
 */
import { expect, it } from 'vitest'
import type { RowFromClient } from '../../common/wire/record'
import type { ModelField } from '../company/model'
import { newFolder } from '../setup/company-testing'
import { readRecord, saveRecord } from './store'

/**
 * The third value is what reads back after null was sent: numbers are null, a flag is 0, the
 * others are empty texts.
 */
const kinds: [type: ModelField['type'], value: string | number, empty: string | number | null][] = [
  ['text', 'a', ''],
  ['number', 1.5, null],
  ['integer', 2, null],
  ['flag', 1, 0],
  ['date', '2027-01-05', ''],
  ['datetime', '2027-01-05 08:30:00', ''],
  ['list', 'a,b', ''],
]

it('keeps what is absent and empties what is null, in the head as in lines', () => {
  const { write, start } = newFolder()
  const fields = kinds.map(([type]) => ({ name: `f_${type}`, title: type, type }))
  // Places without a value become null, so an empty list empties each field.
  const valuesOf = (values: (string | number | null)[]): RowFromClient =>
    Object.fromEntries(fields.map(({ name }, place) => [name, values[place] ?? null]))
  write({
    'company/people.json': [{ code: 'ana', name: 'Ana' }],
    'models/thing.json': {
      title: 'Thing',
      key: 'code',
      fields: [{ name: 'code', title: 'Code', type: 'text' }, ...fields],
      bodies: [{ name: 'parts', title: 'Parts', fields }],
    },
  })
  const { company, db } = start()
  const model = company.models.get('thing') ?? expect.unreachable()
  const saver = { person: 'ana', company: '', now: new Date(), businessDate: '2027-01-05' }
  let key = ''
  const saved = (values: RowFromClient) => {
    // Before the first save there is no line, and the empty linekey makes a new row. Later the
    // stored linekey turns the same call into a change of that row.
    const [line] = readRecord(db, model, key)?.bodies.parts ?? []
    // The code is sent once and must outlast its absence. No stamp is sent, so checkStamp lets
    // each save pass.
    const head = { keyid: key, ...(!key && { code: 'T1' }), ...values }
    const parts = [{ linekey: line?.linekey ?? '', ...values }]
    key = saveRecord(db, model, { head, bodies: { parts }, deleted: {} }, saver)
    const { head: stored, bodies } = readRecord(db, model, key) ?? expect.unreachable()
    return [stored, ...(bodies.parts ?? [])]
  }
  const filled = valuesOf(kinds.map(([, value]) => value))
  const emptied = valuesOf(kinds.map(([, , empty]) => empty))
  expect(saved(filled)).toMatchObject([filled, filled])
  expect(saved({})).toMatchObject([filled, filled])
  expect(saved(valuesOf([]))).toMatchObject([emptied, emptied])

  // What has more decimals since before the model had fewer stays until somebody enters another.
  saved({ f_number: 1.5 })
  for (const { fields: all } of [model, ...(model.bodies ?? [])])
    for (const field of all) if (field.name === 'f_number') field.precision = 0
  // 1.5 is what is stored already and stays, though the precision is now 0; 2.5 is a new entry and
  // becomes 3.
  for (const [sent, stored] of [
    [1.5, 1.5],
    [2.5, 3],
  ])
    expect(saved({ f_number: sent ?? null })).toMatchObject([{ f_number: stored }, { f_number: stored }])
  db.close()
})
