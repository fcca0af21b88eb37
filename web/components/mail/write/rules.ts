/*
 * Gives the first fault of one field as a message for the writer, or an empty text when nothing is
 * wrong. It only reads: recipients already taken are merely counted, while text still typed in a
 * recipient field is looked up again.
 */
import { isBlankText } from '@common/blank-text'
import { say, typed as quoted, type Words } from '@common/sentence'
import { shortened } from '@common/shortened'
import type { DraftState } from './draft'
import { typedEntries } from './entries'
import type { People } from './people'

/** In the order of the page. */
export const ruledFields = ['mailfrom', 'mailto', 'mailcc', 'title', 'content'] as const
export type RuledField = (typeof ruledFields)[number]

/** What keeps a mail from being sent. */
export function faultOf(
  { mailinfo, typed, everybody, named }: DraftState & People,
  field: RuledField,
): Words {
  const { innermail, mailfrom, mailto, title, content } = mailinfo
  const noRecipient = (text: string) => {
    const parts = typedEntries(text)
    const name = shortened(parts.join(','))
    if (!name) return ''
    // Must come before the lookup: without a list `named` finds nobody, and every name would be
    // called unknown.
    if (!everybody) return '收件人名单没有加载，请稍后重试'
    const shared = parts.find((part) => named(part).length > 1)
    if (shared) return say`有多个“${quoted(shortened(shared))}”，请从列表中选择`
    return innermail === '1' ? say`没有用户“${quoted(name)}”` : say`“${quoted(name)}”不是有效的邮箱地址`
  }
  switch (field) {
    case 'mailfrom':
      return innermail === '0' && !mailfrom ? '请选择发件箱' : ''
    case 'mailto':
      // Leftover text is a fault even beside valid recipients, as it would otherwise be left out
      // unnoticed.
      return noRecipient(typed.mailto) || (mailto.length ? '' : '请选择收件人')
    case 'mailcc':
      return noRecipient(typed.mailcc)
    case 'title':
      return title.trim() ? '' : '请输入主题'
    case 'content':
      return isBlankText(content) ? '请输入邮件正文' : ''
  }
}
