import type { Db } from '../core/database'
import type { Run } from './runs'

/** What an automatic node does for a record: once, as long as nobody submits the record again or changes it. */
export interface Action {
  record_key: string
  node: string
  /** Counts the record's submissions. When one is undone, its run's number may go to another record. */
  submission: number
  /** See `World.content`. */
  content: string
}

export function actionOf(db: Db, { model, record_key }: Run, node: string, content: string): Action {
  const { submission = 0 } =
    db.one<{ submission: number }>(
      'select count(*) as submission from flow_runs where model = ? and record_key = ?',
      model,
      record_key,
    ) ?? {}
  return { record_key, node, submission, content }
}

export const isDone = (db: Db, { record_key, node, submission, content }: Action): boolean =>
  db.one(
    'select 1 from flow_actions where record_key = ? and node = ? and submission = ? and content = ?',
    record_key,
    node,
    submission,
    content,
  ) !== undefined

export function noteDone(db: Db, { record_key, node, submission, content }: Action): void {
  db.run(
    'insert or replace into flow_actions (record_key, node, submission, content) values (?, ?, ?, ?)',
    record_key,
    node,
    submission,
    content,
  )
}

export function forget(db: Db, { record_key, node }: Action): void {
  db.run('delete from flow_actions where record_key = ? and node = ?', record_key, node)
}

/** What was done for a record holds for what a component has made of it, too. */
export function carryOver(db: Db, { record_key, content }: Action, changed: string): void {
  db.run(
    'update flow_actions set content = ? where record_key = ? and content = ?',
    changed,
    record_key,
    content,
  )
}
