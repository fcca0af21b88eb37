import { statSync } from 'node:fs'
import { whenFree } from '../core/database'
import { refuse, type CallContext } from '../core/operation'
import { storeRow } from '../core/rows'
import { findDocument } from './places'

/** A document as it is stored now; one that isn't there has no version. */
export interface StoredDocument {
  name: string
  version: string
}

/** A person's page names each of its editors. Other callers have none, and count as one. */
export interface Editor {
  editor: string
}

/** In days: no page stays open for longer. */
const longestOpen = 90

export function inFolder(path: string, context: CallContext): StoredDocument {
  const found = findDocument(context, path)
  const file = found && statSync(found)
  return { name: path, version: file ? `${file.ino} ${file.mtimeMs}` : '' }
}

function seenVersion(name: string, { editor }: Editor, { db, user }: CallContext): string | undefined {
  return db.value(
    'select version from seen_documents where person = ? and editor = ? and name = ?',
    user.code,
    editor,
    name,
  )
}

/** The editor holds this version now, whatever its user reads elsewhere. */
export async function noteSeen(
  { name, version }: StoredDocument,
  { editor }: Editor,
  { db, user, now }: CallContext,
): Promise<void> {
  if (editor.length > 100) refuse('参数 editor 无效')
  const oldest = new Date(now.getTime() - longestOpen * 86_400_000).toISOString()
  await whenFree(db, () => {
    db.run('delete from seen_documents where seen < ?', oldest)
    const document = { person: user.code, editor, name }
    storeRow(db, 'seen_documents', document, { version, seen: now.toISOString() })
  })
}

/** Editors send a document as a whole: what somebody else has saved since it was opened would be gone. */
export function checkSeen({ name, version }: StoredDocument, editor: Editor, context: CallContext): void {
  const seen = seenVersion(name, editor, context)
  if (seen !== undefined && seen !== version)
    refuse('打开后，其他人修改了这个文档。请先复制您的内容，重新打开后再保存')
}

/** The writer has what is stored now. Callers that never read a document replace it as they like. */
export async function noteSaved(
  document: StoredDocument,
  editor: Editor,
  context: CallContext,
): Promise<void> {
  if (editor.editor || seenVersion(document.name, editor, context) !== undefined)
    await noteSeen(document, editor, context)
}
