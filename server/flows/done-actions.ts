import type { Db } from '../core/database'
import { storeRow } from '../core/rows'

/** What another server was told of a record: it is told again only of another submission or content. */
export interface Action {
  record_key: string
  node: string
  /** The run's number: the other server knows the submission by it. */
  run: number
  /** The address, and what the record said. */
  told: string
}

export const isDone = (db: Db, { record_key, node, run, told }: Action): boolean =>
  db.has(
    'select 1 from flow_actions where record_key = ? and node = ? and run = ? and told = ?',
    record_key,
    node,
    run,
    told,
  )

export const noteDone = (db: Db, { record_key, node, run, told }: Action): void =>
  storeRow(db, 'flow_actions', { record_key, node }, { run, told })

/** Before another server hears a run's number, so that no other record gets it, whatever becomes of the answer. */
export const noteAsked = (db: Db, action: Action): void => noteDone(db, { ...action, told: '' })

/** A number for a new run. One that was undone leaves its own to its record, as other servers have been told of it. */
export function runNumber(db: Db, key: string): number {
  const number = db.value<number>(
    `select coalesce(
       (select max(run) from flow_actions where record_key = ? and run not in (select id from flow_runs)),
       1 + max(coalesce((select max(id) from flow_runs), 0), coalesce((select max(run) from flow_actions), 0))
     )`,
    key,
  )
  return number ?? 1
}
