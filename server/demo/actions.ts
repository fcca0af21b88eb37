import { say, typed } from '../../common/sentence'
import type { ServerAction } from '../company/company'
import { refuse } from '../core/operation'

/** What the server does for forms of the demo company alone. */
export const actions = new Map<string, ServerAction>(
  Object.entries({
    /** Whether an order of this amount stays within the customer's credit. */
    creditcheck: {
      rights: { form: 'customer' },
      run({ customer = '', amount = '' }, { db }) {
        const found = db.one<{ icredit: number }>(
          'select icredit from vo_customer where ccode = ?',
          customer.trim(),
        )
        if (!found) return refuse(say`客户[${typed(customer)}]不存在`)
        return { credit: found.icredit, allowed: numberOf(amount, 'amount') <= found.icredit }
      },
    },

    /** The price after the discount of the customer's level. */
    saleprice: {
      rights: { form: 'order' },
      forTasks: true,
      run({ customer = '', product = '' }, { db }) {
        const found = db.one<{ iprice: number; clevel: string }>(
          'select iprice, clevel from vo_product, vo_customer where vo_product.ccode = ? and vo_customer.ccode = ?',
          product.trim(),
          customer.trim(),
        )
        if (!found) return refuse('客户或商品不存在')
        const discount = { A: 0.9, B: 0.95 }[found.clevel] ?? 1
        return { price: Math.round(found.iprice * discount * 100) / 100, discount }
      },
    },
  } satisfies Record<string, ServerAction>),
)

function numberOf(value: string, name: string): number {
  const number = Number(value || NaN)
  return Number.isFinite(number) ? number : refuse(say`参数 ${name} 必须是数字`)
}
