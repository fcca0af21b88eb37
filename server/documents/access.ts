import { faultIn } from '../../common/fault'
import { companyOf } from '../company/company'
import type { Db } from '../core/database'
import { refuse, type CallContext } from '../core/operation'
import { mayUse } from '../core/rights'
import { checkReader, checkReplacer, type FileOwner } from '../files/owners'
import { mayOpen, type Caller } from '../rights/forms'
import { formsOf, type Form } from '../rights/stored-forms'
import { findDocument } from './places'
import { builtFolder, builtRecordOf } from './templates'

/** Some file systems reach one file under all these spellings. */
const partsOf = (path: string) =>
  path
    .toLowerCase()
    .split('/')
    .filter(Boolean)
    .map((part) => part.replace(/(?<![. ])[. ]+$/, ''))

const begins = (path: string[], start: string[]) => start.every((part, place) => path[place] === part)

function ownerOf(db: Db, name: string): FileOwner | undefined {
  // To some file systems "ß" is "ss" as well, and an invisible sign is nothing.
  const plain = name
    .replace(/\p{Default_Ignorable_Code_Point}/gu, '')
    .toUpperCase()
    .toLowerCase()
  const record = builtRecordOf(companyOf(db), plain)
  return record && { model: record.model, record_key: record.key, field: '' }
}

/** A document that was built from a record is one of that record's files, in whichever folder it lies. */
export function checkDocumentReader(path: string, { db, user }: Caller): void {
  const owner = ownerOf(db, partsOf(path).at(-1) ?? '')
  if (owner) checkReader(db, user, owner)
}

function companyDocuments(db: Db): string[][] {
  const { documents, documentTemplates } = companyOf(db)
  return [...documents, ...[...documentTemplates.values()].map(({ file }) => file)].map(partsOf)
}

/** Nobody stands in the way of the company's documents, or of built ones, with a file or a folder. */
export function checkDocumentPlace(path: string, { db }: Pick<Caller, 'db'>): void {
  const parts = partsOf(path)
  const folder = parts.slice(0, -1)
  const isInTheWay =
    begins(partsOf(builtFolder), parts) ||
    folder.some((name) => ownerOf(db, name)) ||
    companyDocuments(db).some((file) => begins(folder, file) || begins(file.slice(0, -1), parts))
  if (isInTheWay) refuse('文档路径无效')
}

/** The company's documents are the designers', a built one follows its record, and any other is its maker's. */
export function checkDocumentWriter(path: string, context: CallContext): void {
  const { db, user } = context
  checkDocumentPlace(path, context)
  const parts = partsOf(path)
  const owner = ownerOf(db, parts.at(-1) ?? '')
  if (owner) return checkReplacer(db, user, owner)
  if (mayUse(user, 'designer')) return
  if (companyDocuments(db).some((file) => begins(parts, file)))
    refuse('只有设计人员可以替换文档模板和公司文档')
  if (isOthers(path, context) && !isShared(parts, context)) refuse('不能替换他人保存的文档')
}

export const mayWriteDocument = (path: string, context: CallContext): boolean =>
  faultIn(() => checkDocumentWriter(path, context)) === undefined

export function rememberMaker(path: string, { db, user }: Caller): void {
  db.run('insert or ignore into document_makers values (?, ?)', partsOf(path).join('/'), user.code)
}

function isOthers(path: string, context: CallContext): boolean {
  const { db, user } = context
  const maker = db.value('select maker from document_makers where path = ?', partsOf(path).join('/'))
  return maker === undefined ? findDocument(context, path) !== undefined : maker !== user.code
}

/** Those who may open a form work together on the document that its office editor saves. */
function isShared(parts: string[], caller: Caller): boolean {
  return [...formsOf(caller.db).values()].some((form) => editsDocument(form, parts) && mayOpen(form, caller))
}

/** An editor that names no file gets one from a script: any of its folder. */
function editsDocument({ uses }: Form, parts: string[]): boolean {
  return uses.documents.some(
    ({ docpath, filename }) =>
      partsOf(`${docpath}/${filename || parts.at(-1)}`).join('/') === parts.join('/'),
  )
}
