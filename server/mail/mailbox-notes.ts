import type { Db } from '../core/database'
import type { AccountRow } from './accounts'
import type { WaitingMail } from './mail-server'

export type MailboxNotes = ReturnType<typeof notesOf>

/** What is noted about the mails of a mailbox. It also holds for those that have been deleted here since. */
export function notesOf({ owner, email, fetch_host: host }: AccountRow, validity: string, db: Db) {
  const numbers = new Map(
    db
      .all<{ uid: number; identity: string }>(
        'select uid, identity from fetched_mails where owner = ? and email = ? and host = ? and validity = ?',
        ...[owner, email, host, validity],
      )
      .map(({ uid, identity }) => [uid, identity]),
  )

  return {
    /** Whether the mailbox has been gone through before. */
    isOpened: Boolean(db.one('select 1 from opened_mailboxes where owner = ? and email = ?', owner, email)),
    setOpened() {
      db.run('insert or ignore into opened_mailboxes (owner, email) values (?, ?)', owner, email)
    },

    /** Whether there is nothing left to learn about the mail with this number. */
    hasNumber: (uid: number) => Boolean(numbers.get(uid)),

    /** Whether a mail has been here before, maybe under another number or from another server. */
    knows: ({ uid, identity }: WaitingMail) =>
      numbers.has(uid) ||
      Boolean(
        db.one(
          'select 1 from fetched_mails where owner = ? and email = ? and identity = ?',
          ...[owner, email, identity],
        ),
      ),

    add({ uid, identity }: WaitingMail) {
      const place = [owner, email, identity, host, validity, uid]
      const moved = db.run(
        `update or replace fetched_mails set host = ?4, validity = ?5, uid = ?6
         where owner = ?1 and email = ?2 and identity = ?3 and not (host = ?4 and validity = ?5)`,
        ...place,
      )
      if (!moved.changes)
        db.run(
          `insert or replace into fetched_mails (owner, email, identity, host, validity, uid)
           values (?, ?, ?, ?, ?, ?)`,
          ...place,
        )
      numbers.set(uid, identity)
    },
  }
}
