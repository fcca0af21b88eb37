/** Opens a mailbox elsewhere, by IMAP, and fetches its mails. This runs in a process of its own, for one mailbox. */
import { randomUUID } from 'node:crypto'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { ImapFlow, type FetchMessageObject, type FetchQueryObject } from 'imapflow'
import { say, type Words } from '../../common/sentence'
import { shortened } from '../../common/shortened'
import { megabyte } from '../core/quota'
import { refuse, Refused } from '../core/refusal'
import { optionsFor, reasonOf, type Connection } from './connection'
import { identityOf, tellingHeaders } from './identity'
import {
  largestMail,
  largestMailbox,
  type Fetched,
  type FetchedMail,
  type Mailbox,
  type WaitingMail,
} from './mail-server'

/** In bytes. The longest line that servers have reason to send names all mails of a mailbox. */
const longestLine = 10 * megabyte

let opened: ImapFlow | undefined

export async function openMailbox(
  connection: Connection,
): Promise<Pick<Mailbox, 'validity' | 'uids' | 'read'>> {
  const client = new ImapFlow({
    ...(await optionsFor(connection)),
    // Whoever fetches looks on.
    socketTimeout: 60_000,
    logger: false,
    disableAutoIdle: true,
    // What is larger is never asked for. Some servers count a little less than they send.
    maxLiteralSize: largestMail + megabyte,
    maxLineLength: longestLine,
    maxResponseSize: largestMail + megabyte + longestLine,
  })
  // The work that is under way fails with the same reason.
  client.on('error', () => undefined)
  opened = client
  try {
    await client.connect()
    const { uidValidity } = await client.mailboxOpen('INBOX', { readOnly: true })
    const uids = (await client.search({ all: true }, { uid: true })) || []
    if (uids.length > largestMailbox) refuse(say`收件箱中的邮件超过 ${largestMailbox} 封，无法收取`)
    const read = (uids.length && (await client.search({ seen: true }, { uid: true }))) || []
    return { validity: String(uidValidity), uids, read }
  } catch (error) {
    throw error instanceof Refused ? error : new Refused(say`收邮件服务器：${reasonOf(error)}`)
  }
}

export async function lookAt(uids: readonly number[]): Promise<WaitingMail[]> {
  const wanted = new Set(uids)
  const found = new Map<number, WaitingMail>()
  const query = { size: true, internalDate: true, flags: true, headers: tellingHeaders }
  let rows = 0
  for await (const { uid, size = 0, internalDate, flags, headers } of answersTo(uids, query)) {
    const received = timeOf(internalDate)
    const identity = identityOf({ head: headers ?? Buffer.of(), size, received })
    // Deleted mails stay there, marked as such, until somebody tidies up.
    if (wanted.has(uid) && !flags?.has('\\Deleted'))
      found.set(uid, { uid, size, received, identity, isRead: Boolean(flags?.has('\\Seen')) })
    // A few more are news about other mails.
    if (++rows > 10 * uids.length + 5000) refuseAnswer()
  }
  return [...found.values()]
}

export interface Fetching {
  mails: readonly WaitingMail[]
  /** Where their sources go. */
  folder: string
}

/** What has arrived stays when the connection breaks. */
export async function fetchMails(fetching: Fetching): Promise<Fetched> {
  const mails: FetchedMail[] = []
  const withheld: Words[] = []
  try {
    for await (const mail of mailsOf(fetching, withheld)) mails.push(mail)
    return { mails, withheld }
  } catch (error) {
    if (error instanceof Refused) return { mails, withheld, fault: error.reason }
    throw error
  }
}

async function* mailsOf({ mails, folder }: Fetching, withheld: Words[]): AsyncGenerator<FetchedMail> {
  for (const mail of mails) if (mail.size > largestMail) yield { ...mail, head: await headOf(mail.uid) }
  const fitting = new Map(mails.filter(({ size }) => size <= largestMail).map((mail) => [mail.uid, mail]))
  if (!fitting.size) return
  // They were chosen by the sizes that the server told, and some servers only guess.
  let room = 10 * megabyte
  for (const { size } of fitting.values()) room += 2 * size
  for await (const { uid, source } of sourcesOf([...fitting.keys()], withheld)) {
    const mail = fitting.get(uid)
    if (!mail) continue
    fitting.delete(uid)
    room -= source.length
    if (room < 0) refuseAnswer()
    const path = join(folder, randomUUID())
    await writeFile(path, source, { flag: 'wx' })
    yield { ...mail, path }
  }
}

type MailSource = Required<Pick<FetchMessageObject, 'uid' | 'source'>>

/** More than a server has that are broken. */
const mostWithheld = 10

/**
 * Because of a single mail that is broken there, some servers refuse all that were asked for with it. So the others are
 * asked for in smaller groups.
 */
async function* sourcesOf(uids: readonly number[], withheld: Words[]): AsyncGenerator<MailSource> {
  const missing = new Set(uids)
  const empty = new Set<number>()
  try {
    for await (const { uid, source } of mailbox().fetch([...uids], { source: true }, { uid: true })) {
      if (source?.length) {
        missing.delete(uid)
        yield { uid, source }
      } else empty.add(uid)
    }
    // What is not even named was deleted meanwhile.
    for (const uid of missing) if (empty.has(uid)) withheld.push('答复中没有邮件内容')
  } catch (error) {
    const { responseStatus, code } = error as { responseStatus?: string; code?: string }
    if (responseStatus !== 'NO' || code === 'ETHROTTLE') interrupted(error)
    if (uids.length === 1 && missing.size) withheld.push(reasonOf(error))
    if (withheld.length > mostWithheld) interrupted(error)
    if (uids.length === 1) return
    const rest = [...missing]
    const half = Math.ceil(rest.length / 2)
    for (const some of [rest.slice(0, half), rest.slice(half)])
      if (some.length) yield* sourcesOf(some, withheld)
  }
}

async function* answersTo(uids: readonly number[], query: FetchQueryObject) {
  try {
    yield* mailbox().fetch([...uids], query, { uid: true })
  } catch (error) {
    interrupted(error)
  }
}

const mailbox = () => opened ?? refuse('收取中断')

function interrupted(error: unknown): never {
  throw error instanceof Refused ? error : new Refused(say`收取中断：${reasonOf(error)}`)
}

const refuseAnswer = () => refuse('收取中断：邮件服务器的答复无效')

function timeOf(date: Date | string | undefined): Date {
  const time = new Date(date ?? NaN)
  return isNaN(time.getTime()) ? new Date() : time
}

async function headOf(uid: number): Promise<FetchedMail['head']> {
  const found = await mailbox().fetchOne(uid, { envelope: true }, { uid: true }).catch(interrupted)
  const { from, subject } = (found && found.envelope) || {}
  return { sender: shortened(from?.[0]?.address ?? '', 1000), title: shortened(subject ?? '', 1000) }
}
