import { shortened } from '@common/shortened'
import type { DraftState } from './draft'
import type { People } from './people'
import { isBlankText } from './quote'

/** In the order of the page. */
export const ruledFields = ['mailfrom', 'mailto', 'mailcc', 'title', 'content'] as const
export type RuledField = (typeof ruledFields)[number]

/** What keeps a mail from being sent. */
export function faultOf({ mailinfo, typed }: DraftState & People, field: RuledField): string {
  const { innermail, mailfrom, mailto, title, content } = mailinfo
  const noRecipient = (text: string) => {
    const name = shortened(text.trim())
    if (!name) return ''
    return innermail === '1' ? `没有用户“${name}”` : `“${name}”不是有效的邮箱地址`
  }
  switch (field) {
    case 'mailfrom':
      return innermail === '0' && !mailfrom ? '请选择发件箱' : ''
    case 'mailto':
      return noRecipient(typed.mailto) || (mailto.length ? '' : '请选择收件人')
    case 'mailcc':
      return noRecipient(typed.mailcc)
    case 'title':
      return title.trim() ? '' : '请输入主题'
    case 'content':
      return isBlankText(content) ? '请输入邮件正文' : ''
  }
}
