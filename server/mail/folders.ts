/*
 * Answers requests for the mail folders and moves or deletes the mails in them. The lists share
 * one query, which takes the owner from the signed-in user, and differ in the function that shapes
 * a row. A mail in the inbox first moves to the trash with `delmail` and is deleted from there
 * with `delmail1`; sent mails and drafts skip the trash.
 */
import type { ReceivedRow, WrittenRow } from '../../common/wire/mail'
import { timeOf } from '../core/dates'
import { commaList, operation, refuse, type CallContext } from '../core/operation'
import { mapInPieces } from '../core/pace'
import { deleteMails } from './attachments'
import { isSending } from './sending'
import type { Folder, MailHead } from './store'

/** What the inbox shows in place of an account of internal mail. */
const internalMail = '内部邮件'

function listed<Row>(
  { db, user }: CallContext,
  folder: Folder,
  rowOf: (mail: MailHead) => Row,
): Promise<Row[]> {
  // Among mails of the same time the greater rowid comes first, so their order doesn't change from
  // one request to the next.
  const mails = db.all<MailHead>(
    `select id, internal, sender, recipients, title, account, time, read from mails
     where owner = ? and folder = ? order by time desc, rowid desc`,
    user.code,
    folder,
  )
  return mapInPieces(mails, rowOf)
}

const writtenRow = ({ id, recipients, title, time }: MailHead): WrittenRow => ({
  id,
  ddate: timeOf(time),
  mailto: recipients,
  title,
})

const receivedRow = ({ id, internal, sender, title, account, time, read }: MailHead): ReceivedRow => ({
  id,
  bread: String(read),
  cfrom: sender,
  ctitle: title,
  ddate: timeOf(time),
  cemail: internal ? internalMail : account,
})

export const folderOperations = [
  operation('myrec', { right: 'user' }, (_, context) => listed(context, 'inbox', receivedRow)),
  operation('mysent', { right: 'user' }, (_, context) => listed(context, 'sent', writtenRow)),
  operation('mydraft', { right: 'user' }, (_, context) => listed(context, 'draft', writtenRow)),
  operation('mydel', { right: 'user' }, (_, context) =>
    listed(context, 'trash', (mail) => ({ ...receivedRow(mail), mailto: mail.recipients })),
  ),

  operation(
    'delmail',
    { fields: { mailids: commaList }, right: 'user', changes: 'again' },
    ({ mailids }, { db, user }) => {
      // Ids of other people's mails or of other folders are passed over without an error, and a
      // repeated request changes nothing more. The ids travel as one JSON parameter, however many
      // they are.
      db.run(
        `update mails set folder = 'trash'
       where owner = ? and folder = 'inbox' and id in (select value from json_each(?))`,
        user.code,
        JSON.stringify(mailids),
      )
    },
  ),
  operation(
    'delmail1',
    { fields: { mailids: commaList }, right: 'user', changes: 'again' },
    ({ mailids }, context) => deleteMails(context, mailids, ['trash']),
  ),
  operation(
    'delmysent',
    { fields: { keys: commaList }, right: 'user', changes: 'again' },
    ({ keys }, context) => {
      // One mail on its way refuses the whole list, before anything is deleted.
      if (keys.some(isSending)) refuse('邮件正在发送，请稍后再删除')
      return deleteMails(context, keys, ['sent', 'draft'])
    },
  ),
]
