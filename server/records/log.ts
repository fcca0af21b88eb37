import type { Db } from '../core/database'
import { timeOf } from '../core/dates'
import { operation, required } from '../core/operation'
import { megabyte } from '../core/quota'
import { allowedRecord } from '../rights/forms'

export interface Action {
  model: string
  key: string
  kind: 'add' | 'edit' | 'view' | 'flow'
  text: string
  person: string
  now: Date
}

/** As clients read it. Those of approvals have no more than time and text. */
interface LogLine {
  ddate: string
  cmemo: string
  ctype?: Action['kind']
  copercode?: string
  model?: string
}

const logs = {
  record_log: { owner: 'record_key', columns: ', kind as ctype, person as copercode, model' },
  flow_log: { owner: 'run', columns: '' },
}

/** How much of a log people read: its lines stay for good, so there is no end to them. */
export const shownLog = { most: 1000, megabytes: 1 }

/** The newest lines of a record's or an approval's log, the latest first. Where others are left out, the last one says so. */
export function newestLines(db: Db, log: keyof typeof logs, key: string | number): LogLine[] {
  const { owner, columns } = logs[log]
  const lines = db.all<LogLine & { earlier: number }>(
    `select time as ddate, text as cmemo${columns},
       exists (select 1 from ${log} e where e.${owner} = l.${owner} and e.id < l.id) as earlier
     from (select id, size, sum(size) over (order by id desc) as total
           from (select id, octet_length(text) as size from ${log} where ${owner} = ? order by id desc limit ?))
     join ${log} l using (id) where total - size < ? order by id desc`,
    key,
    shownLog.most,
    shownLog.megabytes * megabyte,
  )
  const oldest = lines.at(-1)
  return oldest?.earlier ? [...lines, { ddate: oldest.ddate, cmemo: '在此之前的日志没有显示' }] : lines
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

/** Forms read their record again after each change; only the first look counts. */
export function noteView(db: Db, model: string, key: string, person: string, now: Date): void {
  const last = lastAction(db, key)
  if (last?.person !== person) noteAction(db, { model, key, kind: 'view', text: '查看', person, now })
}

export const logOperations = [
  operation('sysrun_volog', { fields: { keyid: required }, right: 'user' }, ({ keyid }, { db, user }) => {
    const lines = newestLines(db, 'record_log', keyid)
    for (const model of new Set(lines.flatMap(({ model }) => model ?? [])))
      allowedRecord(model, keyid, { db, user })
    return lines.map(({ ddate, cmemo, ctype, copercode }) => ({ ddate, cmemo, ctype, copercode }))
  }),
]
