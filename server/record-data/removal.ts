import type { Db } from '../core/database'

const tables = ['comments', 'record_marks', 'record_views', 'record_tags', 'file_keys', 'flow_actions']

/** What people left with a record goes with it. The log stays: it tells who deleted the record. */
export function removeRecordData(db: Db, key: string): void {
  db.run('delete from comment_likes where comment in (select id from comments where record_key = ?)', key)
  for (const table of tables) db.run(`delete from ${table} where record_key = ?`, key)
  db.run(
    "delete from reminders where instr(replace(address, '?', '&') || '&', ?) > 0",
    `&key=${encodeURIComponent(key)}&`,
  )
}
