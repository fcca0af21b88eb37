import { readFileSync } from 'node:fs'
import type { Db } from '../core/database'
import { dayOf } from '../core/dates'

/** Made by the database itself: that takes a moment, rows sent one by one would take many. */
export function fillStockMoves(db: Db, now: Date): void {
  db.run(readFileSync(new URL('lists/stock.sql', import.meta.url), 'utf8'), dayOf(now))
  // Indexes are faster made over the finished rows.
  for (const column of ['ccode', 'ddate', 'cproduct', 'cwarehouse', 'iquantity', 'iamount']) {
    db.run(`create index stock_moves_${column} on stock_moves (${column})`)
  }
}
