import { randomUUID } from 'node:crypto'
import dayjs from 'dayjs'
import { say } from '../../common/sentence'
import { draftGone, type Draft } from '../../common/wire/form'
import { recordLimit } from '../company/model'
import type { Db } from '../core/database'
import { shortText } from '../core/long-json'
import { madeOnce, making } from '../core/made-once'
import {
  operation,
  record,
  refuse,
  remark,
  required,
  text,
  type CallContext,
  type Field,
  type ValuesOf,
} from '../core/operation'
import { mapInPieces } from '../core/pace'
import { checkQuota, megabyte, type Quota } from '../core/quota'
import { storeRow } from '../core/rows'
import { allowedForm } from '../rights/forms'

/** In megabytes. A draft is written in one go, while everybody else waits. */
export const largestDraft = 10

export const quota: Quota = {
  title: say`您在这张表单的暂存数据`,
  column: 'content',
  most: 500,
  megabytes: 40,
  advice: say`请先删除不用的暂存数据`,
}

export const allDrafts: Quota = { ...quota, title: say`您的暂存数据`, most: 2000, megabytes: 200 }

/** A record as JSON text. A long one is strict JSON already, and writing it anew would keep others waiting. */
const recordText: Field<string> = async (value, name) => {
  if (Buffer.byteLength(value) > largestDraft * megabyte)
    refuse(say`暂存内容超过 ${largestDraft} MB，请直接保存单据`)
  const data = await record(value, name)
  return value.length > shortText ? value : JSON.stringify(data)
}

/** A person's drafts of a form, the newest first. */
async function draftsOf(db: Db, person: string, form: string): Promise<Draft[]> {
  const ids = db.list(
    'select id from drafts where person = ? and form = ? order by changed desc',
    person,
    form,
  )
  const found = await mapInPieces(ids, (id) =>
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
function dropDraft(db: Db, person: string, id: string): string | undefined {
  return db.value('delete from drafts where id = ? and person = ? returning form', id, person)
}

/** A record takes the place of its draft. One that was stored after this save began stays, and no earlier one comes back. */
export function endDraft(id: string, tries: ValuesOf<typeof making>, context: CallContext): void {
  const { db, user } = context
  madeOnce(tries, context, (made) => {
    for (const draft of new Set([id, made])) if (draft) dropDraft(db, user.code, draft)
    return ''
  })
}

interface StoredDraft {
  form: string
  /** The draft that the record came from, or was last stored as. */
  keyid: string
  /** Without a name it comes from a caller that knows nothing of tries. */
  newid: string
}

/**
 * The id to store a draft under. `made` is the one that this edit has made, and empty when a save has ended that. An edit
 * that goes on with an opened draft gives it another id: nothing reaches it any more that other windows send, or have
 * sent long ago.
 */
function draftId({ form, keyid, newid }: StoredDraft, made: string | undefined, { db, user }: CallContext) {
  const earlier = made ?? keyid
  const isThere =
    earlier &&
    db.has('select 1 from drafts where id = ? and person = ? and form = ?', earlier, user.code, form)
  if (earlier && !isThere && newid) refuse('暂存数据已不存在', { result: draftGone })
  if (isThere && (made || !newid)) return earlier
  if (isThere) dropDraft(db, user.code, earlier)
  return randomUUID()
}

export const draftOperations = [
  operation(
    'sysrun_savetempdata',
    {
      fields: { vo: text, formid: required, keyid: text, data: recordText, unanswered: remark, ...making },
      right: 'user',
      changes: ({ keyid }: { keyid: string }) => (keyid ? 'again' : 'once'),
      bodyLimit: recordLimit,
    },
    ({ vo, formid, keyid, data: content, unanswered, newid, attempt }, context) => {
      const { db, user, now } = context
      allowedForm(formid, context)
      return madeOnce({ newid, attempt }, context, (made) => {
        const id = draftId({ form: formid, keyid, newid }, made, context)
        checkQuota(db, quota, content, {
          text: 'drafts where person = ? and form = ? and id <> ?',
          values: [user.code, formid, id],
        })
        checkQuota(db, allDrafts, content, {
          text: 'drafts where person = ? and id <> ?',
          values: [user.code, id],
        })
        const place = { person: user.code, form: formid, model: vo }
        storeRow(db, 'drafts', { id }, { ...place, content, unanswered, changed: now.toISOString() })
        return id
      })
    },
  ),
  operation(
    'sysrun_loadtempdata',
    { fields: { vo: text, formid: required }, right: 'user' },
    ({ formid }, { db, user }) => draftsOf(db, user.code, formid),
  ),
  operation(
    'sysrun_deletetempdata',
    { fields: { keyid: required }, right: 'user', changes: 'again' },
    ({ keyid }, { db, user }) =>
      draftsOf(db, user.code, dropDraft(db, user.code, keyid) ?? refuse('暂存数据已不存在')),
  ),
]
