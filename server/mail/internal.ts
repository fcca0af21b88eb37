/*
 * Delivers a mail to colleagues by writing a row of its own for each of them. Recipients, room and
 * the daily allowance are checked first, then the files are copied, and one transaction adds all
 * mails and marks the sender's as sent.
 */
import { randomUUID } from 'node:crypto'
import { say, typed } from '../../common/sentence'
import { refuse, type CallContext } from '../core/operation'
import { eachInPieces } from '../core/pace'
import { dailyAllowance } from '../core/quota'
import { addFiles, copyFiles, dropFiles } from './attachments'
import { isFull, roomFor, roomOf } from './quota'
import { usersIn } from './recipients'
import { addMail, type MailHead } from './store'

/** Whoever deletes what they sent has room for more, and the others have less. */
export const sentDaily = { most: 10_000, megabytes: 1000 }
const countSent = dailyAllowance({
  ...sentDaily,
  refusal: '您今天发送的内部邮件太多，请明天再发送，图片请作为附件发送',
})

/** Brings a mail to users of the platform: to all of them or to nobody. Each gets a mail and files of their own. */
export async function deliverInside(mail: MailHead, context: CallContext): Promise<void> {
  const { db, now } = context
  const named = [...usersIn(db, mail.recipients), ...usersIn(db, mail.copies)]
  // Whoever is named twice, say as recipient and as copy, gets one mail.
  const people = [...new Map(named.map((person) => [person.code, person])).values()]
  if (!people.length) refuse('请选择收件人')
  await eachInPieces(people, ({ code, name }) => {
    if (isFull(roomOf(db, code))) refuse(say`邮件没有发送：${typed(name)} 的邮箱已满`)
    if (isFull(roomFor(db, code, mail.sender)))
      refuse(say`邮件没有发送：${typed(name)} 的邮箱中您的邮件太多，请其先彻底删除一些`)
  })

  // Counts what arrives, not what was written: 2 MB to three people are three mails and 6 MB.
  // Coming after the checks for room, it charges nothing for a mail they refuse.
  countSent(context.user.code, now, mail.size * people.length, people.length)

  const deliveries: { id: string; owner: string; files: Awaited<ReturnType<typeof copyFiles>> }[] = []
  try {
    for (const { code } of people) {
      // Copied before the transaction, whose function is synchronous and can't wait for files.
      deliveries.push({ id: randomUUID(), owner: code, files: await copyFiles(context, mail.id) })
    }
    db.transaction(() => {
      for (const { id, owner, files } of deliveries) {
        const { internal, sender, recipients, copies, title, text, size } = mail
        addMail(db, {
          id,
          owner,
          folder: 'inbox',
          time: now.toISOString(),
          ...{ internal, sender, recipients, copies, title, text, size },
        })
        addFiles(db, { id, owner }, files, now)
      }
      // Belongs to the same transaction: mails delivered while the sender's remained a draft could
      // be sent again.
      markSent(mail, context)
    })
  } catch (error) {
    // The rows were not stored, so the copies made so far belong to no mail.
    for (const { files } of deliveries) await dropFiles(context, files)
    throw error
  }
}

export function markSent({ id }: MailHead, { db, now }: CallContext): void {
  db.run("update mails set folder = 'sent', sending = '', time = ? where id = ?", now.toISOString(), id)
}
