import { say, shortWords, typed, type Words } from '../../common/sentence'
import { shortened } from '../../common/shortened'
import { tableOf, type DataModel } from '../company/model'
import type { Db } from '../core/database'
import { madeOnce, making } from '../core/made-once'
import { longestMessage, messagePieces, sendMessage, type Message } from '../core/messages'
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
import { workplaces } from '../core/sessions'
import { knownPeople } from '../flows/decisions'
import {
  allowedForm,
  allowedRecord,
  checkInUse,
  formsWithModel,
  isServed,
  mayOpen,
  mayRead,
  modelCodeOf,
  type Caller,
} from '../rights/forms'
import type { Form } from '../rights/stored-forms'

/** Somebody as a user in this company, if they may work there, or else in that of their department. */
function userOf(db: Db, code: string, company: string): User {
  const found = db.one<{ name: string; rights: string; workplace: string }>(
    `select p.name, rights, w.code as workplace from people p join ${workplaces} w on w.person = p.code
     where p.code = ? order by w.code <> ?, is_own desc`,
    code,
    company,
  )
  const { name = '', rights = '', workplace = '' } = found ?? {}
  return { code, name, rights: rights.split(',') as Right[], company: workplace }
}

const title = '转发'

/**
 * Sends people a message, each with an address that they can open, and gives the ids. Whoever has it by an earlier try gets
 * no second one, and what they have not read yet is replaced.
 */
function sendOnce(
  message: Words,
  readers: readonly Pick<Required<Message>, 'person' | 'address'>[],
  earlier: readonly number[],
  { db, user, now }: CallContext,
): number[] {
  const sentence = shortWords(message, longestMessage)
  const body = String(sentence)
  const placeOf = ({ person, address }: (typeof readers)[number]) => `${person} ${address}`
  const first = new Map(
    db
      .all<{ id: number; person: string; body: string; address: string }>(
        `select id, person, body, address from web_messages
         where id in (select value from json_each(?)) and (read = 0 or body = ?)`,
        JSON.stringify(earlier),
        body,
      )
      .map((message) => [placeOf(message), message]),
  )
  const others = readers.filter((reader) => first.get(placeOf(reader))?.body !== body)
  const size = others.reduce((sum, { address }) => sum + Buffer.byteLength(body + address), 0)
  countWritten(user.code, now, size, others.length)
  const sent = others.map((reader) => {
    const { id } = first.get(placeOf(reader)) ?? {}
    if (id === undefined) return sendMessage(db, now, { ...reader, title, body: sentence })
    const said = messagePieces(title, sentence)
    db.run('update web_messages set body = ?, said = ?, shown = 0 where id = ?', body, said, id)
    return id
  })
  return [...new Set([...earlier, ...sent])]
}

/** The form in which a reader of the message sees the record: the sender's, or else another one. */
function formFor(reader: Caller, sent: Form, model: DataModel, key: string): Form | undefined {
  const opens = (form: Form) =>
    isServed(form, reader) &&
    mayOpen(form, reader) &&
    // Pages without a data model read the record by scripts of their own.
    mayRead(model.code, key, reader, form.models.length ? { form, given: {} } : undefined)
  return [sent, ...formsWithModel(reader.db, model.code)].find(opens)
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
      const name =
        db.value(`select ${quoteName(model.key)} from ${tableOf(model)} where keyid = ?`, keyid) ??
        refuse(say`这张${model.title}已被删除`)
      const document = (form.models.includes(model.code) && form.title) || model.title
      const people = knownPeople(db, to)
      if (!people.length) refuse('请选择转发人')
      const readers = people.map((person) => {
        const reader = userOf(db, person, user.company)
        return { reader, opened: formFor({ db, user: reader }, form, model, keyid) }
      })
      // Forwarding gives no right, so its message would lead these people to a refusal.
      const barred = readers.filter(({ opened }) => !opened).map(({ reader }) => reader.name)
      if (barred.length) checkInUse(form)
      if (barred.length) refuse(say`${barred.map(typed)}没有查看这张${document}的权限，未转发`)
      const body = say`${typed(user.name)}转发了${say`${document} ${typed(shortened(name, 80))}`}：${typed(memo)}`
      const addressed = readers.map(({ reader, opened = form }) => ({
        person: reader.code,
        address: `#/show?${new URLSearchParams({ formid: opened.id, key: keyid }).toString()}`,
      }))
      madeOnce(tries, context, (made = '[]') =>
        JSON.stringify(sendOnce(body, addressed, JSON.parse(made) as number[], context)),
      )
    },
  ),
]
