import { randomBytes } from 'node:crypto'
import { domainToASCII } from 'node:url'
import { foldCase } from '../../common/fold-case'
import { type Part, say, typed, type Words } from '../../common/sentence'
import { shortened } from '../../common/shortened'
import { whenFree, type Db } from '../core/database'
import { refuse, Refused, type CallContext } from '../core/operation'
import { updateRow } from '../core/rows'
import { storeOf } from '../files'
import { findAccount, type AccountRow } from './accounts'
import { compose, fingerprintOf, letterOf } from './compose'
import { markSent } from './internal'
import { addressesIn } from './recipients'
import { Unsure } from './mail-server'
import { serverAt } from './servers'
import type { MailHead } from './store'

export const mostRecipients = 500

/**
 * Sends a mail to addresses outside the platform. Whoever has the very same from an earlier attempt gets it no more. One
 * that differs is another mail for everybody, and so has an id of its own: some mail systems keep one mail for an id.
 */
export async function deliverOutside(mail: MailHead, context: CallContext): Promise<void> {
  const { db, user, now } = context
  const account = findAccount(db, user, mail.account) ?? refuse('请选择自己的发件邮箱')
  const recipients = recipientsOf(mail)
  if (mail.sending) {
    note({ ...mail, sending: '' }, db)
    refuse(toOthers(reachedBy(mail), unsure('上次发送这封邮件时服务器中断')))
  }

  const letter = letterOf(mail, account, context)
  const fingerprint = await fingerprintOf(letter)
  const next: MailHead =
    fingerprint === mail.fingerprint
      ? mail
      : { ...mail, fingerprint, delivered: '[]', message_id: newId(account) }
  const before = reachedBy(next)
  const missing = recipients.filter((address) => !before.some((each) => isSameAddress(each, address)))
  if (missing.length) {
    const path = await compose({ ...letter, messageId: next.message_id }, context)
    note({ ...next, sending: now.toISOString() }, db)
    // As if nothing had been tried, unless somebody may have it.
    let outcome = mail
    const failed = (error: unknown): never => {
      if (error instanceof Refused) refuse(toOthers(before, error.reason))
      if (!(error instanceof Unsure)) throw error
      outcome = next
      return refuse(toOthers(before, unsure(say`没有等到邮件服务器的答复（${error.reason}）`)))
    }
    try {
      const composed = { path, from: account.email, to: missing }
      const { rejected, reason = '' } = await serverAt(account.send_host)
        .send(account, composed, context)
        .catch(failed)
      const reached = [...before, ...missing.filter((address) => !rejected.includes(address))]
      if (reached.length) outcome = { ...next, delivered: JSON.stringify(reached) }
      if (rejected.length) refuse(reached.length ? partly(reached, rejected) : say`邮件没有发送：${reason}`)
    } finally {
      await whenFree(db, () => note(outcome, db))
      await storeOf(context).drop(path)
    }
  }
  await whenFree(db, () => markSent(mail, context))
}

/** Before a mail is written on: who has got one of an older version, which kept no fingerprint, has what is stored. */
export async function noteDelivered(mail: MailHead, context: CallContext): Promise<void> {
  const account = findAccount(context.db, context.user, mail.account)
  if (mail.fingerprint || !account || !reachedBy(mail).length) return
  const fingerprint = await fingerprintOf(letterOf(mail, account, context))
  context.db.run('update mails set fingerprint = ? where id = ?', fingerprint, mail.id)
}

/** Who has the mail from earlier attempts. */
const reachedBy = ({ delivered }: MailHead) => JSON.parse(delivered) as string[]

const note = ({ id, sending, delivered, fingerprint, message_id }: MailHead, db: Db) =>
  updateRow(db, 'mails', { id }, { sending, delivered, fingerprint, message_id })

const newId = ({ email }: AccountRow) =>
  `<${randomBytes(16).toString('hex')}@${domainToASCII(email.split('@')[1] ?? '')}>`

const isSameAddress = (one: string, other: string) => foldCase(one) === foldCase(other)

const unsure = (reason: Words) =>
  say`${reason}，不能确定邮件是否已经发出。请先向收件人确认；再次点击“发送”会重新发出这封邮件`

/** Who has the mail from an earlier attempt is told each time: nobody may have heard the answer to that one. */
const toOthers = (reached: readonly string[], message: Words): Words =>
  reached.length ? say`邮件已发送给 ${named(reached)}。其他收件人：${message}` : message

const partly = (reached: readonly string[], rejected: readonly string[]) =>
  say`邮件已发送给 ${named(reached)}，但邮件服务器拒绝了 ${named(rejected)}。请更正或删除被拒绝的地址；再次发送时，已收到的人不会重复收到同样的内容`

/** Hundreds of them would hide what is said about them. */
function named(addresses: readonly string[]): Part {
  const text = addresses.join('、')
  return text.length > 3000 ? typed(shortened(text, 3000)) : addresses.map(typed)
}

function recipientsOf({ recipients, copies }: MailHead): string[] {
  const entries = `${recipients},${copies}`.split(',').filter((entry) => entry.trim())
  const wrong = entries.find((entry) => !addressesIn(entry).length)
  if (wrong) refuse(say`收件人 ${typed(shortened(wrong.trim()))} 不是有效的邮箱地址`)
  const addresses = [
    ...new Map(entries.flatMap(addressesIn).map((address) => [foldCase(address), address])).values(),
  ]
  if (!addresses.length) refuse('请选择收件人')
  return addresses.length > mostRecipients ? refuse(say`收件人最多 ${mostRecipients} 个`) : addresses
}
