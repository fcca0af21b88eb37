import { shortened } from '../../common/shortened'
import { tableOf } from '../company/model'
import type { Db } from '../core/database'
import { sendMessage } from '../core/messages'
import {
  commaList,
  operation,
  refuse,
  required,
  requiredRemark,
  text,
  type Right,
  type User,
} from '../core/operation'
import { quoteName } from '../core/quote-name'
import { countWritten } from '../core/quota'
import { knownPeople } from '../flows/decisions'
import { allowedForm, allowedRecord, mayOpen, mayRead, modelCodeOf } from '../rights/forms'

function userOf(db: Db, code: string, company: string): User {
  const { name = '', rights = '' } =
    db.one<{ name: string; rights: string }>('select name, rights from people where code = ?', code) ?? {}
  return { code, name, rights: rights.split(',') as Right[], company }
}

export const forwardingOperations = [
  operation(
    'sysrun_savecirculate',
    {
      fields: { to: commaList, formid: required, keyid: required, vo: text, memo: requiredRemark },
      right: 'user',
      changes: 'adds',
    },
    ({ to, formid, keyid, vo, memo }, { db, user, now }) => {
      const form = allowedForm(formid, { db, user })
      const model = allowedRecord(vo || modelCodeOf(form), keyid, { db, user })
      const { name } =
        db.one<{ name: string }>(
          `select ${quoteName(model.key)} as name from ${tableOf(model)} where keyid = ?`,
          keyid,
        ) ?? refuse(`这张${model.title}已被删除`)
      const people = knownPeople(db, to)
      if (!people.length) refuse('请选择转发人')
      // Forwarding gives no right, so its message would lead these people to a refusal.
      const barred = people
        .map((person) => ({ db, user: userOf(db, person, user.company) }))
        .filter((reader) => !mayOpen(form, reader) || !mayRead(model.code, keyid, reader))
        .map((reader) => reader.user.name)
      if (barred.length) refuse(`${barred.join('、')}没有查看这张${model.title}的权限，未转发`)
      const address = `#/show?${new URLSearchParams({ formid, key: keyid }).toString()}`
      const body = `${user.name}转发了${model.title} ${shortened(name, 80)}：${memo}`
      countWritten(user.code, now, Buffer.byteLength(body + address) * people.length, people.length)
      db.transaction(() => {
        for (const person of people) sendMessage(db, now, { person, title: '转发', body, address })
      })
    },
  ),
]
