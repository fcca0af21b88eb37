import { randomUUID } from 'node:crypto'
import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { readWords, say, type Words } from '../../common/sentence'
import { onceAtATime, type UnderWay } from '../core/once-at-a-time'
import { operation, refuse, Refused, type CallContext } from '../core/operation'
import { oneAfterAnother } from '../core/said'
import { eachInPieces } from '../core/pace'
import { megabyte } from '../core/quota'
import { storeOf } from '../files'
import { accountsOf, type AccountRow } from './accounts'
import { addNotice, readFetched, storeMails } from './incoming'
import { largestMail, type FetchedMail, type Mailbox, type WaitingMail } from './mail-server'
import { notesOf, type MailboxNotes } from './mailbox-notes'
import { portionsOf } from './portions'
import { isFull, keptForWriting, quotaText, roomForFetching, type Room } from './quota'
import { serverAt } from './servers'

/** Ports of an older way to fetch mails, which this server doesn't know. */
const popPorts = [110, 995]

export function checkFetching({ fetch_port }: AccountRow): void {
  if (popPorts.includes(fetch_port))
    refuse(say`端口 ${fetch_port} 属于 POP3，只能用 IMAP 收取邮件：请把收邮件端口改为 993（SSL）或 143`)
}

/** What is asked for at once. Each time waits for the mail server. */
const looked = { count: 500, size: Infinity }
const fetched = { count: 100, size: 10 * megabyte }

/** In milliseconds. Whoever asks again gets the rest. */
const longestFetch = 3600_000

const running: UnderWay = new Map()
/** What ends a fetch, by its account. */
const fetches = new Map<string, AbortController>()

export const receivingOperations = [
  operation('recmail', { right: 'user' }, (_, context) =>
    onceAtATime(running, context.user.code, () => receiveAll(context)),
  ),
]

/** For an account that is changed or deleted. */
export function stopFetching(id: string): void {
  fetches.get(id)?.abort(new Refused('邮箱账号已更改，收取已停止'))
}

async function receiveAll(context: CallContext): Promise<void> {
  const { db, user } = context
  const faults: Words[] = []
  for (const { id } of accountsOf(db, user)) {
    // The ones before it may have taken long.
    const account = accountsOf(db, user).find((each) => each.id === id)
    if (!account) continue
    const closing = new AbortController()
    fetches.set(id, closing)
    const limit = setTimeout(() => {
      closing.abort(new Refused('收取时间太长，已停止。请再次收取其余邮件'))
    }, longestFetch).unref()
    try {
      checkFetching(account)
      await receive(account, context, closing.signal)
    } catch (error) {
      if (!(error instanceof Refused)) throw error
      faults.push(say`${account.email}：${error.reason}`)
    } finally {
      clearTimeout(limit)
      fetches.delete(id)
      closing.abort()
    }
  }
  if (faults.length) refuse(oneAfterAnother(faults))
}

/**
 * Fetches what is new, the newest first. What has arrived stays when the rest fails, and the rest comes the next time.
 * Of a mailbox with more mails than there is room for, the older ones stay where they are for good: they would take the
 * place of the new ones.
 */
async function receive(account: AccountRow, context: CallContext, closing: AbortSignal): Promise<void> {
  const { db } = context
  const mailbox = await serverAt(account.fetch_host).open(account, context, closing)
  const notes = await notesOf(account, mailbox, db, closing)
  const waiting = await newMails(mailbox, notes, context)
  const room = roomForFetching(db, account, !notes.isOpened)
  const fitting = waiting.slice(0, countFitting(waiting, room))
  const withheld = await fetchMails(mailbox, fitting, account, notes, context)
  await noteReadElsewhere(mailbox, notes, context)

  const left = waiting.slice(fitting.length)
  if (left.length && (notes.isOpened || !fitting.length)) refuse(tooLittleRoom(waiting, room))
  if (!notes.isOpened) await leaveBehind(left, account, notes, context)
  if (withheld.length) refuse(say`邮件服务器没有交出 ${withheld.length} 封邮件：${withheld[0] ?? ''}`)
}

