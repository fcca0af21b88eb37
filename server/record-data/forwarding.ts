import { shortened } from '../../common/shortened'
import { tableOf } from '../company/model'
import type { Db } from '../core/database'
import { madeOnce, making } from '../core/made-once'
import { longestMessage, sendMessage, type Message } from '../core/messages'
import {
  commaList,
  operation,
  refuse,
  required,
  requiredRemark,
  text,
  type CallContext,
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

/**
 * Sends a message to people and gives the ids. Whoever has it by an earlier try gets no second one, and what they have
 * not read yet is replaced.
 */
function sendOnce(
  people: readonly string[],
  { title, body, address }: Required<Omit<Message, 'person'>>,
  earlier: readonly number[],
  { db, user, now }: CallContext,
): number[] {
  const first = new Map(
    db
      .all<{ id: number; person: string; body: string }>(
        `select id, person, body from web_messages
         where id in (select value from json_each(?)) and address = ? and (read = 0 or body = ?)`,
        JSON.stringify(earlier),
        address,
        body,
      )
      .map((message) => [message.person, message]),
  )
  const others = people.filter((person) => first.get(person)?.body !== body)
  countWritten(user.code, now, Buffer.byteLength(body + address) * others.length, others.length)
  const sent = others.map((person) => {
    const { id } = first.get(person) ?? {}
    if (id === undefined) return sendMessage(db, now, { person, title, body, address })
    db.run('update web_messages set body = ?, shown = 0 where id = ?', body, id)
    return id
  })
  return [...new Set([...earlier, ...sent])]
}

export const forwardingOperations = [
  operation(
    'sysrun_savecirculate',
    {
      fields: { to: commaList, formid: required, keyid: required, vo: text, memo: requiredRemark, ...making },
      right: 'user',
      changes: 'once',
    },
    ({ to, formid, keyid, vo, memo, ...tries }, context) => {
      const { db, user } = context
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
      const text = `${user.name}转发了${model.title} ${shortened(name, 80)}：${memo}`
      const message = { title: '转发', body: shortened(text, longestMessage), address }
      madeOnce(tries, context, (made = '[]') =>
        JSON.stringify(sendOnce(people, message, JSON.parse(made) as number[], context)),
      )
    },
  ),
]
