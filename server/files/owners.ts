import type { Db, Row } from '../core/database'
import { refuse, type User } from '../core/operation'
import { mayUse } from '../core/rights'
import { isApprover } from '../flows/record-task'
import { allowedModel } from '../forms/forms'
import { bodyTableOf, tableOf, type DataModel } from '../records/model'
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

/** Files of no model are read by whoever was given their address, which is no leave to remove them. */
export function checkRemover(db: Db, user: User, file: FileRow): void {
  checkWriter(db, user, file)
  if (!file.model && file.maker !== user.code && !mayUse(user, 'admin')) {
    refuse('只有上传者或系统管理员可以删除这个文件')
  }
}

function checkTask(db: Db, { code }: User, { model, record_key }: FileOwner): void {
  const task = db.one<{ person: string; ready: number }>(
    'select person, ready from flow_tasks where run = ? and id = ?',
    model,
    record_key,
  )
  if (task && (task.person !== code || !task.ready)) refuse('审批已处理，附件不能修改')
}

function checkRecord(db: Db, user: User, owner: FileOwner): void {
  const model = allowedModel(owner.model, user)
  for (const record of recordsOf(db, model, { ...owner, record_key: currentKey(db, owner, user.code) })) {
    if (isApprover(db, model, String(record.keyid), user.code)) continue
    allowedModel(model.code, user, 'button_edit')
    checkOpen(model, record)
  }
}

const hasField = ({ fields }: Pick<DataModel, 'fields'>, field: string) =>
  fields.some(({ name }) => name === field)

/** Files are filed under a record's own key or the key in one of its fields. */
function recordsOf(db: Db, model: DataModel, { record_key, field }: FileOwner): Row[] {
  const column = hasField(model, field) ? field : 'keyid'
  return db.all(
    `select * from ${tableOf(model)} where keyid = ? or "${column}" = ? and "${column}" <> ''`,
    record_key,
    record_key,
  )
}

/** Cells hold the names of stored files. Copied rows and records name the same one. */
export function isInRows(db: Db, { model, field, stored_name }: FileRow): boolean {
  const bodies = models.get(model)?.bodies?.filter((body) => hasField(body, field)) ?? []
  return bodies.some((body) =>
    db.one(`select 1 from ${bodyTableOf(body)} where "${field}" = ? limit 1`, stored_name),
  )
}

export function isUsed(db: Db, model: DataModel, file: FileRow): boolean {
  return isInRows(db, file) || recordsOf(db, model, file).length > 0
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
