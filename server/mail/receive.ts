import { randomUUID } from 'node:crypto'
import { Readable } from 'node:stream'
import { operation, refuse, Refused, type CallContext } from '../core/operation'
import { markup } from '../core/page'
import { megabyte } from '../core/quota'
import { storeOf } from '../files'
import type { StoredFile } from '../files/store'
import { accountsOf, type AccountRow } from './accounts'
import { addFiles, dropFiles } from './attachments'
import type { FetchedMail } from './mail-server'
import type { ParsedMail } from './parse'
import { fullMailbox, isFull, roomOf, type Room } from './quota'
import { readInProcess } from './reader-process'
import { serverAt } from './servers'
import { addMail } from './store'

/** Ports of an older way to fetch mails, which this server doesn't know. */
const popPorts = [110, 995]

export function checkFetching({ fetch_port }: AccountRow): void {
  if (popPorts.includes(fetch_port))
    refuse(`端口 ${fetch_port} 属于 POP3，只能用 IMAP 收取邮件：请把收邮件端口改为 993（SSL）或 143`)
}

/** A mail in the database's words, with files that belong to nothing yet. */
interface NewMail {
  fetched: Pick<FetchedMail, 'validity' | 'uid' | 'received'>
  mail: Omit<ParsedMail, 'files'>
  files: (StoredFile & { name: string })[]
}

/** So many mails are stored together: each time waits for the disk. */
const batchSize = 50
/** What may wait for being read while more arrives. */
const mostWaiting = { mails: 2 * batchSize, bytes: 100 * megabyte }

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

/** Fetches what is new. What has arrived stays when the rest fails, and the rest comes the next time. */
async function receive(account: AccountRow, context: CallContext): Promise<void> {
  const { db } = context
  const room = roomOf(db, account.owner)
  const known = new Set(
    db
      .all<{ validity: string; uid: number }>(
        'select validity, uid from fetched_mails where owner = ? and email = ? and host = ?',
        ...mailboxOf(account),
      )
      .map(({ validity, uid }) => `${validity} ${uid}`),
  )
  const isKnown = (validity: string, uid: number) => known.has(`${validity} ${uid}`)
  const waiting: Promise<NewMail>[] = []
  let unread = 0
  const storeSome = async (count: number) => {
    const mails = await Promise.all(waiting.splice(0, count))
    await storeMails(mails, account, context)
  }
  try {
    const mailbox = { isKnown, room: Math.max(room.mails, 0) }
    for await (const fetched of serverAt(account.fetch_host).fetch(account, mailbox, context)) {
      if (isFull(room)) break
      const folder = await storeOf(context).openIncoming()
      takeRoom(room, fetched)
      unread += fetched.size
      const reading = readFetched(fetched, folder, context).finally(() => {
        unread -= fetched.size
      })
      // Awaited below, maybe long after it has failed.
      reading.catch(() => undefined)
      waiting.push(reading)
      while (waiting.length >= mostWaiting.mails || unread > mostWaiting.bytes) await storeSome(batchSize)
    }
  } finally {
    while (waiting.length) await storeSome(batchSize)
  }
  if (isFull(room)) refuse(`邮箱已满，没有收取全部邮件。${fullMailbox}`)
}

function takeRoom(room: Room, { size }: FetchedMail): void {
  room.mails--
  room.bytes -= size
}

const mailboxOf = ({ owner, email, fetch_host }: AccountRow) => [owner, email, fetch_host] as const

async function readFetched(
  { source, size, head, ...fetched }: FetchedMail,
  folder: string,
  context: CallContext,
): Promise<NewMail> {
  const store = storeOf(context)
  if (!source) {
    const text = `这封邮件太大（${Math.round(size / megabyte)} MB），没有收取，请到邮箱网站查看。`
    return { fetched, mail: { ...notice(text), ...head }, files: [] }
  }
  const parsed = await readInProcess({ source, folder }, context.user.code)
  if (!parsed) {
    const name = '原始邮件.eml'
    const file = { ...(await store.keep(await store.receive(Readable.from([source])), name)), name }
    return { fetched, mail: notice('这封邮件的格式无法读取，原文在附件中。'), files: [file] }
  }
  const { files, ...mail } = parsed
  const kept = []
  for (const { received, name } of files) {
    const clean = fileName(name)
    kept.push({ ...(await store.keep(received, clean)), name: clean })
  }
  return { fetched, mail, files: kept }
}

const notice = (text: string): NewMail['mail'] => ({
  sender: '',
  senderName: '',
  recipients: [],
  copies: [],
  title: '无法显示的邮件',
  content: `<p>${markup(text)}</p>`,
})

/** All or nothing: a mail and the note that it has been fetched. */
async function storeMails(mails: NewMail[], account: AccountRow, context: CallContext): Promise<void> {
  const { db, now } = context
  const owner = account.owner
  const twice = db.transaction(() =>
    mails.filter(({ fetched: { validity, uid, received }, mail, files }) => {
      const noted = db.run(
        'insert or ignore into fetched_mails (owner, email, host, validity, uid) values (?, ?, ?, ?, ?)',
        ...mailboxOf(account),
        validity,
        uid,
      )
      if (!noted.changes) return true
      const id = randomUUID()
      addMail(db, {
        id,
        owner,
        folder: 'inbox',
        time: (isNaN(received.getTime()) ? now : received).toISOString(),
        account: account.email,
        // Nobody outside passes for a colleague, who stands here as "[code]name".
        sender: line(mail.sender).replace(/^\[/, ''),
        sender_name: line(mail.senderName),
        recipients: list(mail.recipients),
        copies: list(mail.copies),
        title: line(mail.title),
        content: clean(mail.content),
      })
      addFiles(db, { id, owner }, files, now)
      return false
    }),
  )
  await dropFiles(
    context,
    twice.flatMap(({ files }) => files),
  )
}

/** The database takes no such character, and addresses of downloads no half of a pair. */
const clean = (text: string) => text.replaceAll('\0', '').replace(/\p{Surrogate}/gu, '')

const line = (text: string) => clean(text).replace(/\s+/g, ' ').trim().slice(0, 1000)

/** Joined by ",", which in the single address would make two of it. */
const list = (addresses: readonly string[]) =>
  addresses
    .slice(0, 1000)
    .map((address) => line(address).replaceAll(',', ' '))
    .join(',')

/** Without folders, and without the signs that make a name look like another: "exe.pdf" written backwards. */
const fileName = (name: string) => {
  const safe = line(name)
    .replace(/.*[\\/]/, '')
    .replace(/[\p{Cc}\p{Cf}]/gu, '')
  return safe.length > 200 ? safe.slice(-200) : safe || '附件'
}
