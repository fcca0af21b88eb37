/*
 * Prepares the database of the company, then reads and changes it while courses run. Opening
 * publishes the flow for orders and copies the tables that courses change into temporary ones,
 * from which `reset` restores them. Those copies belong to the connection held here, so they last
 * until `close`.
 */
import { findModel, openCompany } from '../../server/company/company'
import { publishFlow } from '../../server/flows/runs'
import { companyIn } from '../../server/setup/company-in'
import { takeCompany } from '../../server/setup/prepare'
import { flow } from './company'
import type { Order } from './model'

/** What courses change. */
const changing = /^(vo_|vb_|flow_|task_|record_|drafts$|answers$)/

/** What is stored of a company, in the data folder of a server that has not started yet. */
export function openRecords(data: string, folder: string) {
  const db = openCompany(data, companyIn(folder))
  takeCompany(db, new Date(), 0)
  // Has to happen before the tables are copied, as `reset` returns to exactly what the copies
  // hold.
  publishFlow(db, findModel(db, 'order'), flow, new Date())
  const tables = db
    .all<{ name: string }>("select name from sqlite_master where type = 'table'")
    .flatMap(({ name }) => (changing.test(name) ? name : []))
  for (const name of tables) db.script(`create temp table "start_${name}" as select * from main."${name}"`)

  return {
    close: () => db.close(),
    /** By their keys. */
    orders(): Map<string, Order> {
      const lines = db.all('select * from vb_lines order by line_sortno, linekey')
      const linesOf = (head: Record<string, unknown>) => lines.filter(({ headid }) => headid === head.keyid)
      const heads = db.all('select * from vo_order')
      return new Map(heads.map((head) => [String(head.keyid), { head, lines: linesOf(head) }]))
    },
    // `vo_product` is among the tables that are put back, so a new price lasts until the next
    // `reset`.
    setPrice: (product: string, price: number) =>
      void db.run('update vo_product set price = ? where code = ?', price, product),
    /** As they were in the beginning. */
    reset: () =>
      db.transaction(() => {
        // Tables are emptied and filled without regard to which refers to which, so foreign keys
        // are checked at the commit. SQLite drops this setting with each transaction, hence it is
        // made inside.
        db.script('pragma defer_foreign_keys = on')
        // All tables are emptied before the first is filled; otherwise a later delete could
        // cascade into rows that are already back.
        for (const name of tables) db.script(`delete from main."${name}"`)
        for (const name of tables) db.script(`insert into main."${name}" select * from temp."start_${name}"`)
      }),
  }
}
