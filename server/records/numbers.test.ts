/*
 * Saves trips with typed and with empty numbers and compares what the series gives with what was
 * there before. The random walks keep their own account of names and last numbers beside the
 * database, while the second test follows fixed values across large gaps. Both use one database,
 * so what a save gives depends on the saves before it.
 */
import { afterAll, expect, it } from 'vitest'
import { findModel } from '../company/company'
import type { DataModel } from '../company/model'
import { startOddServer } from '../testing'
import { deleteRecord, saveRecord } from './store'

const { db, stop } = startOddServer()
afterAll(stop)

/** The same choices in each run. */
function chooser(seed: number) {
  // A seed of 0 would stay 0. The products stay far below 2^53, so the remainders are exact.
  let state = seed
  return (count: number) => {
    state = (state * 48271) % 2147483647
    return state % count
  }
}

const series = (prefix: string, month: string) => `${prefix}2026${month}`

it.each([1, 2, 3, 4, 5, 6, 7, 8])('gives no number twice, whatever people type (walk %i)', (seed) => {
  const choose = chooser(seed)
  const oneOf = <One>(...all: One[]) => all[choose(all.length)] as One
  // Records that earlier walks left are still in the database.
  const taken = new Set(db.all('select cno from vo_trip').map(({ cno }) => String(cno)))
  const lastGiven = new Map<string, number>()

  for (let step = 0; step < 400; step++) {
    // They begin alike, end in digits or differ in their case alone.
    const prefix = oneOf('W', 'w', 'W2', 'W202612', 'W*')
    const month = oneOf('01', '12')
    const digits = oneOf(1, 1, 2)
    const model: DataModel = { ...findModel(db, 'trip'), numbering: { prefix, digits } }
    const save = (cno: string) =>
      saveRecord(
        db,
        model,
        { head: { cno }, bodies: {}, deleted: {} },
        { person: 'ada', company: '', now: new Date(), businessDate: `2026-${month}-28` },
      )
    const typed = series(prefix, month) + String(choose(oneOf(12, 120, 1200))) + oneOf('', '', '', '-', 'a')
    if (choose(4) === 0) {
      // saveRecord refuses a name that another record has.
      if (!taken.has(typed)) save(typed)
      taken.add(typed)
      continue
    }
    const key = save('')
    const given = String(db.one('select cno from vo_trip where keyid = ?', key)?.cno)
    const name = series(prefix, month)
    expect(given.startsWith(name)).toBe(true)
    const number = given.slice(name.length)
    expect(number).toMatch(RegExp(`^\\d{${digits},}$`))
    expect(taken).not.toContain(given)
    expect(Number(number)).toBeGreaterThan(lastGiven.get(name) ?? 0)
    // Only names of equal length count: a typed 57 does not stop the series from giving 4.
    const alike = [...taken].filter((one) => one.length === given.length && one.startsWith(name))
    const typedBefore = alike.map((one) => Number(one.slice(name.length))).filter(Number.isFinite)
    expect(Number(number)).toBeGreaterThan(Math.max(0, ...typedBefore))
    taken.add(given)
    lastGiven.set(name, Number(number))
    // The name stays in taken and its number in lastGiven, so a series that fell back after a
    // deletion would fail above.
    if (choose(5) === 0) deleteRecord(db, model, key)
  }
})

it('goes on behind typed numbers of its own size, and not behind those far beyond it', () => {
  const model: DataModel = { ...findModel(db, 'trip'), numbering: { prefix: 'F', digits: 3 } }
  const saver = { person: 'ada', company: '', now: new Date(), businessDate: '2026-12-28' }
  const save = (cno: string) => {
    const key = saveRecord(db, model, { head: { cno }, bodies: {}, deleted: {} }, saver)
    return db.one('select cno from vo_trip where keyid = ?', key)?.cno
  }
  for (let length = 4; length < 18; length++) save(`F202612${'9'.repeat(length)}`)
  save('F202612500')
  expect(save('')).toBe('F202612501')
  // Behind 999 comes 1000, so names with four digits count, and 9999 is within 999 + 10,000.
  // Behind that comes 10000, but 99999 lies beyond 9999 + 10,000.
  save('F202612999')
  expect(save('')).toBe('F20261210000') // A company moves in with its numbers of the month.
  // These rows bypass the counter, which stands at 10000. Each search reaches 10,000 further: it
  // finds 20000, then 30000, then nothing higher.
  db.run(
    `insert into vo_trip (keyid, cno) with recursive n (i) as (select 10001 union all select i + 1 from n where i < 30000)
     select 'moved' || i, 'F202612' || i from n`,
  )
  expect(save('')).toBe('F20261230001')
})
