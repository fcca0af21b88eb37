import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { openDatabase } from './database'

const folder = mkdtempSync(join(tmpdir(), 'database-'))
const schema = 'create table notes (id integer primary key, body text not null)'

afterAll(() => rmSync(folder, { recursive: true }))

test('a second start keeps everything, another schema is refused', () => {
  const first = openDatabase(folder, schema)
  expect(first.run('insert into notes (body) values (?)', '一')).toEqual({ changes: 1, id: 1 })
  first.close()

  const second = openDatabase(folder, schema)
  expect(second.one('select * from notes')).toEqual({ id: 1, body: '一' })
  second.close()

  expect(() => openDatabase(folder, schema + ' ')).toThrow('npm run reset')
})

test('a failed part of a transaction takes nothing else with it', () => {
  const db = openDatabase(folder, schema)
  const add = (body: string) => db.run('insert into notes (body) values (?)', body)
  const fail = () => {
    add('lost')
    throw new Error('stop')
  }
  db.transaction(() => {
    add('二')
    expect(() => db.transaction(fail)).toThrow('stop')
    add('三')
  })
  expect(() => db.transaction(fail)).toThrow('stop')
  expect(db.all('select body from notes')).toEqual([{ body: '一' }, { body: '二' }, { body: '三' }])
  db.close()
})
