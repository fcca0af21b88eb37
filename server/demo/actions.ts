import type { ServerAction, ServerMethod } from '../company/company'
import { tableOf } from '../company/model'
import { refuse } from '../core/operation'
import { allowedModel, mayRead } from '../rights/forms'

/** What forms and scripts may have the server do. */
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
        if (!found) return refuse(`客户[${customer}]不存在`)
        return { credit: found.icredit, allowed: numberOf(amount, 'amount') <= found.icredit }
      },
    },

    /** The key of the record that people know by this name, or nothing. */
    recordkey: {
      rights: 'user',
      run({ model: code = '', name = '' }, { db, user }) {
        const model = allowedModel(code, { db, user })
        const found = db.one<{ keyid: string }>(
          `select keyid from ${tableOf(model)} where "${model.key}" = ?`,
          name,
        )
        return found && mayRead(code, found.keyid, { db, user }) ? found.keyid : ''
      },
    },

    /** Marks one of the user's messages as read, or all that have arrived. */
    readmessages: {
      rights: 'user',
      run({ id = '' }, { db, user }) {
        db.run(
          `update web_messages set read = 1, shown = 1
           where person = ? and read = 0 and created > '' ${id ? 'and id = ?' : ''}`,
          user.code,
          ...(id ? [Number(id)] : []),
        )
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

export const methods = new Map<string, ServerMethod>(
  Object.entries({
    'Calendar.WorkingDays': {
      title: '工作日天数',
      parameters: "'2026-01-01,2026-01-31'",
      description: '返回两个日期之间（含首尾）周一至周五的天数',
      run(para: string) {
        const [from = NaN, to = NaN] = para.split(',').map((day) => Date.parse(`${day.trim()}T00:00:00Z`))
        const days = (to - from) / 86_400_000 + 1
        if (!(days >= 0 && days <= 36_600)) return refuse('日期范围无效')
        return Array.from({ length: days }, (_, day) => new Date(from + day * 86_400_000).getUTCDay()).filter(
          (weekday) => weekday !== 0 && weekday !== 6,
        ).length
      },
    },
  }),
)

function numberOf(value: string, name: string): number {
  const number = Number(value || NaN)
  return Number.isFinite(number) ? number : refuse(`参数 ${name} 必须是数字`)
}
