import type { Db } from '../core/database'
import { refuse, type User } from '../core/operation'
import { checkRoom } from './quota'
import { isSending } from './sending'
import { claimKey, writableMail } from './store'

/** Who may read and change the files under a mail's key: the mail's owner alone. */
export const mailFiles = {
  checkReader(db: Db, user: User, key: string): void {
    const owner = db.value('select owner from mails where id = ?', key)
    // A page asks for the files of the key that it has just made up.
    if (owner && owner !== user.code) refuse('没有查看这封邮件的权限')
  },

  checkWriter(db: Db, user: User, key: string): void {
    if (!key) refuse('没有指明附件所属的邮件')
    checkRoom(db, user.code)
    claimKey(db, user, key, new Date())
    this.checkRemover(db, user, key)
  },

  checkRemover(db: Db, user: User, key: string): void {
    writableMail(db, user, key)
    if (isSending(key)) refuse('邮件正在发送，附件不能修改')
  },
}
