import { companyOf, findModel } from '../company/company'
import { tableOf, type DataModel } from '../company/model'
import type { Db, Row } from '../core/database'
import { refuse, Refused, type User } from '../core/operation'
import { mayUse } from '../core/rights'
import { isApprover, mayChange } from '../flows/record-task'
import { hasSeen } from '../records/log'
import { checkOpen } from '../records/store'
import { allowedModel, mayRead, mayUseModel } from '../rights/forms'
import { hasTask } from '../rights/task-access'
import { holdersOf, isMadeUp, isStored, recordsWith, type Holder, type NamedFile } from './holders'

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
  /** The folder that the control names, if any. */
  kind: string
  maker: string
  created: string
}

/** A rule for files that belong to something other than a record, by the key that they are filed under. */
interface OwnerRule {
  checkReader(db: Db, user: User, key: string): void
  checkWriter(db: Db, user: User, key: string): void
  checkRemover(db: Db, user: User, key: string): void
}

const otherOwners = new Map<string, OwnerRule>()

/** Hands in the rule for files that have this in place of a data model. */
export function addFileOwner(model: string, rule: OwnerRule): void {
  otherOwners.set(model, rule)
}

export const hasOwnRule = ({ model }: FileOwner): boolean => otherOwners.has(model)

/** How the class of a record's office document begins. The name of its field follows. */
export const documentClass = 'document '

const runOf = (db: Db, run: string) =>
  db.one<{ model: string; record_key: string }>('select model, record_key from flow_runs where id = ?', run)

/** Documents that are only compared belong to no record: in place of a model they have a key of their page. */
const isCompared = (db: Db, { model, field }: FileOwner) =>
  field === 'doccompare' && !companyOf(db).models.has(model)

/** Files are for those who may read the records that they belong to. */
export function checkReader(db: Db, user: User, file: NamedFile): void {
  const rule = otherOwners.get(file.model)
  if (rule) rule.checkReader(db, user, file.record_key)
  else if (isCompared(db, file)) {
    if (file.maker && file.maker !== user.code) refuse('只有上传者可以使用这个文件')
  } else if (file.model) {
    const run = runOf(db, file.model)
    const isOpen = run
      ? mayOpen(db, user, { model: run.model, key: run.record_key })
      : mayReadFile(db, user, file)
    if (!isOpen) refuse('没有使用这个文件的权限')
  }
}

export function isReader(db: Db, user: User, file: NamedFile): boolean {
  try {
    checkReader(db, user, file)
    return true
  } catch (error) {
    if (error instanceof Refused) return false
    throw error
  }
}

/** Whether the person may open the record. A deleted one counts for whoever has had it before them. */
const mayOpen = (db: Db, user: User, record: Holder): boolean =>
  isStored(db, record)
    ? mayRead(record.model, record.key, { db, user })
    : hasSeen(db, record.key, user.code) || hasTask(db, user.code, record)

/**
 * Whether the person may open one of the records that name the file or have named it. What none has named yet is its
 * maker's, but for keys that designers have chosen.
 */
export function mayReadFile(db: Db, user: User, file: NamedFile): boolean {
  let isHeld = false
  for (const record of recordsWith(db, file)) {
    if (mayOpen(db, user, record)) return true
    isHeld ||= isStored(db, record)
  }
  const isOwn = (file.maker ?? user.code) === user.code || !isMadeUp(file.record_key)
  if (isHeld || !isOwn) return false
  return mayUseModel(file.model, { db, user }) || hasTask(db, user.code, { model: file.model })
}

/** Whether a person who has a record before them for approval may do this to its files. */
type ApproverRule = typeof isApprover

/** What is settled about a record is settled about its files. Approvers may add their own. */
export function checkWriter(
  db: Db,
  user: User,
  owner: FileOwner,
  mayApprover: ApproverRule = isApprover,
): void {
  const rule = otherOwners.get(owner.model)
  if (rule) return rule.checkWriter(db, user, owner.record_key)
  checkReader(db, user, owner)
  if (!owner.model || isCompared(db, owner)) return
  if (runOf(db, owner.model)) checkTask(db, user, owner)
  else checkRecord(db, user, owner, mayApprover)
}

/** Approvers write the document of a record only at a step that lets them change the record. */
export function checkReplacer(db: Db, user: User, owner: FileOwner): void {
  checkWriter(db, user, owner, mayChange)
}

/** Approvers remove only their own files. So does everybody where a file has no model, and its address opens it. */
export function checkRemover(db: Db, user: User, file: FileRow): void {
  const rule = otherOwners.get(file.model)
  if (rule) return rule.checkRemover(db, user, file.record_key)
  const isOwn = file.maker === user.code
  checkWriter(
    db,
    user,
    file,
    (...asked) => isApprover(...asked) && (isOwn || refuse('审批人只能删除自己上传的附件')),
  )
  if (!file.model && !isOwn && !mayUse(user, 'admin')) refuse('只有上传者或系统管理员可以删除这个文件')
}

/**
 * For files that come after their form was closed, when nobody is left to put them into the record: it must have been
 * saved with the key that they are filed under, at least as a draft.
 */
export function checkHeld(db: Db, { code }: User, owner: FileOwner): void {
  const model = companyOf(db).models.get(owner.model)
  if (!model) return
  const key = currentKey(db, owner, code)
  const isHeld =
    recordsOf(db, model, { ...owner, record_key: key }).length > 0 ||
    db.one('select 1 from drafts where person = ? and instr(content, ?)', code, key)
  if (!isHeld) refuse('保存的单据中没有这个文件，请重新添加')
}

function checkTask(db: Db, { code }: User, { model, record_key }: FileOwner): void {
  const task = db.one<{ person: string; ready: number }>(
    'select person, ready from flow_tasks where run = ? and id = ?',
    model,
    record_key,
  )
  // Tasks are numbered in turn: a number that none has yet is a later approver's.
  const isOthers = task ? task.person !== code || !task.ready : /^\d+$/.test(record_key)
  if (isOthers) refuse('审批已处理，附件不能修改')
}

function checkRecord(db: Db, user: User, owner: FileOwner, mayApprover: ApproverRule): void {
  const model = findModel(db, owner.model)
  for (const record of recordsOf(db, model, { ...owner, record_key: currentKey(db, owner, user.code) })) {
    if (mayApprover(db, model, String(record.keyid), user.code)) continue
    allowedModel(model.code, { db, user }, 'button_edit', String(record.keyid))
    checkOpen(model, record)
  }
}

/**
 * Of the files under one key, oldest first, those of the key's owner. Anybody can file something under it for another
 * model or field. A key that no record or task has as its own was made up for the first file.
 */
export function ownFiles(db: Db, key: string, files: readonly FileRow[]): FileRow[] {
  const task = db.one<{ run: number }>('select run from flow_tasks where id = ?', key)
  const owner =
    [...companyOf(db).models.values()].find((model) =>
      db.one(`select 1 from ${tableOf(model)} where keyid = ?`, key),
    )?.code ?? files.find(({ model }) => task && model === String(task.run))?.model
  const [first] = files
  return files.filter(({ model, field }) =>
    owner ? model === owner : model === first?.model && field === first.field,
  )
}

/** The records that a file belongs to. */
const recordsOf = (db: Db, model: DataModel, owner: FileOwner): Row[] =>
  db.all(
    `select * from ${tableOf(model)} where keyid in (select value from json_each(?))`,
    JSON.stringify(holdersOf(db, owner)),
  )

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
