import { addTo } from '../../common/add-to'
import type { Db } from '../core/database'
import { eachInPieces } from '../core/pace'
import { storeRow } from '../core/rows'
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
  /** The mail here; empty for what stayed there, and in notes of an older version. */
  mail: string
}

/**
 * An account that gets another address mostly keeps its mailbox. It may also lead to another one, whose mails have the
 * same numbers: so they are recognised as if they came from another server.
 */
export function moveNotes(
  db: Db,
  { owner, email }: Pick<AccountRow, 'owner' | 'email'>,
  former: string,
): void {
  db.run(
    "update or replace fetched_mails set email = ?, host = host || ' ' || email where owner = ? and email = ?",
    ...[email, owner, former],
  )
  db.run(
    'update or replace opened_mailboxes set email = ? where owner = ? and email = ?',
    ...[email, owner, former],
  )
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
  /** Mails that nobody has read here, by their numbers. */
  const unread = new Map<number, string>()
  const notes = await db.queries.read(
    { code: owner },
    {
      text: `select host, validity, uid, identity, size, mail,
        exists (select 1 from mails where id = fetched_mails.mail and read = 0) as isUnread
      from fetched_mails where owner = ? and email = ?`,
      values: [owner, email],
    },
  )
  await eachInPieces(notes as unknown as (Note & { isUnread: number })[], (note) => {
    const isHere = note.host === host && note.validity === validity
    if (isHere) numbers.set(note.uid, note.identity)
    if (isHere && present.has(note.uid)) {
      if (note.isUnread) unread.set(note.uid, note.mail)
      return
    }
    addTo(loose, isHere ? sizedName(note) : note.identity, note)
  })
  // Notes of an older version.
  db.run(
    `insert or ignore into opened_mailboxes (owner, email)
     select owner, email from fetched_mails where owner = ? and email = ? and identity = '' limit 1`,
    ...[owner, email],
  )

  function add({ uid, identity, size }: WaitingMail, mail = ''): void {
    // What is stored is noted in the same transaction, so nothing is stored any more.
    closing.throwIfAborted()
    storeRow(db, 'fetched_mails', { owner, email, host, validity, uid }, { identity, size, mail })
    numbers.set(uid, identity)
  }

  return {
    /** Whether the mailbox has been gone through before. */
    isOpened: db.has('select 1 from opened_mailboxes where owner = ? and email = ?', owner, email),
    setOpened() {
      closing.throwIfAborted()
      db.run('insert or ignore into opened_mailboxes (owner, email) values (?, ?)', owner, email)
    },

    unread,
    add,
    has: (uid: number) => numbers.has(uid),
    /** Whether there is nothing left to learn about the mail with this number. */
    isWhole: (uid: number) => Boolean(numbers.get(uid)),

    /** Whether a mail has been here before. Its note can't be that of another one, which lies there as well. */
    recognises(mail: WaitingMail): boolean {
      let known = ''
      if (!numbers.has(mail.uid)) {
        const name = namesOf(mail).find((each) => loose.get(each)?.length)
        const note = loose.get(name ?? '')?.pop()
        if (!note) return false
        known = note.mail
        db.run(
          'delete from fetched_mails where owner = ? and email = ? and host = ? and validity = ? and uid = ?',
          ...[owner, email, note.host, note.validity, note.uid],
        )
      }
      add(mail, known)
      return true
    },
  }
}

/** The names under which a mail's note may stand, the surest one first. */
const namesOf = ({ identity, size }: WaitingMail) =>
  [identity, identity.slice(0, shortIdentity)].flatMap((each) => [sizedName({ identity: each, size }), each])

const sizedName = ({ identity, size }: Pick<WaitingMail, 'identity' | 'size'>) => `${identity} ${size}`
