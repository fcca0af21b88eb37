import { statSync } from 'node:fs'
import { refuse, type CallContext } from '../core/operation'
import { createMemory } from '../core/memory'
import { findDocument } from './places'

/** Which version of a document its reader has before them, by its path. */
const seenVersions = createMemory<string>(20_000_000)

function versionOf(path: string, context: CallContext): string {
  const found = findDocument(context, path)
  const file = found && statSync(found)
  return file ? `${file.ino} ${file.mtimeMs}` : ''
}

export function noteSeen(path: string, context: CallContext): void {
  const version = versionOf(path, context)
  if (version) seenVersions.keep(context.user.code, path, version, 0)
}

/** Editors send a document as a whole: what somebody else has saved since it was opened would be gone. */
export function checkSeen(path: string, context: CallContext): void {
  const seen = seenVersions.find(context.user.code, path)
  if (seen && seen !== versionOf(path, context))
    refuse('打开后，其他人修改了这个文档。请先复制您的内容，重新打开后再保存')
}

/** The writer has what is stored now. */
export function noteSaved(path: string, context: CallContext): void {
  if (seenVersions.find(context.user.code, path)) noteSeen(path, context)
}
