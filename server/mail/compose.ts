import { createHash, randomUUID } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { say, typed } from '../../common/sentence'
import { refuse, type CallContext } from '../core/operation'
import { storeOf } from '../files'
import type { AccountRow } from './accounts'
import { filesOfMail } from './attachments'
import type { Composing } from './composer'
import { workInProcess } from './mail-process'
import { recipientsIn } from './recipients'
import type { MailHead } from './store'
import { contentIn } from './texts'

/** What a mail says is never there as a whole: everybody would wait meanwhile. */
type Letter = Composing['letter'] & { html: () => AsyncIterable<string> }

/** Writes the mail to a file as it travels, and gives its path. */
export async function compose({ html, ...letter }: Letter, context: CallContext): Promise<string> {
  const store = storeOf(context)
  const path = join(await store.openIncoming(), randomUUID())
  const text = `${path}.html`
  try {
    await writeFile(text, html())
    const done = await workInProcess('compose', { letter, text, path }, context.user.code)
    if (!done) refuse('邮件内容过多或过于复杂，没有发送。请减少正文中的图片，或把它们作为附件发送')
    return path
  } catch (error) {
    await store.drop(path)
    throw error
  } finally {
    await store.drop(text)
  }
}

export function letterOf(mail: MailHead, account: AccountRow, context: CallContext): Letter {
  const { db, user, now } = context
  const store = storeOf(context)
  const thread = mail.thread.split(' ').filter(Boolean)
  return {
    from: { name: user.name, address: account.email },
    to: recipientsIn(mail.recipients),
    cc: recipientsIn(mail.copies),
    subject: mail.title,
    html: () => contentIn(db, mail),
    date: now,
    messageId: mail.message_id,
    inReplyTo: thread.at(-1),
    references: thread,
    attachments: filesOfMail(db, mail.id).map(({ name, stored_name }) => ({
      filename: name,
      path: store.pathOf(stored_name) ?? refuse(say`附件 ${typed(name)} 不存在`),
    })),
  }
}

/**
 * The same for mails that say the same to their readers. Whom else they name doesn't count: after a refusal, addresses
 * are put right, and who has the mail need not get it again for that.
 */
export async function fingerprintOf({ from, subject, html, attachments }: Letter): Promise<string> {
  const files: string[][] = []
  for (const { filename, path } of attachments) files.push([filename, await hashOf(path)])
  // All of it as one JSON text.
  const hash = createHash('sha256').update(`[${JSON.stringify(from)},${JSON.stringify(subject)},"`)
  for await (const piece of html()) hash.update(JSON.stringify(piece).slice(1, -1))
  return hash.update(`",${JSON.stringify(files)}]`).digest('hex')
}

async function hashOf(path: string): Promise<string> {
  const hash = createHash('sha256')
  for await (const piece of createReadStream(path)) hash.update(piece as Buffer)
  return hash.digest('hex')
}
