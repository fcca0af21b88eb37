/*
 * Checks that taking a company in can be repeated without doubling or reviving anything, and that
 * models and values can't break the SQL made from them. The tests share one database, which the
 * test server sets up, so what one of them writes is still there for the next.
 */
import { afterAll, expect, it } from 'vitest'
import type { DataModel } from '../company/model'
import { checkModel, tableSql } from '../company/tables'
import { readText, storeText } from '../forms/global-css'
import { startTestServer } from '../testing'
import { fillTable } from './fill-table'
import { takeCompany } from './prepare'

const { db, stop } = startTestServer()
afterAll(stop)

it('takes a company in once, however often the server starts', () => {
  // With "union all", equal counts stay separate rows; a plain union would merge them.
  const counts = () =>
    db.all(`select count(*) from people union all select count(*) from menu
      union all select count(*) from vo_customer union all select count(*) from vo_product`)
  const filled = counts()
  expect(
    db.all("select code from menu where parent <> '' and parent not in (select code from menu)"),
  ).toEqual([])
  takeCompany(db, new Date())
  expect(counts()).toEqual(filled)
})

it('gives running companies the code examples that are new, and none back that designers have deleted', () => {
  const library = () => readText(db, 'snippets')
  const [first, second] = ['新增单据', '打开时新增单据']
  // Makes the second example look new, while the first stays noted as taken. The library written
  // next holds neither, so what returns is the work of takeCompany.
  db.run('delete from taken_files where path = ?', `company/snippets.json/${second}`)
  storeText(db, 'snippets', JSON.stringify([{ classname: '单据', items: [{ funname: '自己的' }] }]))
  takeCompany(db, new Date())
  expect(library()).toContain('自己的')
  // The quotes matter: the first title is also the end of the second, and without them the check
  // below would find it there.
  expect(library()).toContain(`"${second}"`)
  expect(library()).not.toContain(`"${first}"`)
})

/**
 * A field called "order" is a word of SQL itself, so the table can be made and filled just if
 * names are quoted.
 */
const model: DataModel = {
  code: 'note',
  title: '便签',
  key: 'ccode',
  fields: [
    { name: 'ccode', title: '编码', type: 'text' },
    { name: 'order', title: '序号', type: 'integer' },
  ],
}

it('keeps values apart from statements', () => {
  const hostile = `x'); drop table people; --`
  db.script(tableSql(checkModel(model)))
  fillTable(db, model, [{ ccode: hostile, order: 1 }])
  expect(db.all('select keyid, ccode, "order" from vo_note')).toEqual([
    { keyid: 'note-1', ccode: hostile, order: 1 },
  ])
})

it.each<[string, Partial<DataModel>]>([
  ['a table name that ends the statement', { code: 'note (x); drop table people' }],
  ['a quoted field name', { fields: [{ name: 'a" text, "b', title: '', type: 'text' }] }],
  ['a field named twice', { fields: [...model.fields, ...model.fields] }],
  ['a key outside the fields', { key: 'cname' }],
])('refuses %s', (_, change) => {
  expect(() => checkModel({ ...model, ...change })).toThrow()
})
