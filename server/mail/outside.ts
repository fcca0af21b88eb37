import { shortened } from '../../common/shortened'
import { refuse, type CallContext } from '../core/operation'
import { storeOf } from '../files'
import { findAccount } from './accounts'
import { compose } from './compose'
import { markSent } from './internal'
import { addressesIn } from './recipients'
import { Unsure } from './mail-server'
import { serverAt } from './servers'
import type { MailHead } from './store'

export const mostRecipients = 500

/** Sends a mail to addresses outside the platform. Whoever has it already, from an earlier attempt, gets it no more. */
export async function deliverOutside(mail: MailHead, context: CallContext): Promise<void> {
  const { db, user, now } = context
  const account = findAccount(db, user, mail.account) ?? refuse('请选择自己的发件邮箱')
  const note = (sending: string, delivered: readonly string[]) =>
    db.run(
      'update mails set sending = ?, delivered = ? where id = ?',
      sending,
      JSON.stringify(delivered),
      mail.id,
    )
  const before = JSON.parse(mail.delivered) as string[]
  const missing = recipientsOf(mail).filter((address) => !before.includes(address))

  if (mail.sending) {
    note('', before)
    refuse(unsure('上次发送这封邮件时服务器中断'))
  }
  if (missing.length) {
    const path = await compose(mail, account, context)
    note(now.toISOString(), before)
    let delivered = before
    try {
      const composed = { path, from: account.email, to: missing }
      const { rejected } = await serverAt(account.send_host).send(account, composed, context)
      const reached = missing.filter((address) => !rejected.includes(address))
      delivered = [...before, ...reached]
      if (rejected.length) refuse(partly(reached, rejected))
    } catch (error) {
      if (!(error instanceof Unsure)) throw error
      refuse(unsure(`没有等到邮件服务器的答复（${error.message}）`))
    } finally {
      note('', delivered)
      await storeOf(context).drop(path)
    }
  }
  markSent(mail, context)
}

const unsure = (reason: string) =>
  `${reason}，不能确定邮件是否已经发出。请先向收件人确认；再次点击“发送”会重新发出这封邮件`

const partly = (delivered: readonly string[], rejected: readonly string[]) =>
  `邮件已发送给 ${shortened(delivered.join('、'), 3000)}，但邮件服务器拒绝了 ${shortened(rejected.join('、'), 3000)}。` +
  '请更正或删除被拒绝的地址；再次发送时，已收到的人不会重复收到同样的内容'

function recipientsOf({ recipients, copies }: MailHead): string[] {
  const entries = `${recipients},${copies}`.split(',').filter((entry) => entry.trim())
  const wrong = entries.find((entry) => !addressesIn(entry).length)
  if (wrong) refuse(`收件人 ${shortened(wrong.trim())} 不是有效的邮箱地址`)
  const addresses = [...new Set(entries.flatMap(addressesIn))]
  if (!addresses.length) refuse('请选择收件人')
  return addresses.length > mostRecipients ? refuse(`收件人最多 ${mostRecipients} 个`) : addresses
}
