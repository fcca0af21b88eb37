/*
 * Runs the database layer against real files in a temporary folder: reopening with the same or a
 * changed schema, nested transactions, and locks held by a second connection. The first two tests
 * work on the same database and depend on their order, as the second expects the row that the
 * first has left. The others open folders of their own below it. Most checks reopen or reread the
 * data afterwards, since an error alone wouldn't show that nothing else was lost.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import Database from 'libsql'
import { afterAll, expect, test } from 'vitest'
import { databaseFile, openDatabase, whenFree } from './database'

const folder = mkdtempSync(join(tmpdir(), 'database-'))
const schema = 'create table notes (id integer primary key, body text not null)'

afterAll(() => rmSync(folder, { recursive: true }))

test('a second start keeps everything', () => {
  const first = openDatabase(folder, schema)
  expect(first.run('insert into notes (body) values (?)', '一')).toEqual({ changes: 1, id: 1 })
  first.close()

  // A plain `create table` fails on a table that exists, so a second start can't simply run the
  // schema again.
  const second = openDatabase(folder, schema)
  expect(second.one('select * from notes')).toEqual({ id: 1, body: '一' })
  second.close()
})

test('a newer schema adds to what is there, or is refused and changes nothing', () => {
  const added = `create table notes (id integer primary key, body text not null, place text not null default '-');
    create table tags (name text primary key);
    create index notes_by_place on notes (place);`
  const newer = openDatabase(folder, added)
  newer.run("insert into tags values ('a')")
  expect(newer.one('select * from notes')).toEqual({ id: 1, body: '一', place: '-' })
  newer.close()
  // In turn: another type, a required column without a default for the rows that exist, a new
  // unique constraint, and a key that is gone.
  for (const [from, to] of [
    ['body text', 'body integer'],
    ['place text', 'person text not null, place text'],
    ["default '-')", "default '-' unique)"],
    ['name text primary key', 'name text'],
  ] as const) {
    expect(() => openDatabase(folder, added.replace(from, to)), to).toThrow('npm run reset')
  }
  // Opens with the last accepted schema, which shows that the four refused ones left tables and
  // rows as they were.
  const same = openDatabase(folder, added)
  expect(same.all('select * from notes, tags')).toEqual([{ id: 1, body: '一', place: '-', name: 'a' }])
  same.close()
})

test.each(['', ' without rowid'])('a key may take in a new column, in a table%s', (kind) => {
  const before = `create table people (code text primary key);
    create table ticks (person text not null references people, grid text not null, primary key (person, grid))${kind};
    create index ticks_of_grid on ticks (grid);`
  const ticks = join(folder, `ticks${kind}`)
  const first = openDatabase(ticks, before)
  first.run("insert into people values ('a')")
  first.run("insert into ticks values ('a', 'g')")
  first.close()
  // SQLite can't alter a primary key in place. The checks that follow are for what a rebuilt table
  // could lose: its rows, its key, its references and its index.
  const wider = before
    .replace('grid text not null', "grid text not null, form text not null default ''")
    .replace('(person, grid)', '(person, grid, form)')
  const next = openDatabase(ticks, wider)
  next.run("insert into ticks values ('a', 'g', 'f')")
  expect(next.all('select form from ticks order by form')).toEqual([{ form: '' }, { form: 'f' }])
  expect(() => next.run("insert into ticks values ('a', 'g', 'f')")).toThrow('UNIQUE')
  expect(() => next.run("insert into ticks values ('b', 'g', 'f')")).toThrow('FOREIGN KEY')
  expect(next.one("select 1 from sqlite_master where name = 'ticks_of_grid'")).toBeDefined()
  next.close()
  // Rows that were two can't become one.
  expect(() => openDatabase(ticks, before)).toThrow('npm run reset')
})

test('a failed part of a transaction takes nothing else with it', () => {
  const db = openDatabase(join(folder, 'other'), schema)
  const add = (body: string) => db.run('insert into notes (body) values (?)', body)
  const fail = () => {
    add('lost')
    throw new Error('stop')
  }
  // The inner failure is caught inside the outer transaction, so only `lost` is undone, and what
  // came before and after it stays.
  db.transaction(() => {
    add('二')
    expect(() => db.transaction(fail)).toThrow('stop')
    add('三')
  })
  expect(() => db.transaction(fail)).toThrow('stop')
  expect(db.all('select body from notes')).toEqual([{ body: '二' }, { body: '三' }])
  // The file may not grow any more, and 10,000 characters of three bytes each don't fit. SQLite
  // may roll back the whole transaction by itself on this error, so undoing the inner part must
  // not hide the error behind another.
  db.script('pragma max_page_count = 1')
  expect(() => db.transaction(() => db.transaction(() => add('四'.repeat(10_000))))).toThrow('disk is full')
  db.close()
})

test('whoever meets the lock of another program fails or waits, and nothing that follows is lost', async () => {
  const place = join(folder, 'held')
  const db = openDatabase(place, schema)
  // A lock is reported after 10 ms instead of being waited for.
  db.script('pragma busy_timeout = 10')
  const other = new Database(databaseFile(place))
  const add = "insert into notes (body) values ('refused')"
  const writes = {
    run: () => db.run(add),
    one: () => db.one(`${add} returning id`),
    all: () => db.all(`${add} returning body`),
    transaction: () => db.transaction(() => db.run(add)),
    script: () => db.script(add),
    index: () => db.run('create index by_body on notes (body)'),
  }
  for (const [name, write] of Object.entries(writes)) {
    other.exec('begin exclusive')
    expect(write, name).toThrow('database is locked')
    // Reading still works while the other connection holds its lock, also right after a write has
    // failed.
    expect(db.one('select count(*) as n from notes')).toBeDefined()
    other.exec('rollback')
    // Noted under the name of the way that failed. If that failure had left a transaction open,
    // this row would be missing after the reopening at the end.
    db.run('insert into notes (body) values (?)', name)
  }
  // Both connections live on one thread, so a write that waited out this minute would keep the
  // `rollback` below from ever being reached in time. `whenFree` and `attempt` must therefore
  // return at once, and leave the timeout as they found it.
  db.script('pragma busy_timeout = 60000')
  other.exec('begin exclusive')
  const noted = whenFree(db, () => db.run(add))
  expect(db.attempt(() => db.run(add))).toBe(false)
  other.exec('rollback')
  await noted
  // Exactly one row: `whenFree` has written its own once, and `attempt` nothing.
  expect(db.run('delete from notes where body = ?', 'refused').changes).toBe(1)
  expect(db.one('pragma busy_timeout')).toEqual({ timeout: 60_000 })
  db.script('pragma busy_timeout = 10')
  // Closing under a foreign lock must not cost any rows either.
  other.exec('begin exclusive')
  db.close()
  other.close()
  const next = openDatabase(place, schema)
  expect(next.all('select body from notes order by id').map(({ body }) => body)).toEqual(Object.keys(writes))
  next.close()
})
