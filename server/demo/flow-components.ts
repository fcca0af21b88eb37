import type { Db } from '../core/database'
import { refuse } from '../core/operation'

export interface FlowComponentCall {
  db: Db
  model: string
  key: string
  now: Date
}

/** What automatic nodes of approval flows may have the server do, by assembly and class. A refusal stops the flow. */
export const flowComponents = new Map<string, (call: FlowComponentCall) => void>([
  [
    'Trade.Sales/Trade.Sales.CreditCheck',
    ({ db, key }) => {
      const found = db.one<{ name: string }>(
        `select c.cname as name from vo_order o join vo_customer c on c.ccode = o.ccustomer
         where o.keyid = ? and o.itotal > c.icredit`,
        key,
      )
      if (found) refuse(`${found.name}的信用额度不足`)
    },
  ],
])
