import { refuse } from '../core/operation'
import { mayUse } from '../core/rights'
import { checkReader, checkReplacer, type FileOwner } from '../files/owners'
import type { Caller } from '../forms/forms'
import { builtFolder, builtRecordOf, templates } from './templates'

/** Some file systems reach one file under all these spellings. */
const partsOf = (path: string) =>
  path
    .toLowerCase()
    .split('/')
    .map((part) => part.replace(/(?<![. ])[. ]+$/, ''))

const begins = (path: string[], start: string[]) => start.every((part, place) => path[place] === part)

function ownerOf(name: string): FileOwner | undefined {
  const record = builtRecordOf(name)
  return record && { model: record.model, record_key: record.key, field: '' }
}

/** A document that was built from a record is one of that record's files, in whichever folder it lies. */
export function checkDocumentReader(path: string, { db, user }: Caller): void {
  const owner = ownerOf(partsOf(path).at(-1) ?? '')
  if (owner) checkReader(db, user, owner)
}

/** Templates are the designers'. Nobody stands in the way of one, or of built documents, with a file or a folder. */
export function checkDocumentWriter(path: string, { db, user }: Caller): void {
  const parts = partsOf(path)
  const files = [...templates.values()].map(({ file }) => partsOf(file))
  if (files.some((file) => begins(parts, file) || begins(file, parts)) && !mayUse(user, 'designer')) {
    refuse('只有设计人员可以替换文档模板')
  }
  if (begins(partsOf(builtFolder), parts) || parts.slice(0, -1).some(ownerOf)) refuse('文档路径无效')
  const owner = ownerOf(parts.at(-1) ?? '')
  if (owner) checkReplacer(db, user, owner)
}
