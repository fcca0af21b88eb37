/** Opens a mailbox elsewhere, by IMAP, and fetches its mails. This runs in a process of its own, for one mailbox. */
import { randomUUID } from 'node:crypto'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { ImapFlow, type FetchQueryObject } from 'imapflow'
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

export async function openMailbox(connection: Connection): Promise<Pick<Mailbox, 'validity' | 'uids'>> {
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
    if (uids.length > largestMailbox) refuse(`收件箱中的邮件超过 ${largestMailbox} 封，无法收取`)
    return { validity: String(uidValidity), uids }
  } catch (error) {
    throw error instanceof Refused ? error : new Refused(`收邮件服务器：${reasonOf(error)}`)
  }
}

export async function lookAt(uids: readonly number[]): Promise<WaitingMail[]> {
  const wanted = new Set(uids)
  const found = new Map<number, WaitingMail>()
  const query = { size: true, internalDate: true, headers: tellingHeaders }
  let rows = 0
  for await (const { uid, size = 0, internalDate, headers } of answersTo(uids, query)) {
    const received = timeOf(internalDate)
    const identity = identityOf({ head: headers ?? Buffer.of(), size, received })
    if (wanted.has(uid)) found.set(uid, { uid, size, received, identity })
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
  try {
    for await (const mail of mailsOf(fetching)) mails.push(mail)
    return { mails }
  } catch (error) {
    if (error instanceof Refused) return { mails, fault: error.message }
    throw error
  }
}

async function* mailsOf({ mails, folder }: Fetching): AsyncGenerator<FetchedMail> {
  for (const mail of mails) if (mail.size > largestMail) yield { ...mail, head: await headOf(mail.uid) }
  const fitting = new Map(mails.filter(({ size }) => size <= largestMail).map((mail) => [mail.uid, mail]))
  if (!fitting.size) return
  // They were chosen by the sizes that the server told, and some servers only guess.
  let room = 10 * megabyte
  for (const { size } of fitting.values()) room += 2 * size
  for await (const { uid, source } of answersTo([...fitting.keys()], { source: true })) {
    const mail = fitting.get(uid)
    if (!mail || !source) continue
    fitting.delete(uid)
    room -= source.length
    if (room < 0) refuseAnswer()
    const path = join(folder, randomUUID())
    await writeFile(path, source, { flag: 'wx' })
    yield { ...mail, path }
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
  throw error instanceof Refused ? error : new Refused(`收取中断：${reasonOf(error)}`)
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
