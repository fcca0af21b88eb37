/*
 * Refuses a flow step when an order's total is above its customer's credit.
 */
import { say, typed } from '../../common/sentence'
import type { Company } from '../company/company'
import { refuse } from '../core/operation'

export const flowComponents: Company['flowComponents'] = new Map([
  [
    'Trade.Sales/Trade.Sales.CreditCheck',
    ({ db, key }) => {
      // A total equal to the credit gives no row and passes, as does a key without an order.
      const found = db.one<{ name: string }>(
        `select c.cname as name from vo_order o join vo_customer c on c.ccode = o.ccustomer
         where o.keyid = ? and o.itotal > c.icredit`,
        key,
      )
      if (found) refuse(say`${typed(found.name)}的信用额度不足`)
    },
  ],
])
