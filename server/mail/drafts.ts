import { createHash, randomUUID } from 'node:crypto'
import { say, typed, type Words } from '../../common/sentence'
import { shortened } from '../../common/shortened'
import { filesChanged, longestEntry, wentOn, type MailMessage } from '../../common/wire/mail'
import { textOf } from '../core/call'
import { refuse, type CallContext } from '../core/operation'
import { updateRow } from '../core/rows'
import { findAccount } from './accounts'
import { addFiles, copyFiles, deleteMails, dropFiles, filesOfMail } from './attachments'
import { noteDelivered } from './outside'
import { checkRoom } from './quota'
import { isSending } from './sending'
import { claimKey, entryOf, ownMail, versionOf, writableMail, type MailHead } from './store'
import type { NamedText } from './texts'
import { threadAfter } from './threads'

/** A mail as its page sends it. */
export interface WrittenMail {
  mail: MailMessage
  /** What it says, as it has been stored. */
  text: NamedText
  /** The `id` names the mail that this one is a copy of. */
  isCopy: boolean
  /** Made up by the page: what comes twice under it is one mail. */
  editkey: string
  /** Which version of the mail the page has opened. */
  basekey: string
  /** "sent" when a copy of a sent mail is to go out again. Other copies answer or forward the original. */
  copytype: string
  /** The names of the attachments that the page shows, by their ids. A page that is still loading them sends nothing. */
  files: Record<string, unknown> | undefined
}

const longestLine = 1000
/** All recipients together, joined by ",". */
const longestList = 100_000

export function readMail(data: Record<string, unknown>): MailMessage {
  const text = (name: string, longest: number, title: Words = say`参数 ${name} `) => {
    const value = textOf(data[name]).trim()
    return value.length > longest ? refuse(say`${title}太长，最多 ${longest} 个字符`) : value
  }
  const list = (name: string, title: string) => {
    const entries = text(name, longestList, title)
    const wrong = entries.split(',').find((entry) => entry.length > longestEntry)
    return wrong
      ? refuse(say`${title} ${typed(shortened(wrong.trim()))} 太长，最多 ${longestEntry} 个字符`)
      : entries
  }
  return {
    mailfrom: text('mailfrom', longestLine),
    mailto: list('mailto', '收件人'),
    mailcc: list('mailcc', '抄送人'),
    title: text('title', longestLine, '主题').replace(/\s+/g, ' '),
    content: textOf(data.content),
    id: text('id', longestLine) || refuse('缺少参数 id'),
    innermail: text('innermail', longestLine) === '1' ? '1' : '0',
  }
}

/** The key that a written mail has or gets. */
export function keyOf({ mail, isCopy, editkey }: WrittenMail, { user }: CallContext): string {
  if (!isCopy) return mail.id
  if (!editkey) return randomUUID()
  return createHash('sha256')
    .update(JSON.stringify([user.code, mail.id, editkey]))
    .digest('hex')
    .slice(0, 32)
}

/**
 * Stores a written mail among the drafts. A copy gets copies of the original's attachments, once; an answer doesn't send
 * them back. What was written on a mail stays when that is deleted meanwhile.
 */
export async function storeDraft(written: WrittenMail, key: string, context: CallContext): Promise<void> {
  const { db, user, now } = context
  const { mail, isCopy } = written
  checkRoom(db, user.code)
  const before = ownMail(db, user, key)
  if (before) await noteDelivered(before, context)
  const original = isCopy ? ownMail(db, user, mail.id) : undefined
  const thread = original && threadOfCopy(original, written)
  const isAnswer = written.copytype === 'remail'
  const files = original && !before && !isAnswer ? await copyFiles(context, mail.id) : []
  let areFiled = false
  try {
    db.transaction(() => {
      // The same copy may have come in a second request meanwhile.
      const isNew = !ownMail(db, user, key)
      claimKey(db, user, key, now)
      const stored = writableMail(db, user, key)
      checkIsLatest(written, stored)
      // Until a copy is stored, its page shows the files of the original.
      checkFiles(written, isNew ? mail.id : key, context)
      writeMail(written, stored, thread ?? stored.thread, context)
      if (isNew) addFiles(db, { id: key, owner: user.code }, files, now)
      areFiled = isNew
    })
  } finally {
    if (!areFiled) await dropFiles(context, files)
  }
}

/** Another window may have added some, or deleted some or the whole mail. */
function checkFiles(written: WrittenMail, key: string, context: CallContext): void {
  const changes = fileChanges(written, key, context)
  if (changes) refuse(changes, { result: key === written.mail.id ? filesChanged : wentOn })
}

/** How the attachments under a key differ from those that the page shows. */
export function fileChanges({ files, mail }: WrittenMail, key: string, { db, user }: CallContext): Words {
  if (!files) return ''
  // Of a copy that was stored, a page that got no answer knows the names alone.
  const known = key === mail.id ? 'id' : 'name'
  const shown = Object.entries(files).map(([id, name]) => ({ id, name: textOf(name) }))
  const stored = ownMail(db, user, key) ? filesOfMail(db, key) : []
  const namesBut = (some: typeof shown, others: typeof shown) => {
    const left = new Set(others.map((file) => file[known]))
    const names = some.filter((file) => !left.has(file[known])).map(({ name }) => name)
    return shortened(names.join('、'), 1000)
  }
  const [gone, added] = [namesBut(shown, stored), namesBut(stored, shown)]
  if (gone && added) return say`附件 ${typed(gone)} 已在另一个窗口中被删除，邮件中还有附件 ${typed(added)}`
  if (gone) return say`附件 ${typed(gone)} 已在另一个窗口中被删除`
  return added && say`邮件中还有附件 ${typed(added)}`
}

const threadOfCopy = (original: MailHead, { copytype }: WrittenMail) =>
  copytype === 'sent' ? original.thread : threadAfter(original)

/** Another window may have written on since the page opened the mail. */
function checkIsLatest({ editkey, basekey }: WrittenMail, stored: MailHead): void {
  if (!editkey || !stored.editkey || editkey === stored.editkey || basekey === versionOf(stored)) return
  refuse('这封草稿已在另一个窗口中修改', { result: wentOn })
}

function writeMail(
  { mail, text, editkey }: WrittenMail,
  stored: MailHead,
  thread: string,
  { db, user, now }: CallContext,
): void {
  const isInternal = mail.innermail === '1'
  const account = isInternal ? undefined : findAccount(db, user, mail.mailfrom)
  const email = account?.email ?? ''
  const from = { internal: Number(isInternal), sender: isInternal ? entryOf(user) : email, account: email }
  const to = { recipients: mail.mailto, copies: mail.mailcc }
  const written = { title: mail.title, ...text, time: now.toISOString(), editkey, thread }
  updateRow(db, 'mails', { id: stored.id }, { folder: 'draft', ...from, ...to, ...written })
}

/** What a page has uploaded for a mail that it never saved. */
export async function dropAbandoned(context: CallContext): Promise<void> {
  const { db, user, now } = context
  const limit = new Date(now.getTime() - 7 * 86_400_000).toISOString()
  const keys = db.list("select id from mails where owner = ? and folder = '' and time < ?", user.code, limit)
  if (keys.length) await deleteMails(context, keys, [''])
}

export function checkNotSending(key: string): void {
  if (isSending(key)) refuse('邮件正在发送，请稍候')
}
