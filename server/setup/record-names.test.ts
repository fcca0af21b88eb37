/*
 * Follows a change of names through a whole company: it starts one, stores records, filters and a
 * condition under the old names, closes it, changes the files and starts again. Names that two
 * people share, pass on to each other or hold special characters are the hard cases. Afterwards it
 * also saves records that still carry old names.
 */
import { expect, it } from 'vitest'
import { findModel, type Person } from '../company/company'
import { guest } from '../core/operation'
import { valuesOfModel } from '../form-words/held-values'
import { storedConstant } from '../form-words/stored-constant'
import { saveRecord } from '../records/store'
import { formsOf } from '../rights/stored-forms'
import { newFolder } from './company-testing'
import { slipsIn } from './slips'

/**
 * Two people are called Ann Lee, so a code has to tell which is meant. "Kim, Su" has a comma, the
 * sign that also separates several names in one field.
 */
const people: Person[] = [
  { code: 'ann', name: 'Ann Lee', department: 'D1' },
  { code: 'an2', name: 'Ann Lee', department: 'D1' },
  { code: 'may', name: 'May', department: 'D2' },
  { code: 'joe', name: 'Joe', department: 'D2' },
  { code: 'zoe', name: 'Zoe', department: 'D1' },
  { code: 'kim', name: 'Kim, Su', department: 'D1' },
]

