import { randomUUID } from 'node:crypto'
import { Readable } from 'node:stream'
import type { CallContext } from '../core/operation'
import { markup } from '../core/page'
import { megabyte } from '../core/quota'
import { storeOf } from '../files'
import type { StoredFile } from '../files/store'
import type { AccountRow } from './accounts'
import { addFiles, dropFiles } from './attachments'
import { workInProcess } from './mail-process'
import type { FetchedMail, WaitingMail } from './mail-server'
import type { MailboxNotes } from './mailbox-notes'
import type { ParsedMail } from './parse'
import { longestAddress, readAddress } from './recipients'
import { addMail } from './store'
import { threadOf } from './threads'

/** A mail in the database's words, with files that belong to nothing yet. */
export interface NewMail {
  waiting: WaitingMail
  mail: Partial<Omit<ParsedMail, 'files'>> & Pick<ParsedMail, 'title' | 'content'>
  files: (StoredFile & { name: string })[]
}

export async function readFetched(
  { source, head, ...waiting }: FetchedMail,
  folder: string,
  context: CallContext,
): Promise<NewMail> {
  const store = storeOf(context)
  if (!source) {
    const text = `这封邮件太大（${Math.round(waiting.size / megabyte)} MB），没有收取，请到邮箱网站查看。`
    return { waiting, mail: { ...notice(text), ...head }, files: [] }
  }
  const parsed = (await workInProcess('read', { source, folder }, context.user.code))?.value
  if (!parsed) {
    const name = '原始邮件.eml'
    const file = { ...(await store.keep(await store.receive(Readable.from([source])), name)), name }
    return { waiting, mail: notice('这封邮件的格式无法读取，原文在附件中。'), files: [file] }
  }
  const { files, ...mail } = parsed
  const kept = []
  for (const { received, name } of files) {
    const clean = fileName(name)
    kept.push({ ...(await store.keep(received, clean)), name: clean })
  }
  return { waiting, mail, files: kept }
}

const notice = (text: string, title = '无法显示的邮件'): NewMail['mail'] => ({
  title,
  content: `<p>${markup(text)}</p>`,
})

/** All or nothing: a mail and the note that it has been fetched. */
export async function storeMails(
  mails: readonly NewMail[],
  account: AccountRow,
  notes: MailboxNotes,
  context: CallContext,
): Promise<void> {
  const { db, now } = context
  const { owner } = account
  const twice = db.transaction(() =>
    mails.filter(({ waiting, mail, files }) => {
      if (notes.has(waiting.uid)) return true
      notes.add(waiting)
      const id = addReceived(mail, waiting.received, account, context)
      addFiles(db, { id, owner }, files, now)
      return false
    }),
  )
  await dropFiles(
    context,
    twice.flatMap(({ files }) => files),
  )
}

/** Tells in the inbox what is not there. */
export function addNotice(title: string, text: string, account: AccountRow, context: CallContext): void {
  addReceived(notice(text, title), context.now, account, context)
}

function addReceived(mail: NewMail['mail'], received: Date, account: AccountRow, { db }: CallContext) {
  const id = randomUUID()
  addMail(db, {
    id,
    owner: account.owner,
    folder: 'inbox',
    time: received.toISOString(),
    account: account.email,
    // Nobody outside passes for a colleague, who stands here as "[code]name".
    sender: listed([mail.sender ?? '']).replace(/^\[/, ''),
    sender_name: line(mail.senderName ?? ''),
    recipients: listed(mail.recipients),
    copies: listed(mail.copies),
    reply_to: listed(mail.replyTo?.flatMap((address) => readAddress(address) ?? [])),
    message_id: threadOf([mail.messageId ?? '']),
    thread: threadOf(mail.thread ?? []),
    title: line(mail.title),
    content: clean(mail.content),
  })
  return id
}

/** The database takes no such character, and addresses of downloads no half of a pair. */
const clean = (text: string) => text.replaceAll('\0', '').replace(/\p{Surrogate}/gu, '')

const line = (text: string) => clean(text).replace(/\s+/g, ' ').trim().slice(0, 1000)

/** Joined by ",", which in the single address would make two of it. What is cut off one would make it another. */
const listed = (addresses: readonly string[] = []) =>
  addresses
    .slice(0, 1000)
    .map((address) => line(address).replaceAll(',', ' '))
    .filter((address) => address.length <= longestAddress)
    .join(',')

/** Without folders, and without the signs that make a name look like another: "exe.pdf" written backwards. */
const fileName = (name: string) => {
  const safe = line(name)
    .replace(/.*[\\/]/, '')
    .replace(/[\p{Cc}\p{Cf}]/gu, '')
  return safe.length > 200 ? safe.slice(-200) : safe || '附件'
}
