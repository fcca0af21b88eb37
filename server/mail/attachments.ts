/*
 * Copies, files, lists and deletes the attachments of mails, each of them a row in `files` that
 * names a stored file. Copying takes two steps: `copyFiles` duplicates the stored files, which has
 * to be awaited, and `addFiles` later writes their rows synchronously, so that it can run inside a
 * transaction. In between nothing refers to the copies, and whoever asked for them must pass them
 * to `dropFiles` if no rows follow. Deleting goes the other way: rows first, then stored files.
 */
import type { Db } from '../core/database'
import type { CallContext } from '../core/operation'
import { insertRow } from '../core/rows'
import { dropStored, storeOf } from '../files'
import type { FileRow } from '../files/owners'
import type { StoredFile } from '../files/store'

type MailFile = Pick<FileRow, 'name'> & StoredFile

export const filesOfMail = (db: Db, key: string): FileRow[] =>
  db.all<FileRow>("select * from files where model = 'mail' and record_key = ? order by created, rowid", key)

/** Copies of a mail's attachments that belong to nothing yet. */
export async function copyFiles(context: CallContext, key: string): Promise<MailFile[]> {
  const store = storeOf(context)
  const copies: MailFile[] = []
  try {
    for (const { stored_name, name } of filesOfMail(context.db, key)) {
      // Noted as soon as it exists: if the third of three copies fails, the catch below still
      // drops the first two.
      copies.push({ ...(await store.copy(stored_name)), name })
    }
    return copies
  } catch (error) {
    await dropFiles(context, copies)
    throw error
  }
}

export function dropFiles(context: CallContext, files: readonly StoredFile[]): Promise<void> {
  return dropStored(
    context,
    files.map(({ storedName }) => ({ stored_name: storedName })),
  )
}

/** Files them under a mail, as the upload control of its page does. */
export function addFiles(
  db: Db,
  { id: key, owner }: { id: string; owner: string },
  files: readonly MailFile[],
  now: Date,
): void {
  const place = { model: 'mail', record_key: key, class: '01', kind: 'mail' }
  const made = { maker: owner, created: now.toISOString() }
  for (const { id, storedName, name, size } of files)
    insertRow(db, 'files', { id, stored_name: storedName, name, size, ...place, ...made })
}

/** Deletes a person's mails from these folders for good, with their attachments. Other keys are left aside. */
export async function deleteMails(
  context: CallContext,
  keys: readonly string[],
  folders: readonly string[],
): Promise<void> {
  const { db, user } = context
  const files = db.transaction(() =>
    keys.flatMap((key) => {
      const deleted = db.run(
        'delete from mails where id = ? and owner = ? and folder in (select value from json_each(?))',
        key,
        user.code,
        JSON.stringify(folders),
      )
      // Nothing changed for a key that is unknown, somebody else's, in another folder or named
      // twice. Going on would take the attachments of a mail that stays.
      if (!deleted.changes) return []
      const own = filesOfMail(db, key)
      db.run("delete from files where model = 'mail' and record_key = ?", key)
      return own
    }),
  )
  // Waits for the commit, since a rollback brings rows back but not their stored files.
  await dropStored(context, files)
}
