import { statSync } from 'node:fs'
import { refuse, type CallContext } from '../core/operation'
import { createMemory } from '../core/memory'
import { findDocument } from './places'

/** A document as it is stored now; one that isn't there has no version. */
export interface StoredDocument {
  name: string
  version: string
}

/** Which version of a document its reader has before them, by its name. */
const seenVersions = createMemory<string>(20_000_000)

export function inFolder(path: string, context: CallContext): StoredDocument {
  const found = findDocument(context, path)
  const file = found && statSync(found)
  return { name: path, version: file ? `${file.ino} ${file.mtimeMs}` : '' }
}

export function noteSeen({ name, version }: StoredDocument, { user }: CallContext): void {
  seenVersions.keep(user.code, name, version, 0)
}

/** Editors send a document as a whole: what somebody else has saved since it was opened would be gone. */
export function checkSeen({ name, version }: StoredDocument, { user }: CallContext): void {
  const seen = seenVersions.find(user.code, name)
  if (seen !== undefined && seen !== version)
    refuse('打开后，其他人修改了这个文档。请先复制您的内容，重新打开后再保存')
}

/** The writer has what is stored now. */
export function noteSaved(document: StoredDocument, context: CallContext): void {
  if (seenVersions.find(context.user.code, document.name) !== undefined) noteSeen(document, context)
}
