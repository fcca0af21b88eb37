import type { Db } from '../core/database'
import { timeOf } from '../core/dates'
import { operation, required } from '../core/operation'
import { allowedRecord } from '../rights/forms'

export interface Action {
  model: string
  key: string
  kind: 'add' | 'edit' | 'view' | 'flow'
  text: string
  person: string
  now: Date
}

interface LogRow {
  model: string
  ddate: string
  cmemo: string
  ctype: Action['kind']
  copercode: string
}

export function noteAction(db: Db, { model, key, kind, text, person, now }: Action): void {
  db.run(
    'insert into record_log (model, record_key, time, kind, text, person) values (?, ?, ?, ?, ?, ?)',
    model,
    key,
    timeOf(now),
    kind,
    text,
    person,
  )
}

/** Who has done something with a record last, and what. */
export const lastAction = (db: Db, key: string) =>
  db.one<{ person: string; text: string }>(
    'select person, text from record_log where record_key = ? order by id desc limit 1',
    key,
  )

/** Whether somebody has opened or changed a record. The log outlives it. */
export const hasSeen = (db: Db, key: string, person: string): boolean =>
  db.one('select 1 from record_log where record_key = ? and person = ? limit 1', key, person) !== undefined

/** Forms read their record again after each change; only the first look counts. */
export function noteView(db: Db, model: string, key: string, person: string, now: Date): void {
  const last = lastAction(db, key)
  if (last?.person !== person) noteAction(db, { model, key, kind: 'view', text: '查看', person, now })
}

export const logOperations = [
  operation('sysrun_volog', { fields: { keyid: required }, right: 'user' }, ({ keyid }, { db, user }) => {
    const rows = db.all<LogRow>(
      `select model, time as ddate, text as cmemo, kind as ctype, person as copercode
       from record_log where record_key = ? order by id desc`,
      keyid,
    )
    for (const model of new Set(rows.map((row) => row.model))) allowedRecord(model, keyid, { db, user })
    return rows.map(({ ddate, cmemo, ctype, copercode }) => ({ ddate, cmemo, ctype, copercode }))
  }),
]
