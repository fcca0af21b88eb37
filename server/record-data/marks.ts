/*
 * Keeps favourites and likes in record_marks and visits in record_views, both found by a target
 * and a record key, and answers mostly with counts. Each operation runs checkTarget before it
 * reads or writes a row, and a new one must do the same. A mark is one row for a person and a
 * kind, while each visit adds a row. Operations that change something count again after writing,
 * so pages get the state of the table and not an echo of their wish.
 */
import type { Db } from '../core/database'
import { timeOf } from '../core/dates'
import { operation, refuse, text, unread, type CallContext, type Change } from '../core/operation'
import { countWritten } from '../core/quota'
import { insertRow } from '../core/rows'
import { checkTarget, targetFields } from './target'

type Place = readonly [target: string, key: string]
type Mark = 'favourite' | 'like'

/**
 * Takes two values, so the target and the key must come first in the values of each statement that
 * uses it.
 */
const place = 'target = ? and record_key = ?'

/**
 * The count is 0 or 1 for a person, because setMark looks for the row before it inserts one.
 */
const isFavourite = ({ db, user }: CallContext, of: Place) =>
  countOf(db, `record_marks where ${place} and kind = 'favourite' and person = ?`, ...of, user.code)
const likesOf = ({ db }: CallContext, of: Place) =>
  countOf(db, `record_marks where ${place} and kind = 'like'`, ...of)
const viewsOf = ({ db }: CallContext, of: Place) => countOf(db, `record_views where ${place}`, ...of)

/** Pages name the state that they want, "1" or "0". Whoever names none gets the other one. */
export const isOnAfterwards = (wanted: string, isOn: boolean): boolean => (wanted ? wanted === '1' : !isOn)
/** Without the wish, a second press would turn it back. */
export const turning = (wanted: string): Change => (wanted ? 'again' : 'once')

function countOf(db: Db, rows: string, ...values: string[]): { count: number } {
  // The rows text becomes part of the SQL as it stands, so whatever comes from a request belongs
  // in the values.
  return { count: db.value<number>(`select count(*) as count from ${rows}`, ...values) ?? 0 }
}

function setMark({ db, user, now }: CallContext, [target, key]: Place, kind: Mark): void {
  // This order fits the placeholders of both the select and the insert below.
  const mark = [target, key, kind, user.code]
  // Leaving here keeps a repeat from being counted as written, and from adding a second row that
  // would raise the number of likes.
  if (db.has(`select 1 from record_marks where ${place} and kind = ? and person = ?`, ...mark)) return
  countWritten(user.code, now, Buffer.byteLength(target + key))
  db.run('insert into record_marks (target, record_key, kind, person) values (?, ?, ?, ?)', ...mark)
}

/** The session names the user. */
const userFields = { usercode: unread, username: unread }

/** An operation on what is kept for a record. */
function markOperation(name: string, answer: (context: CallContext, of: Place) => unknown, changes?: Change) {
  return operation(
    name,
    { fields: { ...targetFields, ...userFields }, right: 'user', changes },
    ({ target, keyid }, context) => {
      checkTarget(target, keyid, context)
      return answer(context, [target, keyid])
    },
  )
}

export const markOperations = [
  markOperation('sysrun_getmystore', isFavourite),
  operation(
    'sysrun_savemystore',
    {
      fields: { ...targetFields, ...userFields, count: text },
      right: 'user',
      // The field count carries a wish and not a number: "1" sets the mark, other text clears it,
      // and an empty one turns it.
      changes: ({ count }: { count: string }) => turning(count),
    },
    ({ target, keyid, count: wanted }, context) => {
      const { db, user } = context
      const of = [target, keyid] as const
      checkTarget(target, keyid, context)
      // With no wish and a mark already there, isOnAfterwards('', true) is false, so the row is
      // deleted and the answer is 0.
      if (isOnAfterwards(wanted, isFavourite(context, of).count > 0)) setMark(context, of, 'favourite')
      else
        db.run(
          `delete from record_marks where ${place} and kind = 'favourite' and person = ?`,
          ...of,
          user.code,
        )
      return isFavourite(context, of)
    },
  ),
  markOperation('sysrun_supportcount', likesOf),
  markOperation(
    'sysrun_support',
    (context, of) => {
      setMark(context, of, 'like')
      return likesOf(context, of)
    },
    'again',
  ),
  markOperation('sysrun_getcount', viewsOf),
  markOperation('sysrun_getcountperson', ({ db, user }, of) =>
    // Visits are never deleted, and some pages have been everybody's for years.
    db.queries.read(user, {
      text: `select person as cusercode, name as cusername, max(time) as ddate
       from record_views join people on code = person where ${place} group by person order by ddate desc`,
      values: [...of],
    }),
  ),
  operation(
    'sysrun_savecount',
    {
      fields: { ...targetFields, ...userFields, logtype: text, count: unread },
      right: 'user',
      changes: 'once',
    },
    ({ target, keyid, logtype }, context) => {
      const { db, user, now } = context
      checkTarget(target, keyid, { db, user })
      if (logtype !== 'write' && logtype !== 'count') refuse('计数方式无效')
      countWritten(user.code, now, Buffer.byteLength(target + keyid))
      // A visit of the kind "count" has no person. viewsOf still counts it, but the join with
      // people in sysrun_getcountperson leaves it out.
      const person = logtype === 'write' ? user.code : null
      insertRow(db, 'record_views', { target, record_key: keyid, person, time: timeOf(now) })
      return viewsOf(context, [target, keyid])
    },
  ),
]
