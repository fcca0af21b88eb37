import type { Db } from '../core/database'
import { refuse, type User } from '../core/operation'
import { allowedModel } from '../forms/forms'
import { tableOf, type DataModel } from '../records/model'
import { models } from '../records/models'
import { checkOpen } from '../records/store'

/** What a file is filed under. */
export interface FileOwner {
  /** A data model, or the run of an approval. */
  model: string
  /** A record, the task of an approver, or what a form made up for a record that is not saved yet. */
  record_key: string
  /** The head field that holds the key, where a field has files of its own. */
  field: string
}

export interface FileRow extends FileOwner {
  id: string
  stored_name: string
  name: string
  size: number
  maker: string
  created: string
}

const runModel = (db: Db, run: string) =>
  db.one<{ model: string }>('select model from flow_runs where id = ?', run)?.model

/** Documents that are only compared belong to no record: in place of a model they have a key of their page. */
const isCompared = ({ model, field }: Pick<FileOwner, 'model'> & Partial<FileOwner>) =>
  field === 'doccompare' && !models.has(model)

/** Files are for those who may use the records that they belong to. */
export function checkReader(
  db: Db,
  user: User,
  { model, field, maker }: Pick<FileOwner, 'model'> & Partial<FileRow>,
): void {
  if (isCompared({ model, field })) {
    if (maker && maker !== user.code) refuse('只有上传者可以使用这个文件')
  } else if (model) allowedModel(runModel(db, model) ?? model, user)
}

/** What is settled about a record is settled about its files. */
export function checkWriter(db: Db, user: User, owner: FileOwner): void {
  checkReader(db, user, owner)
  if (!owner.model || isCompared(owner)) return
  if (runModel(db, owner.model)) checkTask(db, user, owner)
  else checkRecord(db, user, owner)
}

function checkTask(db: Db, { code }: User, { model, record_key }: FileOwner): void {
  const task = db.one<{ person: string; ready: number }>(
    'select person, ready from flow_tasks where run = ? and id = ?',
    model,
    record_key,
  )
  if (task && (task.person !== code || !task.ready)) refuse('审批已处理，附件不能修改')
}

function checkRecord(db: Db, user: User, { model: code, record_key, field }: FileOwner): void {
  const model = allowedModel(code, user)
  const record = db.one(`select * from ${tableOf(model)} where "${keyColumn(model, field)}" = ?`, record_key)
  if (record && !isApprover(db, user, code, String(record.keyid))) checkOpen(model, record)
}

const keyColumn = ({ fields }: DataModel, field: string) =>
  fields.some(({ name }) => name === field) ? field : 'keyid'

function isApprover(db: Db, { code }: User, model: string, key: string): boolean {
  const task = db.one(
    `select 1 from flow_tasks t join flow_runs r on r.id = t.run
     where r.model = ? and r.record_key = ? and t.person = ? and t.ready = 1`,
    model,
    key,
    code,
  )
  return task !== undefined
}

/** An upload that ends after the first save still names the key that the form had made up. */
export function currentKey(db: Db, { model, record_key }: FileOwner, person: string): string {
  const claimed = db.one<{ record_key: string }>(
    'select record_key from file_keys where model = ? and file_key = ? and person = ?',
    model,
    record_key,
    person,
  )
  return claimed?.record_key ?? record_key
}
