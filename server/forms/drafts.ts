import { randomUUID } from 'node:crypto'
import dayjs from 'dayjs'
import type { Draft } from '../../common/wire/form'
import { recordLimit } from '../company/model'
import type { Db } from '../core/database'
import { shortText } from '../core/long-json'
import { operation, record, refuse, required, text, type Field } from '../core/operation'
import { mapInPieces } from '../core/pace'
import { checkQuota, megabyte, type Quota } from '../core/quota'
import { allowedForm } from '../rights/forms'

/** In megabytes. A draft is written in one go, while everybody else waits. */
export const largestDraft = 10

export const quota: Quota = {
  title: '您在这张表单的暂存数据',
  column: 'content',
  most: 500,
  megabytes: 40,
  advice: '请先删除不用的暂存数据',
}

export const allDrafts: Quota = { ...quota, title: '您的暂存数据', most: 2000, megabytes: 200 }

/** A record as JSON text. A long one is strict JSON already, and writing it anew would keep others waiting. */
const recordText: Field<string> = async (value, name) => {
  if (Buffer.byteLength(value) > largestDraft * megabyte)
    refuse(`暂存内容超过 ${largestDraft} MB，请直接保存单据`)
  const data = await record(value, name)
  return value.length > shortText ? value : JSON.stringify(data)
}

/** A person's drafts of a form, the newest first. */
async function draftsOf(db: Db, person: string, form: string): Promise<Draft[]> {
  const ids = db.all<{ id: string }>(
    'select id from drafts where person = ? and form = ? order by changed desc',
    person,
    form,
  )
  const found = await mapInPieces(ids, ({ id }) =>
    db.all<{ id: string; content: string; changed: string }>(
      'select id, content, changed from drafts where id = ?',
      id,
    ),
  )
  return found.flat().map(({ id, content, changed }) => ({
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
      changes: 'sets',
      bodyLimit: recordLimit,
    },
    ({ vo, formid, keyid, data: content }, { db, user, now }) => {
      allowedForm(formid, { db, user })
      const isKnown = db.one(
        'select 1 from drafts where id = ? and person = ? and form = ?',
        keyid,
        user.code,
        formid,
      )
      const id = isKnown ? keyid : randomUUID()
      checkQuota(db, quota, content, {
        text: 'drafts where person = ? and form = ? and id <> ?',
        values: [user.code, formid, id],
      })
      checkQuota(db, allDrafts, content, {
        text: 'drafts where person = ? and id <> ?',
        values: [user.code, id],
      })
      db.run(
        'insert or replace into drafts (id, person, form, model, content, changed) values (?, ?, ?, ?, ?, ?)',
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
    { fields: { keyid: required }, right: 'user', changes: 'sets' },
    ({ keyid }, { db, user }) =>
      draftsOf(db, user.code, dropDraft(db, user.code, keyid) ?? refuse('暂存数据已不存在')),
  ),
]
