import type { Db } from '../core/database'
import { timeOf } from '../core/dates'
import { operation, refuse, text } from '../core/operation'
import { checkTarget, targetFields } from './target'

type Place = readonly [target: string, key: string]
type Mark = 'favourite' | 'like'

const place = 'target = ? and record_key = ?'

const isFavourite = (db: Db, of: Place, person: string) =>
  countOf(db, `record_marks where ${place} and kind = 'favourite' and person = ?`, ...of, person)
const likesOf = (db: Db, of: Place) => countOf(db, `record_marks where ${place} and kind = 'like'`, ...of)
const viewsOf = (db: Db, of: Place) => countOf(db, `record_views where ${place}`, ...of)

function countOf(db: Db, rows: string, ...values: string[]): { count: number } {
  return { count: db.one<{ count: number }>(`select count(*) as count from ${rows}`, ...values)?.count ?? 0 }
}

function setMark(db: Db, [target, key]: Place, kind: Mark, person: string): boolean {
  return (
    db.run(
      'insert or ignore into record_marks (target, record_key, kind, person) values (?, ?, ?, ?)',
      target,
      key,
      kind,
      person,
    ).changes > 0
  )
}

/** An operation on what is kept for a record. */
function markOperation(name: string, answer: (db: Db, of: Place, person: string) => unknown) {
  return operation(name, { fields: targetFields, right: 'user' }, ({ target, keyid }, { db, user }) => {
    checkTarget(target, keyid, { db, user })
    return answer(db, [target, keyid], user.code)
  })
}

export const markOperations = [
  markOperation('sysrun_getmystore', isFavourite),
  markOperation('sysrun_savemystore', (db, of, person) => {
    if (!setMark(db, of, 'favourite', person)) {
      db.run(`delete from record_marks where ${place} and kind = 'favourite' and person = ?`, ...of, person)
    }
    return isFavourite(db, of, person)
  }),
  markOperation('sysrun_supportcount', likesOf),
  markOperation('sysrun_support', (db, of, person) => {
    setMark(db, of, 'like', person)
    return likesOf(db, of)
  }),
  markOperation('sysrun_getcount', viewsOf),
  markOperation('sysrun_getcountperson', (db, of) =>
    db.all(
      `select person as cusercode, name as cusername, max(time) as ddate from record_views join people on code = person
       where ${place} group by person order by ddate desc`,
      ...of,
    ),
  ),
  operation(
    'sysrun_savecount',
    { fields: { ...targetFields, logtype: text }, right: 'user' },
    ({ target, keyid, logtype }, { db, user, now }) => {
      checkTarget(target, keyid, { db, user })
      if (logtype !== 'write' && logtype !== 'count') refuse('计数方式无效')
      db.run(
        'insert into record_views (target, record_key, person, time) values (?, ?, ?, ?)',
        target,
        keyid,
        logtype === 'write' ? user.code : null,
        timeOf(now),
      )
      return viewsOf(db, [target, keyid])
    },
  ),
]
