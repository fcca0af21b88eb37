import { wentOn } from '../../common/wire/mail'
import type { Db } from '../core/database'
import { refuse, type User } from '../core/operation'
import { insertRow } from '../core/rows'
import type { NamedText } from './texts'

export type Folder = 'draft' | 'sent' | 'inbox' | 'trash'

/** A mail without what it says. */
export interface MailHead extends NamedText {
  id: string
  owner: string
  folder: Folder | ''
  internal: number
  sender: string
  sender_name: string
  recipients: string
  copies: string
  title: string
  account: string
  time: string
  read: number
  sending: string
  delivered: string
  fingerprint: string
  editkey: string
  reply_to: string
  message_id: string
  thread: string
}

/** The caller's own mail, whatever key they name. */
export function ownMail(db: Db, { code }: User, key: string): MailHead | undefined {
  return db.one<MailHead>(
    `select id, owner, folder, internal, sender, sender_name, recipients, copies, title, account, time, read,
       sending, delivered, fingerprint, editkey, reply_to, message_id, thread, text, size
     from mails where id = ? and owner = ?`,
    key,
    code,
  )
}

export const knownMail = (db: Db, user: User, key: string): MailHead =>
  ownMail(db, user, key) ?? refuse('邮件不存在或已被删除')

/** A key is made up by the page that writes the mail. It belongs to whoever first saves or files under it. */
export function claimKey(db: Db, { code }: User, key: string, now: Date): void {
  db.run('insert or ignore into mails (id, owner, time) values (?, ?, ?)', key, code, now.toISOString())
}

/** The mail under a key, if it may still be written. */
export function writableMail(db: Db, user: User, key: string): MailHead {
  const mail = knownMail(db, user, key)
  if (mail.folder === 'sent') refuse('这封邮件已经发送', { result: wentOn })
  if (mail.folder === 'inbox' || mail.folder === 'trash') refuse('收到的邮件不能修改')
  return mail
}

/** Changes with each save: a page that stays open saves again and again under its own key. */
export const versionOf = ({ editkey, time }: MailHead): string => editkey && `${editkey} ${time}`

export type NewMail = Pick<MailHead, 'id' | 'owner' | 'folder' | 'time'> & Partial<MailHead>

export function addMail(db: Db, mail: NewMail): void {
  insertRow(db, 'mails', { ...mail })
}

/** How a user of the platform stands among recipients, which are joined by ",". */
export const entryOf = ({ code, name }: Pick<User, 'code' | 'name'>): string =>
  `[${code}]${name.replaceAll(',', ' ')}`
