import { faultIn } from '../../common/fault'
import { companyOf, findModel } from '../company/company'
import { tableOf, type DataModel } from '../company/model'
import type { Db, Sql } from '../core/database'
import { refuse, type User } from '../core/operation'
import { mayUse } from '../core/rights'
import { isApprover, mayChange } from '../flows/record-task'
import { checkOpen, readHead } from '../records/store'
import { allowedModel, mayUseModel, readableRecords, type Caller } from '../rights/forms'
import { hasTask, taskRecords } from '../rights/task-access'
import { holdersOf, isMadeUp, isStored, namingOf, notedOf, type NamedFile } from './holders'
import { isShown } from './shown-on-pages'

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

/** Pages without a data model take files too. In place of the model stands nothing, or a key that the page has made up. */
const isOfPage = ({ model }: FileOwner) => !model || isMadeUp(model)

/** Files are for those who may read the records that they belong to. */
export function checkReader(db: Db, user: User, file: NamedFile): void {
  const rule = otherOwners.get(file.model)
  if (rule) return rule.checkReader(db, user, file.record_key)
  // A key that a designer has chosen for a page is everybody's.
  if (!file.model && !isMadeUp(file.record_key)) return
  const run = runOf(db, file.model)
  const isOpen = run
    ? mayOpen({ db, user }, findModel(db, run.model), oneRecord(run.record_key))
    : mayReadFile(db, user, file)
  if (!isOpen) refuse('没有使用这个文件的权限')
}

export const isReader = (db: Db, user: User, file: NamedFile): boolean =>
  faultIn(() => checkReader(db, user, file)) === undefined

/**
 * Whether the person may open one of the records that name the file or have named it, or is shown it by a page of theirs.
 * What none has named yet is its maker's, but for keys that designers have chosen.
 */
function mayReadFile(db: Db, user: User, file: NamedFile): boolean {
  const caller = { db, user }
  const naming = namingOf(db, file)
  const { own } = naming
  if (own && mayOpen(caller, findModel(db, own.model), oneRecord(own.key))) return true
  let isHeld = own !== undefined
  for (const { model, records } of notedOf(db, file, naming)) {
    if (mayOpen(caller, model, records)) return true
    if (!hasOneOf(db, { text: `select keyid from ${tableOf(model)}`, values: [] }, records)) continue
    if (isShown(caller, model, records)) return true
    isHeld = true
  }
  const isOwn = (file.maker ?? user.code) === user.code || !isMadeUp(file.record_key)
  if (isHeld || !isOwn) return false
  return isOfPage(file) || mayUseModel(file.model, caller) || hasTask(db, user, { model: file.model })
}

const oneRecord = (key: string): Sql => ({ text: 'select ? as record_key', values: [key] })

const hasOneOf = (db: Db, { text, values }: Sql, records: Sql): boolean =>
  // "cross": from the few records that name a file to those that are open. The other way leads through all of a model.
  db.has(
    `select 1 from (${records.text}) r cross join (${text}) o on o.keyid = r.record_key limit 1`,
    ...records.values,
    ...values,
  )

/** Whether the person may open one of these records. Deleted ones count for whoever has had them before them. */
function mayOpen(caller: Caller, model: DataModel, records: Sql): boolean {
  const { db, user } = caller
  if (hasOneOf(db, readableRecords(model, caller), records)) return true
  const tasks = taskRecords(user, model.code)
  return db.has(
    `select 1 from (${records.text}) r where record_key not in (select keyid from ${tableOf(model)})
     and (exists (select 1 from record_log l where l.record_key = r.record_key and l.person = ?)
       or record_key in (${tasks.text}))`,
    ...records.values,
    user.code,
    ...tasks.values,
  )
}

const filesNamed = (db: Db, name: string) =>
  db.all<FileRow>('select * from files where id = ?1 or stored_name = ?1 or record_key = ?1', name)

const mayReadEach = (db: Db, user: User, files: readonly FileRow[]) =>
  files.every((file) => file.maker === user.code || isReader(db, user, file))

/** Every file under a name, or that name itself while a phone still has to send what it stands for. */
export function mayReadAll(db: Db, user: User, owner: FileOwner): boolean {
  const files = filesNamed(db, owner.record_key)
  return files.length ? mayReadEach(db, user, files) : mayReadFile(db, user, owner)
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
  // Whoever knows a key that a form has made up doesn't get at its files by adding their own.
  const { model, record_key: key } = owner
  if (isMadeUp(key) && !isStored(db, { model, key }) && !mayReadEach(db, user, filesNamed(db, key)))
    refuse('没有使用这个文件的权限')
  if (runOf(db, model)) checkTask(db, user, owner)
  else checkRecord(db, user, owner, mayApprover)
}

/** Approvers write the document of a record only at a step that lets them change the record. */
export function checkReplacer(db: Db, user: User, owner: FileOwner): void {
  checkWriter(db, user, owner, mayChange)
}

/** Approvers remove only their own files. So does everybody where a file has no model. */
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
  if (isOfPage(file) && !isOwn && !mayUse(user, 'admin')) refuse('只有上传者或系统管理员可以删除这个文件')
}

/**
 * For files that come after their form was closed, when nobody is left to put them into the record: it must have been
 * saved with the key that they are filed under, at least as a draft.
 */
export function checkHeld(db: Db, { code }: User, owner: FileOwner): void {
  if (!companyOf(db).models.has(owner.model)) return
  const key = currentKey(db, owner, code)
  const isHeld =
    holdersOf(db, { ...owner, record_key: key }).length > 0 ||
    db.has('select 1 from drafts where person = ? and instr(content, ?)', code, key)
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
  if (!isOfPage(owner)) findModel(db, owner.model)
  for (const { model: code, key } of holdersOf(db, {
    ...owner,
    record_key: currentKey(db, owner, user.code),
  })) {
    const model = findModel(db, code)
    if (mayApprover(db, model, key, user.code)) continue
    allowedModel(code, { db, user }, 'button_edit', key)
    checkOpen(model, readHead(db, model, key) ?? {})
  }
}

/**
 * Of the files under one key, oldest first, those of the key's owner. Anybody can file something under it for another
 * model or field. A key that no record or task has as its own was made up for the first file.
 */
export function ownFiles(db: Db, key: string, files: readonly FileRow[]): FileRow[] {
  const run = db.value<number>('select run from flow_tasks where id = ?', key)
  const owner =
    [...companyOf(db).models.values()].find((model) =>
      db.has(`select 1 from ${tableOf(model)} where keyid = ?`, key),
    )?.code ?? files.find(({ model }) => run && model === String(run))?.model
  const [first] = files
  return files.filter(({ model, field }) =>
    owner ? model === owner : model === first?.model && field === first.field,
  )
}

/** An upload that ends after the first save still names the key that the form had made up. */
export function currentKey(db: Db, { model, record_key }: FileOwner, person: string): string {
  const claimed = db.value(
    'select record_key from file_keys where model = ? and file_key = ? and person = ?',
    model,
    record_key,
    person,
  )
  return claimed ?? record_key
}
