/*
 * Checks whom a department or company stands for, in three places: the server's lists of people,
 * grants to buttons, and limits on who reads a record. The tests call the server as Ada, or
 * mayPress and mayRead directly with users made up on the spot. They share one database, and the
 * last test moves people and closes a department without undoing it, so it has to stay behind
 * those that count on the first layout.
 */
import { afterAll, expect, it } from 'vitest'
import type { Department } from '../../common/wire/approval'
import { startOddServer } from '../testing'
import { findModel } from '../company/company'
import { saveRecord } from '../records/store'
import { mayPress } from './button-rights'
import { formsWithModel, mayRead } from './forms'
import { formsOf } from './stored-forms'

// D2 and D3 are below D1, D3 in another company. D10 has nothing to do with them.
const server = startOddServer()
const { db } = server
afterAll(server.stop)

async function ask<Result>(name: string, values: Record<string, string> = {}): Promise<Result> {
  return (await server.ask(name, values, server.signIn('ada'))).json<{ result: Result }>().result
}

// D10 begins with the same letters as D1, so comparing the beginnings of codes would wrongly count
// Bo among the people of D1.
it.each([
  ['D1', ['ada', 'dee', 'ulf']],
  ['D2', ['dee', 'ulf']],
  ['D10', ['bo']],
])('%s stands for the people of %j', async (department, people) => {
  const { data } = await ask<{ data: { copercode: string }[] }>('sysrun_getpersonjson', { dep: department })
  expect(data.map(({ copercode }) => copercode).sort()).toEqual(people)

  // Every case uses the key "1" again. A line left over from the case of D1 would still let Ada
  // press the button in the case of D2.
  db.run('delete from vo_button_right')
  db.run("insert into vo_button_right (keyid, cform) values ('1', 'place')")
  db.run(
    "insert into vb_button_right_lines (headid, cbutton, cdepartment) values ('1', 'remove', ?)",
    department,
  )
  const [stored] = formsOf(db).values()
  if (!stored) throw new Error('There is no form')
  // With no buttonRights, mayPress goes on to the grants. The id has to equal the cform inserted
  // above, or no grant is found.
  const form = { ...stored, id: 'place', buttonRights: {}, guardedButtons: new Map([['remove', ['remove']]]) }
  // The right is "user" because an administrator may press a guarded button without any grant.
  const mayRemove = ['ada', 'bo', 'dee', 'ulf'].filter((code) =>
    mayPress(form, 'remove', db, { code, name: '', rights: ['user'], company: '' }),
  )
  expect(mayRemove).toEqual(people)
})

it('finds people by their names in whatever letters', async () => {
  // SQLite by itself ignores case for ASCII letters only, so the É is what puts this search to the
  // test.
  const { data } = await ask<{ data: { copercode: string }[] }>('sysrun_getpersonjson', { cond: 'DÉE' })
  expect(data.map(({ copercode }) => copercode)).toEqual(['dee'])
})

it('shows each department below the one that it answers to, and in its own company', async () => {
  // Turns the tree into nested arrays, each with its own value first. D3 appears twice: below D2,
  // which it answers to, and at the top of the south, its own company.
  const namesOf = ({ value, items = [] }: Department): unknown => [value, ...items.map(namesOf)]
  expect((await ask<Department[]>('sysrun_getdeptreejson')).map(namesOf)).toEqual([
    ['company:north', ['D1', ['D2', ['D3']]], ['D10']],
    ['company:south', ['D3']],
  ])
})

// Dee is at home in the north, and may also work in the south, where Ulf is.
it.each([
  ['dee', 'south', ['dee north', 'dee south', 'ulf south']],
  ['dee', 'north', ['ada north', 'dee north', 'dee south']],
  ['ulf', '', ['dee south', 'ulf south']],
  ['dee', 'gone', ['ada north', 'dee north', 'dee south']],
])('what %s has entered in the company "%s" is for %j', (person, company, readers) => {
  const model = findModel(db, 'trip')
  for (const form of formsWithModel(db, model.code))
    form.limits = { lists: new Map(), records: new Map([[model.code, { makers: 'corp' }]]) }
  const saver = { person, company, now: new Date(), businessDate: '' }
  const head = { cno: `${person} ${company}` }
  const key = saveRecord(db, model, { head, bodies: {}, deleted: {} }, saver)
  // Each reader is a person and the company they work in at that moment. Dee reads her own entries
  // from either company, while Ada and Ulf need the company of the record. With "" or "gone" as
  // the company, the record counts as entered in the maker's home: south for Ulf, north for Dee.
  const reading = ['ada north', 'dee north', 'dee south', 'ulf south'].filter((reader) => {
    const [code = '', workplace = ''] = reader.split(' ')
    return mayRead(model.code, key, { db, user: { code, name: '', rights: ['user'], company: workplace } })
  })
  expect(reading).toEqual(readers)
})

it('leaves what somebody has entered to their former department', () => {
  const model = findModel(db, 'trip')
  for (const form of formsWithModel(db, model.code))
    form.limits = { lists: new Map(), records: new Map([[model.code, { makers: 'dep' }]]) }
  const saver = { person: 'dee', company: 'north', now: new Date(), businessDate: '' }
  // Dee belongs to D2 at this moment, and the record stays with D2 wherever she goes later.
  const key = saveRecord(db, model, { head: { cno: 'of the shops' }, bodies: {}, deleted: {} }, saver)
  const move = (code: string, department: string) =>
    db.run('update people set department = ? where code = ?', department, code)
  const readers = () =>
    ['ada', 'bo', 'dee'].filter((code) =>
      mayRead(model.code, key, { db, user: { code, name: '', rights: ['user'], company: 'north' } }),
    )
  expect(readers()).toEqual(['dee'])
  move('dee', 'D10')
  move('ada', 'D2')
  // Ada reads it now as one of D2 and Dee still does as its maker. Bo, her new colleague in D10,
  // gains nothing.
  expect(readers()).toEqual(['ada', 'dee'])
  // Its maker, who had moved before, doesn't take it along when the department closes.
  move('ada', 'D1')
  // D1 takes over from D2, so Ada, just moved back to D1, goes on reading.
  db.run("update departments set closed = 1, successor = 'D1' where code = 'D2'")
  expect(readers()).toEqual(['ada', 'dee'])
  // Nor when the company closes, too.
  for (const form of formsWithModel(db, model.code))
    form.limits = { lists: new Map(), records: new Map([[model.code, { makers: 'corp' }]]) }
  db.run("insert into companies (code, name) values ('east', 'East')")
  // D10, where Dee and Bo are, now belongs to the east, while D1 stays in the north. If the record
  // followed its maker once its own company is gone, Bo would read it in the east. It follows its
  // department instead, so he reads it in the north.
  db.run("update departments set company = 'east' where code = 'D10'")
  db.run("update vo_trip set zolva_company = 'gone' where keyid = ?", key)
  const readsIn = (company: string) =>
    mayRead(model.code, key, { db, user: { code: 'bo', name: '', rights: ['user'], company } })
  expect(['north', 'east'].filter(readsIn)).toEqual(['north'])
})
