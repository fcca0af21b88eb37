import type { Words } from '../../common/sentence'
import type { Db } from '../core/database'
import { dayOf, timeOf } from '../core/dates'
import { operation, reply, required } from '../core/operation'
import { personName } from '../core/person-name'
import { megabyte } from '../core/quota'
import { insertRow } from '../core/rows'
import { piecesOf, takeSaid } from '../core/said'
import { allowedRecord } from '../rights/forms'

interface Action {
  model: string
  key: string
  kind: 'add' | 'edit' | 'view' | 'flow'
  text: Words
  person: string
  now: Date
  /** What the record was imported from. */
  source?: string
}

/** As clients read it. Those of approvals have no more than time and text. */
interface LogLine {
  ddate: string
  cmemo: string
  /** The same in pieces. */
  said?: string
  ctype?: Action['kind']
  copercode?: string
  model?: string
}

const logs = {
  record_log: {
    owner: 'record_key',
    columns: ', kind as ctype, person as copercode, model',
    isLook: "kind = 'view'",
  },
  flow_log: { owner: 'run', columns: '', isLook: 'false' },
}

/** How much of a log people read: its lines stay for good, so there is no end to them. */
export const shownLog = { most: 1000, megabytes: 1 }

/**
 * The newest lines of a record's or an approval's log, the latest first. Looks get the room that changes leave. Where
 * lines are left out, the last one says so.
 */
export function newestLines(db: Db, log: keyof typeof logs, key: string | number): LogLine[] {
  const { owner, columns, isLook } = logs[log]
  const lines = db.all<LogLine & { written: number }>(
    `select time as ddate, text as cmemo, said${columns}, written
     from (select id, written, size, sum(size) over (order by is_look, id desc) as total
           from (select id, octet_length(text) as size, ${isLook} as is_look, count(*) over () as written
                 from ${log} where ${owner} = ? order by is_look, id desc limit ?))
     join ${log} using (id) where total - size < ? order by id desc`,
    key,
    shownLog.most,
    shownLog.megabytes * megabyte,
  )
  const oldest = lines.at(-1)
  const isWhole = !oldest || oldest.written === lines.length
  return isWhole ? lines : [...lines, { ddate: oldest.ddate, cmemo: '部分较早的日志没有显示' }]
}

export function noteAction(db: Db, { model, key, kind, text, person, now, source = '' }: Action): void {
  const written = { time: timeOf(now), text: String(text), said: piecesOf(text) }
  insertRow(db, 'record_log', { model, record_key: key, kind, person, source, ...written })
}

/** Who has done something with a record last, and what. */
export const lastAction = (db: Db, key: string) =>
  db.one<{ person: string; text: string }>(
    'select person, text from record_log where record_key = ? order by id desc limit 1',
    key,
  )

/** Forms read their record again and again: what counts is each person's first look after a change, and of a day. */
export function noteView(db: Db, model: string, key: string, person: string, now: Date): void {
  const last = db.one<{ person: string; time: string }>(
    `select person, time from record_log where record_key = ? and (person = ? or kind <> 'view')
     order by id desc limit 1`,
    key,
    person,
  )
  const isKnown = last?.person === person && last.time.startsWith(dayOf(now))
  if (!isKnown) noteAction(db, { model, key, kind: 'view', text: '查看', person, now })
}

export const logOperations = [
  operation('sysrun_volog', { fields: { keyid: required }, right: 'user' }, ({ keyid }, { db, user }) => {
    const lines = newestLines(db, 'record_log', keyid)
    for (const model of new Set(lines.flatMap(({ model }) => model ?? [])))
      allowedRecord(model, keyid, { db, user })
    const said = takeSaid(lines)
    const people = new Map(lines.map(({ copercode = '' }) => [copercode, '']))
    for (const code of people.keys()) people.set(code, personName(db, code))
    return reply({
      result: lines.map(({ ddate, cmemo, ctype, copercode = '' }) => ({
        ddate,
        cmemo,
        ctype,
        copercode,
        copername: people.get(copercode),
      })),
      said,
    })
  }),
]
