/*
 * Checks what happens to columns that remain in the tables after the data model has lost them.
 * Their values are handed out on reading and copying and accepted back unchanged, but new ones are
 * refused unless the page names the fields in lostfields. One record goes through the whole test,
 * so later steps rely on what earlier ones stored.
 */
import { afterAll, expect, it } from 'vitest'
import { startOddServer } from '../testing'

const { ask, db, signIn, stop } = startOddServer()
afterAll(stop)
const bo = signIn('bo')

type Values = Record<string, unknown>
interface Answer {
  msg: string
  result: { KeyID: string; data: { head: Values[]; steps: Values[] } }
  lostfields: object
}

async function call(name: string, values: Values): Promise<Answer> {
  return (await ask(name, values, bo)).json()
}

const save = (head: Values, steps: Values[] = [], tolls: Values[] = [], lostfields = {}) =>
  call('sysrun_savevodata', { vo: 'trip', head, body: { steps, tolls }, bodydel: {}, lostfields })

it('hands out what stands in a lost field, takes it back untouched, and refuses what is entered there', async () => {
  // As tables are after their model has lost these.
  db.script(
    `alter table vo_trip add column since text not null default ''; alter table vb_steps add column fee real;
     alter table vb_steps add column phone text not null default ''; alter table vb_steps add column owed integer not null default 0;
     create table vb_tolls (linekey integer primary key, headid text references vo_trip, line_sortno integer, fee real)`,
  )
  db.run("insert into field_types (field, type) values ('vo_trip.since', 'date')")
  const { KeyID: keyid } = (await save({ name: 'Elbe' }, [{ what: 'wash' }])).result
  // Set by SQL, since a save would refuse values for these fields. The date is stored with dashes
  // and handed out with slashes.
  db.run("update vo_trip set since = '2027-01-05' where keyid = ?", keyid)
  db.run('update vb_steps set fee = 2.5 where headid = ?', keyid)

  const { head, steps } = (await call('sysrun_voucherdata', { formid: 'trip_cards', key: keyid })).result.data
  expect([head, steps]).toMatchObject([[{ since: '2027/01/05' }], [{ fee: 2.5 }]])
  const copy = (await call('sysrun_copyvouher', { vo: 'trip', key: keyid })).result.data
  expect(copy).toMatchObject({ head: [{ since: '2027/01/05' }], steps: [{ fee: 2.5 }] })
  expect((await call('sysrun_formdata', { formid: 'trip_cards' })).lostfields).toEqual({
    head: ['since'],
    bodies: { steps: ['fee', 'phone', 'owed'], costs: [], tolls: ['fee'] },
  })

  // A page that was open before sends them still.
  const [{ linekey } = {}] = steps
  const line = { linekey, what: 'feed', fee: 2.5 }
  expect((await save({ keyid, since: '2027/01/05' }, [line])).msg).toBe('')
  expect(db.one('select what, fee from vb_steps where headid = ?', keyid)).toEqual({ what: 'feed', fee: 2.5 })
  // In turn: another date, another fee, a fee on a new line, one in tolls, and a date on a new
  // record. The last two lines of each kind show that repeating a value helps only where the same
  // record or line already holds it.
  const faults = await Promise.all([
    save({ keyid, since: '2027/01/06' }),
    save({ keyid }, [{ ...line, fee: 3 }]),
    save({ keyid }, [{ what: 'new', fee: 2.5 }]),
    save({ keyid }, [], [{ fee: 4 }]),
    save({ name: 'Oder', since: '2027/01/05' }),
  ])
  expect(faults.map(({ msg }) => /“(\w+)”已不在数据模型中/.exec(msg)?.[1])).toEqual([
    'since',
    'fee',
    'fee',
    'fee',
    'since',
  ])

  // One that has closed the inputs goes on computing what stands there.
  const lostfields = { head: ['since', 'cno'], bodies: { steps: ['fee', 'phone', 'owed'] } }
  // The fee goes from 2.5 to 3, and phone keeps its zeros as text. The new line sends nulls: fee
  // stays null, but phone and owed are not null columns and end up as '' and 0.
  const lines = [
    { ...line, fee: 3, phone: '007', owed: 1 },
    { what: 'new', fee: null, phone: null, owed: null },
  ]
  expect((await save({ keyid, since: '2027/01/06' }, lines, [], lostfields)).msg).toBe('')
  const stored = 'select since, fee, phone, owed from vo_trip join vb_steps on headid = keyid where keyid = ?'
  expect(db.all(stored, keyid)).toEqual([
    { since: '2027-01-06', fee: 3, phone: '007', owed: 1 },
    { since: '2027-01-06', fee: null, phone: '', owed: 0 },
  ])
})
