import { operation, refuse, Refused, type CallContext } from '../core/operation'
import { eachInPieces } from '../core/pace'
import { megabyte } from '../core/quota'
import { storeOf } from '../files'
import { accountsOf, type AccountRow } from './accounts'
import { addNotice, readFetched, storeMails, type NewMail } from './incoming'
import { largestMail, type Mailbox, type WaitingMail } from './mail-server'
import { notesOf, type MailboxNotes } from './mailbox-notes'
import { isFull, keptForWriting, quotaText, roomForFetching, type Room } from './quota'
import { serverAt } from './servers'

/** Ports of an older way to fetch mails, which this server doesn't know. */
const popPorts = [110, 995]

export function checkFetching({ fetch_port }: AccountRow): void {
  if (popPorts.includes(fetch_port))
    refuse(`端口 ${fetch_port} 属于 POP3，只能用 IMAP 收取邮件：请把收邮件端口改为 993（SSL）或 143`)
}

/** So many mails are stored together: each time waits for the disk. */
const batchSize = 50
/** What may wait for being read while more arrives. */
const mostWaiting = { mails: 2 * batchSize, bytes: 100 * megabyte }

/** More than people have: each is noted, also those that stay there. */
const largestMailbox = 300_000

const running = new Map<string, Promise<void>>()

export const receivingOperations = [
  operation('recmail', { right: 'user' }, (_, context) => {
    const { code } = context.user
    const work =
      running.get(code) ??
      receiveAll(context).finally(() => {
        running.delete(code)
      })
    running.set(code, work)
    return work
  }),
]

async function receiveAll(context: CallContext): Promise<void> {
  const faults: string[] = []
  for (const account of accountsOf(context.db, context.user)) {
    try {
      checkFetching(account)
      await receive(account, context)
    } catch (error) {
      if (!(error instanceof Refused)) throw error
      faults.push(`${account.email}：${error.message}`)
    }
  }
  if (faults.length) refuse(faults.join('；'))
}

/**
 * Fetches what is new, the newest first. What has arrived stays when the rest fails, and the rest comes the next time.
 * Of a mailbox with more mails than there is room for, the older ones stay where they are for good: they would take the
 * place of the new ones.
 */
async function receive(account: AccountRow, context: CallContext): Promise<void> {
  const { db } = context
  const mailbox = await serverAt(account.fetch_host).open(account, context)
  try {
    const notes = notesOf(account, mailbox, db)
    const waiting = await newMails(mailbox, notes, context)
    const room = roomForFetching(db, account, !notes.isOpened)
    const fitting = waiting.slice(0, countFitting(waiting, room))
    await fetchMails(mailbox, fitting, account, notes, context)

    const left = waiting.slice(fitting.length)
    if (left.length && (notes.isOpened || !fitting.length)) refuse(tooLittleRoom(waiting, room))
    if (!notes.isOpened) await leaveBehind(left, account, notes, context)
  } finally {
    mailbox.close()
  }
}

/** The mails that have never been here, the newest first. */
async function newMails(mailbox: Mailbox, notes: MailboxNotes, { db }: CallContext): Promise<WaitingMail[]> {
  if (mailbox.uids.length > largestMailbox) refuse(`收件箱中的邮件超过 ${largestMailbox} 封，无法收取`)
  const found: WaitingMail[] = []
  for await (const mails of mailbox.look(mailbox.uids.filter((uid) => !notes.isWhole(uid))))
    found.push(...db.transaction(() => mails.filter((mail) => !notes.recognises(mail))))
  return found.sort((a, b) => b.received.getTime() - a.received.getTime() || b.uid - a.uid)
}

const sizeHere = ({ size }: WaitingMail) => (size > largestMail ? 0 : size)

function countFitting(waiting: readonly WaitingMail[], room: Room): number {
  const left = { ...room }
  const end = waiting.findIndex((mail) => {
    if (isFull(left)) return true
    left.mails--
    left.bytes -= sizeHere(mail)
    return false
  })
  return end < 0 ? waiting.length : end
}

/** Says how much has to go before the rest can come. */
function tooLittleRoom(waiting: readonly WaitingMail[], room: Room): string {
  const mails = Math.ceil(waiting.length - room.mails)
  const bytes = waiting.reduce((sum, mail) => sum + sizeHere(mail), 0) - room.bytes
  const missing = [mails > 0 && `${mails} 封邮件`, bytes > 0 && `${Math.ceil(bytes / megabyte)} MB`]
  return (
    `邮箱已满，没有收取全部邮件。${quotaText}，${keptForWriting}：` +
    `请先彻底删除 ${missing.filter(Boolean).join('、')}`
  )
}

async function fetchMails(
  mailbox: Mailbox,
  mails: readonly WaitingMail[],
  account: AccountRow,
  notes: MailboxNotes,
  context: CallContext,
): Promise<void> {
  const waiting: Promise<NewMail>[] = []
  let unread = 0
  const storeSome = async (count: number) =>
    storeMails(await Promise.all(waiting.splice(0, count)), account, notes, context)
  try {
    for await (const fetched of mailbox.fetch(mails)) {
      const size = fetched.source?.length ?? 0
      const folder = await storeOf(context).openIncoming()
      unread += size
      const reading = readFetched(fetched, folder, context).finally(() => {
        unread -= size
      })
      // Awaited below, maybe long after it has failed.
      reading.catch(() => undefined)
      waiting.push(reading)
      while (waiting.length >= mostWaiting.mails || unread > mostWaiting.bytes) await storeSome(batchSize)
    }
  } finally {
    while (waiting.length) await storeSome(batchSize)
  }
}

/** Notes what stays in a mailbox that has been opened for the first time, and tells of it in the inbox. */
async function leaveBehind(
  mails: readonly WaitingMail[],
  account: AccountRow,
  notes: MailboxNotes,
  context: CallContext,
): Promise<void> {
  const { db } = context
  const batches = Array.from({ length: Math.ceil(mails.length / 500) }, (_, index) =>
    mails.slice(index * 500, (index + 1) * 500),
  )
  await eachInPieces(batches, (batch) => db.transaction(() => batch.forEach(notes.add)))
  db.transaction(() => {
    notes.setOpened()
    if (!mails.length) return
    const title = `${mails.length} 封较早的邮件没有收取`
    const text = `${account.email} 中的邮件太多，这里只收取了最新的。较早的 ${mails.length} 封仍在原来的邮箱中，请到邮箱网站查看。`
    addNotice(title, text, account, context)
  })
}
