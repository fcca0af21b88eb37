/*
 * Answers requests to open a mail or download one of its attachments. Each operation first looks
 * the mail up together with the user who asks, then either turns the row into the field names of
 * the wire, with its content fetched separately, or sends a stored file. Opening a received mail
 * also marks it as read, while the two operations for stored mails change nothing here.
 */
import type { MailAttachment, ReceivedMail, StoredMail } from '../../common/wire/mail'
import { timeOf } from '../core/dates'
import { ifWritable, type Db } from '../core/database'
import { operation, refuse, reply, required } from '../core/operation'
import { storeOf } from '../files'
import { sendFile } from '../files/download'
import type { FileRow } from '../files/owners'
import { filesOfMail } from './attachments'
import { knownMail, ownMail, versionOf, type MailHead } from './store'
import { contentOf } from './texts'

const storedMail = async (mail: MailHead, db: Db): Promise<StoredMail> => ({
  id: mail.id,
  innermail: String(mail.internal),
  mailfrom: mail.sender,
  mailto: mail.recipients,
  mailcc: mail.copies,
  title: mail.title,
  content: await contentOf(db, mail),
  ddate: timeOf(mail.time),
  email: mail.account,
  editkey: versionOf(mail),
  replyto: mail.reply_to,
})

const receivedMail = async (mail: MailHead, db: Db): Promise<ReceivedMail> => ({
  id: mail.id,
  cfrom: mail.sender,
  cto: mail.recipients,
  ccc: mail.copies,
  ctitle: mail.title,
  ccontent: await contentOf(db, mail),
  ddate: timeOf(mail.time),
  creplyto: mail.reply_to,
})

const byKey = { fields: { key: required }, right: 'user' } as const

export const readingOperations = [
  operation(
    'recmaildata',
    { fields: { mailid: required }, right: 'user' },
    async ({ mailid }, { db, user }) => {
      // The lookup has to come first: it takes the user into account, whereas the update below
      // goes by the id alone.
      const mail = knownMail(db, user, mailid)
      ifWritable(db, () => db.run('update mails set read = 1 where id = ?', mail.id))
      const attachments = filesOfMail(db, mail.id).map(({ id, name }): MailAttachment => ({
        id,
        cfilename: name,
      }))
      return reply({ result: await receivedMail(mail, db), result1: attachments })
    },
  ),

  operation('maildata', byKey, ({ key }, { db, user }) => storedMail(knownMail(db, user, key), db)),
  operation('maildata1', byKey, ({ key }, { db, user }) => storedMail(knownMail(db, user, key), db)),

  // Opened in a window of its own, which has nothing but the cookie to say who asks.
  operation(
    'downatt',
    { fields: { attid: required }, right: 'user', plain: true, page: true },
    ({ attid }, context) => {
      const { db, user } = context
      // The file's row doesn't say whose it is, so its record_key leads to the mail, which must be
      // the user's own. A missing file and somebody else's get the same answer, which doesn't tell
      // whether the id exists.
      const file = db.one<FileRow>("select * from files where id = ? and model = 'mail'", attid)
      if (!file || !ownMail(db, user, file.record_key)) return refuse('附件不存在或已被删除')
      return sendFile(storeOf(context).pathOf(file.stored_name), file.name, 'attachment')
    },
  ),
]
