import type { ServerAction, ServerMethod } from '../company/company'
import { tableOf } from '../company/model'
import { refuse } from '../core/operation'
import { quoteName } from '../core/quote-name'
import { allowedModel, mayRead } from '../rights/forms'

/** What forms and scripts of every company may have the server do. */
export const actions = new Map<string, ServerAction>(
  Object.entries({
    /** The key of the record that people know by this name, or nothing. */
    recordkey: {
      rights: 'user',
      run({ model: code = '', name = '' }, { db, user }) {
        const model = allowedModel(code, { db, user })
        const key = db.value(`select keyid from ${tableOf(model)} where ${quoteName(model.key)} = ?`, name)
        return key && mayRead(code, key, { db, user }) ? key : ''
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
