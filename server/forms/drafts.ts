import { randomUUID } from 'node:crypto'
import dayjs from 'dayjs'
import type { Draft } from '../../common/wire/form'
import type { Db } from '../core/database'
import { shortText } from '../core/long-json'
import { operation, record, refuse, required, text, type Field } from '../core/operation'
import { recordLimit } from '../records/model'
import { allowedForm } from './forms'

/** A record as JSON text. A long one is strict JSON already, and writing it anew would keep others waiting. */
const recordText: Field<string> = async (value, name) => {
  const data = await record(value, name)
  return value.length > shortText ? value : JSON.stringify(data)
}

/** A person's drafts of a form, the newest first. */
function draftsOf(db: Db, person: string, form: string): Draft[] {
  const found = db.all<{ id: string; content: string; changed: string }>(
    'select id, content, changed from drafts where person = ? and form = ? order by changed desc',
    person,
    form,
  )
  return found.map(({ id, content, changed }) => ({
    id,
    cdata: content,
    ddate: dayjs(changed).format('YYYY/MM/DD HH:mm:ss'),
    cformid: form,
  }))
}

/** Removes one draft and tells the form that it was for. */
export function dropDraft(db: Db, person: string, id: string): string | undefined {
  return db.one<{ form: string }>('delete from drafts where id = ? and person = ? returning form', id, person)
    ?.form
}

export const draftOperations = [
  operation(
    'sysrun_savetempdata',
    {
      fields: { vo: text, formid: required, keyid: text, data: recordText },
      right: 'user',
      bodyLimit: recordLimit,
    },
    ({ vo, formid, keyid, data: content }, { db, user, now }) => {
      allowedForm(formid, { db, user })
      const { changes } = db.run(
        'update drafts set content = ?, changed = ? where id = ? and person = ? and form = ?',
        content,
        now.toISOString(),
        keyid,
        user.code,
        formid,
      )
      if (changes) return keyid
      const id = randomUUID()
      db.run(
        'insert into drafts (id, person, form, model, content, changed) values (?, ?, ?, ?, ?, ?)',
        id,
        user.code,
        formid,
        vo,
        content,
        now.toISOString(),
      )
      return id
    },
  ),
  operation(
    'sysrun_loadtempdata',
    { fields: { vo: text, formid: required }, right: 'user' },
    ({ formid }, { db, user }) => draftsOf(db, user.code, formid),
  ),
  operation(
    'sysrun_deletetempdata',
    { fields: { keyid: required }, right: 'user' },
    ({ keyid }, { db, user }) =>
      draftsOf(db, user.code, dropDraft(db, user.code, keyid) ?? refuse('暂存数据已不存在')),
  ),
]