/** The mails that have never been here, the newest first. */
async function newMails(mailbox: Mailbox, notes: MailboxNotes, { db }: CallContext): Promise<WaitingMail[]> {
  const found: WaitingMail[] = []
  const unknown = mailbox.uids.filter((uid) => !notes.isWhole(uid))
  for (const uids of portionsOf(unknown, looked)) {
    const mails = await mailbox.look(uids)
    found.push(...db.transaction(() => mails.filter((mail) => !notes.recognises(mail))))
  }
  return found.sort((a, b) => b.received.getTime() - a.received.getTime() || b.uid - a.uid)
}

/** What has been read in another program since it came. */
async function noteReadElsewhere(
  { read }: Mailbox,
  { unread }: MailboxNotes,
  { db }: CallContext,
): Promise<void> {
  const mails = read.flatMap((uid) => unread.get(uid) ?? [])
  await eachInPieces(portionsOf(mails, looked), (some) =>
    db.transaction(() => {
      for (const id of some) db.run('update mails set read = 1 where id = ?', id)
    }),
  )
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
function tooLittleRoom(waiting: readonly WaitingMail[], room: Room): Words {
  const mails = Math.ceil(waiting.length - room.mails)
  const bytes = waiting.reduce((sum, mail) => sum + sizeHere(mail), 0) - room.bytes
  const missing = [
    ...(mails > 0 ? [say`${mails} 封邮件`] : []),
    ...(bytes > 0 ? [say`${Math.ceil(bytes / megabyte)} MB`] : []),
  ]
  return say`邮箱已满，没有收取全部邮件。${quotaText}，${keptForWriting}：请先彻底删除 ${missing}`
}

/** While some mails are read and stored, the next ones are fetched. Gives the reasons why some didn't come. */
async function fetchMails(
  mailbox: Mailbox,
  mails: readonly WaitingMail[],
  account: AccountRow,
  notes: MailboxNotes,
  context: CallContext,
): Promise<Words[]> {
  const missing: Words[] = []
  if (!mails.length) return missing
  const store = storeOf(context)
  const folder = join(await store.openIncoming(), randomUUID())
  await mkdir(folder)

  async function readAndStore(arrived: readonly FetchedMail[]): Promise<void> {
    const read = await Promise.allSettled(arrived.map((mail) => readFetched(mail, folder, context)))
    const whole = read.flatMap((each) => (each.status === 'fulfilled' ? [each.value] : []))
    await storeMails(whole, account, notes, context)
    const failed = read.find((each) => each.status === 'rejected')
    if (failed) throw failed.reason
  }

  let last = Promise.resolve()
  try {
    for (const some of portionsOf(mails, fetched, sizeHere)) {
      await store.openIncoming()
      const { mails: arrived, withheld = [], fault } = await mailbox.fetch(some, folder)
      const before = last
      last = readAndStore(arrived)
      // Awaited below, maybe long after it has failed.
      last.catch(() => undefined)
      await before
      if (fault) refuse(readWords(fault))
      missing.push(...withheld.map(readWords))
    }
    return missing
  } finally {
    await last.finally(() => store.drop(folder))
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
  await eachInPieces(portionsOf(mails, looked), (some) =>
    db.transaction(() =>
      some.forEach((mail) => {
        notes.add(mail)
      }),
    ),
  )
  const setOpened = () => {
    notes.setOpened()
  }
  if (!mails.length) return setOpened()
  const title = `${mails.length} 封较早的邮件没有收取`
  const text = `${account.email} 中的邮件太多，这里只收取了最新的。较早的 ${mails.length} 封仍在原来的邮箱中，请到邮箱网站查看。`
  await addNotice(title, text, account, context, setOpened)
}