it('records name people and departments as they are called now, and nobody else', async () => {
  const company = newFolder()
  const text = (name: string, more = {}) => ({ name, title: name, type: 'text', ...more })
  // Picking a person fills a code and a name side by side; the code in "seller" later tells whose
  // name stands in "seller_name".
  const seller = { type: 'person', from: 'ccode,cname', to: 'seller,seller_name' }
  company.write({
    'company/people.json': people,
    'company/departments.json': ['D1', 'D2'].map((code) => ({ code, name: 'Sales' })),
    'company/menu.json': [
      { code: '1001', name: 'Work', items: [{ code: 'deal', name: 'Deals', page: '#/show?formid=deal' }] },
    ],
    'models/deal.json': {
      ...{ title: 'Deals', key: 'no' },
      fields: [
        text('no'),
        text('maker', { value: '@@maker' }),
        text('dept', { value: '@@depname' }),
        text('code', { refer: seller }),
        text('seller'),
        text('seller_name'),
        text('month'),
      ],
      bodies: [{ name: 'helpers', title: 'Helpers', fields: [text('who', { value: '@@maker' })] }],
    },
    'refers/deal.json': { title: 'Deals', model: 'deal' },
    'models/bill.json': {
      ...{ title: 'Bills', key: 'no' },
      fields: [
        text('no'),
        text('deal', { refer: { type: 'deal', from: 'no,seller,seller_name', to: 'deal,by,by_name' } }),
        text('by'),
        text('by_name'),
      ],
    },
  })
  const first = await company.restart()
  expect(slipsIn(first)).toEqual([expect.stringContaining('are called Ann Lee (ann, an2)')])
  // Every record says "Sales", the name of both departments, so just zolva_department can tell
  // which one is meant. The month "May" is no person and has to stay.
  const record = (no: string, maker: string, dept: string, names: string[]) =>
    first.run(
      `insert into vo_deal (keyid, no, zolva_maker, zolva_department, dept, maker, seller, seller_name, month)
       values (?1, ?1, ?2, ?3, 'Sales', ?4, ?5, ?6, 'May')`,
      ...[no, maker, dept, ...names],
    )
  // This record and the next mirror each other: maker and seller are the two Ann Lees, in turn.
  // Only ann gets a new name, so it changes as maker here and as seller there.
  record('1', 'ann', 'D1', ['Ann Lee', 'an2', 'Ann Lee'])
  record('2', 'an2', 'D1', ['Ann Lee', 'ann', 'Ann Lee'])
  record('3', 'joe', 'D2', ['May', 'may,an2', 'May,Ann Lee'])
  record('4', 'zoe', 'D1', ['Zoe', '', ''])
  // May stands here twice and Joe once. Joe becomes "May" in the same run, and this new name must
  // not be taken for the old one and changed again.
  record('5', 'may', 'D2', ['May', 'may,zoe,joe,may', 'May,Zoe,Joe,May'])
  record('7', 'joe', 'D2', ['Joe', 'may,ann,joe', 'May,Ann Lee,Joe'])
  // Both Ann Lees are in one field, and nothing tells which name belongs to which code, so it
  // stays as it is.
  record('6', 'may', 'D2', ['May', 'ann,an2', 'Ann Lee,Ann Lee'])
  first.run("insert into vo_bill (keyid, no, by, by_name) values ('1', '1', 'ann', 'Ann Lee')")
  // "May B." merely begins like a name that changes, and is to be left alone.
  first.run("insert into vb_helpers (headid, who) values ('1', 'May'), ('1', 'Joe'), ('1', 'May B.')")
  const filter = (value: string) => JSON.stringify({ items: [{ field: 'seller_name', defvalue: value }] })
  // No code stands beside a filter: "May" can follow, as one person had that name, while "Ann Lee"
  // can't.
  for (const name of ['May', 'Ann Lee'])
    first.run("insert into filter_solutions values (?1, 'joe', 'g', '', 0, ?2)", name, filter(name))
  first.run(
    `update form_data_sets set definition = json_set(definition, '$.clocksql', 'maker = ''Zoe''') where form = 'deal'`,
  )
  first.close()

  // Joe gets the name that May had.
  const names: Record<string, string> = {
    ann: 'Ann Berg',
    may: 'May "Li"',
    joe: 'May',
    zoe: "Zoe O'Kim",
    kim: 'Lee, Su',
  }
  // Who isn't in the table above keeps the former name, as an2 does. Of the departments, D2 alone
  // is renamed.
  company.write({
    'company/people.json': people.map((person) => ({ ...person, name: names[person.code] ?? person.name })),
    'company/departments.json': [
      { code: 'D1', name: 'Sales' },
      { code: 'D2', name: 'Trade' },
    ],
  })
  const db = await company.restart()
  // The apostrophe is doubled within the stored query, and comes out single when the condition is
  // read.
  expect(formsOf(db).get('deal')?.limits.records.get('deal')?.condition).toMatchObject({ value: "Zoe O'Kim" })
  // A condition of a flow.
  const model = findModel(db, 'deal')
  const makers = valuesOfModel({ db, user: guest }, model)('', 'maker') ?? expect.unreachable()
  // A constant written with the former name is turned into the present one.
  expect(storedConstant(db, makers, 'Zoe')).toBe("Zoe O'Kim")
  // From a page that was open meanwhile, and from a draft.
  const drafted = { no: '8', maker: 'Kim, Su', seller: 'joe,zoe', seller_name: 'May,Zoe', month: 'Zoe' }
  // Both heads still say what people were called before. "Kim, Su" has to change as one name
  // despite its comma, "May" stays because its code is joe's, and the month "Zoe" is just text.
  for (const head of [{ keyid: '4', maker: 'Zoe', month: 'June' }, drafted])
    saveRecord(
      db,
      model,
      { head, bodies: {}, deleted: {} },
      { person: 'joe', company: '', now: new Date(), businessDate: '' },
    )
  expect(db.all('select no, dept, maker, seller_name, month from vo_deal order by no')).toEqual([
    { no: '1', dept: 'Sales', maker: 'Ann Berg', seller_name: 'Ann Lee', month: 'May' },
    { no: '2', dept: 'Sales', maker: 'Ann Lee', seller_name: 'Ann Berg', month: 'May' },
    { no: '3', dept: 'Trade', maker: 'May "Li"', seller_name: 'May "Li",Ann Lee', month: 'May' },
    { no: '4', dept: 'Sales', maker: "Zoe O'Kim", seller_name: '', month: 'June' },
    {
      no: '5',
      dept: 'Trade',
      maker: 'May "Li"',
      seller_name: 'May "Li",Zoe O\'Kim,May,May "Li"',
      month: 'May',
    },
    { no: '6', dept: 'Trade', maker: 'May "Li"', seller_name: 'Ann Lee,Ann Lee', month: 'May' },
    { no: '7', dept: 'Trade', maker: 'May', seller_name: 'May "Li",Ann Berg,May', month: 'May' },
    { no: '8', dept: '', maker: 'Lee, Su', seller_name: "May,Zoe O'Kim", month: 'Zoe' },
  ])
  expect(db.all('select by_name from vo_bill')).toEqual([{ by_name: 'Ann Berg' }])
  expect(db.all('select who from vb_helpers order by linekey')).toEqual(
    ['May "Li"', 'May', 'May B.'].map((who) => ({ who })),
  )
  // The quotes in the new name have to be escaped within the JSON, or the filter could no longer
  // be parsed.
  expect(db.all('select solution from filter_solutions order by id')).toEqual(
    ['Ann Lee', 'May "Li"'].map((name) => ({ solution: filter(name) })),
  )
  db.close()
})
