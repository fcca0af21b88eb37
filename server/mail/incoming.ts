/*
 * Turns fetched mails into rows, texts and files of the inbox. `readFetched` comes first, once for
 * each mail: it has the mail parsed or puts a notice in its place, and moves the attachments into
 * the file store. `storeMails` then writes the mails in portions and drops the files of those it
 * didn't add. `addNotice` puts a message in the inbox through the same `addReceived`, but without
 * files.
 */
import { randomUUID } from 'node:crypto'
import type { Db } from '../core/database'
import type { CallContext } from '../core/operation'
import { markup } from '../core/page'
import { yieldToOthers } from '../core/pace'
import { megabyte } from '../core/quota'
import { storeOf } from '../files'
import type { StoredFile } from '../files/store'
import type { AccountRow } from './accounts'
import { addFiles, dropFiles } from './attachments'
import { workInProcess } from './mail-process'
import type { FetchedMail, WaitingMail } from './mail-server'
import type { MailboxNotes } from './mailbox-notes'
import { portionsOf } from './portions'
import { storableMail, type StorableMail } from './storable'
import { addMail } from './store'
import { withTexts, type NamedText } from './texts'

/** A mail with files that belong to nothing yet. */
export interface NewMail extends Pick<StorableMail, 'row' | 'content'> {
  waiting: WaitingMail
  files: (StoredFile & { name: string })[]
}

export async function readFetched(
  { path, head, ...waiting }: FetchedMail,
  folder: string,
  context: CallContext,
): Promise<NewMail> {
  // Without a path there is nothing to parse. That case and a parser that returns nothing both end
  // in `unreadMail`.
  const read = path && (await workInProcess('read', { path, folder }, context.user.code))?.value
  const { files, ...mail } = read || unreadMail({ path, head, ...waiting })
  const store = storeOf(context)
  const kept = []
  for (const { received, name } of files) kept.push({ ...(await store.keep(received, name)), name })
  // Must come after the loop: for an unreadable mail the file at `path` is itself the attachment
  // that is being kept.
  if (path) await store.drop(path)
  return { ...mail, waiting, files: kept }
}

/**
 * With a path the mail was fetched but couldn't be read, so the original is attached. Without one
 * it was left in the mailbox, and what is known from `head` replaces the same fields of the
 * notice.
 */
function unreadMail({ path, head, size }: FetchedMail): StorableMail {
  if (path) {
    const files = [{ received: path, name: '原始邮件.eml' }]
    return storableMail({ ...notice('这封邮件的格式无法读取，原文在附件中。'), files })
  }
  const text = `这封邮件太大（${Math.round(size / megabyte)} MB），没有收取，请到邮箱网站查看。`
  return storableMail({ ...notice(text), ...head })
}

const notice = (text: string, title = '无法显示的邮件') => ({ title, content: `<p>${markup(text)}</p>` })

/** What is stored at once, with its length in characters: each time waits for the disk. */
const storedAtOnce = { count: 50, size: 2_000_000 }

/** All or nothing: a mail and the note that it has been fetched. */
export async function storeMails(
  mails: readonly NewMail[],
  account: AccountRow,
  notes: MailboxNotes,
  context: CallContext,
): Promise<void> {
  const { db, now } = context
  const { owner } = account
  // Starts with all mails and shrinks as portions are stored. Whatever is left at the end loses
  // its files.
  const unwanted = new Set(mails)
  const add = ({ waiting, row, files }: NewMail, text?: NamedText) => {
    // Asked inside the transaction, just before adding, so that a uid noted meanwhile doesn't
    // bring the mail in twice.
    if (notes.has(waiting.uid)) return false
    const id = addReceived({ ...row, ...text }, waiting, account, db)
    notes.add(waiting, id)
    addFiles(db, { id, owner }, files, now)
    return true
  }
  try {
    for (const some of portionsOf(mails, storedAtOnce, ({ content }) => content.length)) {
      const contents = some.map(({ content }) => content)
      // `filter` does the adding as well as the choosing: it returns the mails that were new.
      // Texts and mails belong together by position.
      const added = await withTexts(db, contents, (texts) =>
        db.transaction(() => some.filter((mail, at) => add(mail, texts[at]))),
      )
      // Reached only when the transaction has succeeded. If it throws, this portion and the later
      // ones stay unwanted, while earlier portions keep their files.
      for (const mail of added) unwanted.delete(mail)
      await yieldToOthers()
    }
  } finally {
    // Runs after success too, for the files of mails that had already been noted.
    await dropFiles(
      context,
      [...unwanted].flatMap(({ files }) => files),
    )
  }
}

/** Tells in the inbox what is not there, and does all that with `note` or nothing. */
export async function addNotice(
  title: string,
  text: string,
  account: AccountRow,
  { db, now }: CallContext,
  note: () => void,
): Promise<void> {
  const { row, content } = storableMail(notice(text, title))
  await withTexts(db, [content], ([named]) =>
    db.transaction(() => {
      // In the same transaction as the mail, so if `note` throws, no notice is added.
      note()
      addReceived({ ...row, ...named }, { received: now, isRead: false }, account, db)
    }),
  )
}

function addReceived(
  row: StorableMail['row'] & Partial<NamedText>,
  { received, isRead }: Pick<WaitingMail, 'received' | 'isRead'>,
  { owner, email }: AccountRow,
  db: Db,
): string {
  const id = randomUUID()
  const place = {
    folder: 'inbox',
    time: received.toISOString(),
    account: email,
    read: Number(isRead),
  } as const
  // `place` is spread last, so nothing in the row can change the folder, time or account.
  addMail(db, { ...row, id, owner, ...place })
  return id
}
