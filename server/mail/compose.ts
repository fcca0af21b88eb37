import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import type { Readable } from 'node:stream'
import { createTransport } from 'nodemailer'
import { refuse, type CallContext } from '../core/operation'
import { megabyte } from '../core/quota'
import { storeOf } from '../files'
import type { AccountRow } from './accounts'
import { filesOfMail } from './attachments'
import { addressesIn } from './recipients'
import { largestMail } from './mail-server'
import type { MailRow } from './store'

/** Only puts mails together. Pictures in the text become parts of the mail. */
const composer = createTransport({
  streamTransport: true,
  newline: 'windows',
  attachDataUrls: true,
  disableFileAccess: true,
  disableUrlAccess: true,
})

/** Writes the mail to a file as it travels, and gives its path. */
export async function compose(mail: MailRow, account: AccountRow, context: CallContext): Promise<string> {
  const { db, user, now } = context
  const store = storeOf(context)
  const [, domain = ''] = account.email.split('@')
  const { message } = await composer.sendMail({
    from: { name: user.name, address: account.email },
    to: addressesIn(mail.recipients).map(plainAddress),
    cc: addressesIn(mail.copies).map(plainAddress),
    subject: mail.title,
    html: mail.content,
    date: now,
    // The same for a mail that has to be sent again, so that servers can tell.
    messageId: `<${mail.id.replace(/[^\w-]/g, '')}@${domain}>`,
    attachments: filesOfMail(db, mail.id).map(({ name, stored_name }) => ({
      filename: name,
      content: createReadStream(store.pathOf(stored_name) ?? refuse(`附件 ${name} 不存在`)),
    })),
  })
  const path = await store.receive(message as Readable)
  if ((await stat(path)).size <= largestMail) return path
  await store.drop(path)
  return refuse(`邮件太大，连同附件最多 ${Math.floor((largestMail / megabyte) * 0.7)} MB`)
}

/** As a record: in a text, some characters would have a meaning. */
const plainAddress = (address: string) => ({ name: '', address })
