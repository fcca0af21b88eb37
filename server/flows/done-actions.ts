import type { Db } from '../core/database'

/** What another server was told of a record: it is told again only of another submission or content. */
export interface Action {
  record_key: string
  node: string
  /** The run's number: the other server knows the submission by it. */
  run: number
  /** See `World.content`. */
  content: string
}

export const isDone = (db: Db, { record_key, node, run, content }: Action): boolean =>
  db.one(
    'select 1 from flow_actions where record_key = ? and node = ? and run = ? and content = ?',
    record_key,
    node,
    run,
    content,
  ) !== undefined

export function noteDone(db: Db, { record_key, node, run, content }: Action): void {
  db.run(
    'insert or replace into flow_actions (record_key, node, run, content) values (?, ?, ?, ?)',
    record_key,
    node,
    run,
    content,
  )
}

export function forget(db: Db, { record_key, node }: Action): void {
  db.run('delete from flow_actions where record_key = ? and node = ?', record_key, node)
}

/** What was done for a record holds for what a component has made of it, too. */
export function carryOver(db: Db, key: string, before: string, now: string): void {
  db.run('update flow_actions set content = ? where record_key = ? and content = ?', now, key, before)
}

/** A number for a new run. One that was undone leaves its own to its record, as other servers have been told of it. */
export function runNumber(db: Db, key: string): number {
  const found = db.one<{ number: number }>(
    `select coalesce(
       (select max(run) from flow_actions where record_key = ? and run not in (select id from flow_runs)),
       1 + max(coalesce((select max(id) from flow_runs), 0), coalesce((select max(run) from flow_actions), 0))
     ) as number`,
    key,
  )
  return found?.number ?? 1
}
