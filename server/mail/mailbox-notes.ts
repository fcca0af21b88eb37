import type { Db } from '../core/database'
import { eachInPieces } from '../core/pace'
import type { AccountRow } from './accounts'
import { shortIdentity } from './identity'
import type { Mailbox, WaitingMail } from './mail-server'

export type MailboxNotes = Awaited<ReturnType<typeof notesOf>>

interface Note {
  host: string
  validity: string
  uid: number
  identity: string
  size: number
}

/**
 * What is noted about a mailbox: one note for each mail, which also holds when the mail has been deleted here since. It
 * moves with the mail to another number or server.
 */
export async function notesOf(
  account: AccountRow,
  { validity, uids }: Mailbox,
  db: Db,
  closing: AbortSignal,
) {
  const { owner, email, fetch_host: host } = account
  const present = new Set(uids)
  const numbers = new Map<number, string>()
  /**
   * Notes of mails that don't lie where they say. Who has only been in another folder meanwhile has kept its size, and
   * whatever else comes under its identity is another mail. Another server may count differently.
   */
  const loose = new Map<string, Note[]>()
  const notes = await db.queries.read(owner, {
    text: 'select host, validity, uid, identity, size from fetched_mails where owner = ? and email = ?',
    values: [owner, email],
  })
  await eachInPieces(notes as unknown as Note[], (note) => {
    const isHere = note.host === host && note.validity === validity
    if (isHere) numbers.set(note.uid, note.identity)
    if (isHere && present.has(note.uid)) return
    const name = isHere ? sizedName(note) : note.identity
    const alike = loose.get(name)
    if (alike) alike.push(note)
    else loose.set(name, [note])
  })
  // Notes of an older version.
  db.run(
    `insert or ignore into opened_mailboxes (owner, email)
     select owner, email from fetched_mails where owner = ? and email = ? and identity = '' limit 1`,
    ...[owner, email],
  )

  function add({ uid, identity, size }: WaitingMail): void {
    // What is stored is noted in the same transaction, so nothing is stored any more.
    closing.throwIfAborted()
    db.run(
      `insert or replace into fetched_mails (owner, email, host, validity, uid, identity, size)
       values (?, ?, ?, ?, ?, ?, ?)`,
      ...[owner, email, host, validity, uid, identity, size],
    )
    numbers.set(uid, identity)
  }

  return {
    /** Whether the mailbox has been gone through before. */
    isOpened: Boolean(db.one('select 1 from opened_mailboxes where owner = ? and email = ?', owner, email)),
    setOpened() {
      closing.throwIfAborted()
      db.run('insert or ignore into opened_mailboxes (owner, email) values (?, ?)', owner, email)
    },

    add,
    has: (uid: number) => numbers.has(uid),
    /** Whether there is nothing left to learn about the mail with this number. */
    isWhole: (uid: number) => Boolean(numbers.get(uid)),

    /** Whether a mail has been here before. Its note can't be that of another one, which lies there as well. */
    recognises(mail: WaitingMail): boolean {
      if (!numbers.has(mail.uid)) {
        const name = namesOf(mail).find((each) => loose.get(each)?.length)
        const note = loose.get(name ?? '')?.pop()
        if (!note) return false
        db.run(
          'delete from fetched_mails where owner = ? and email = ? and host = ? and validity = ? and uid = ?',
          ...[owner, email, note.host, note.validity, note.uid],
        )
      }
      add(mail)
      return true
    },
  }
}

/** The names under which a mail's note may stand, the surest one first. */
const namesOf = ({ identity, size }: WaitingMail) =>
  [identity, identity.slice(0, shortIdentity)].flatMap((each) => [sizedName({ identity: each, size }), each])

const sizedName = ({ identity, size }: Pick<WaitingMail, 'identity' | 'size'>) => `${identity} ${size}`
