import type { StoredMail } from '@common/wire/mail'
import { asMarkup } from '@/kit/escape'
import { quotedMarkup } from '@/kit/markup'
import { getDateTime } from '@/lib/format/dates'
import { getLang, isChinese } from '@/lib/translation'

const separators = {
  redirect: '------------转发邮件信息---------------',
  remail: '------------原始邮件信息---------------',
}

/** The text of a mail that is forwarded or answered, below room for the new one. */
export function quoted(mail: StoredMail, type: keyof typeof separators): string {
  const named = (name: string, value: string) => getLang(name) + (isChinese() ? '' : ' ') + value
  const lines = [
    getLang(separators[type]),
    named('发件人:', mail.mailfrom),
    named('发送日期:', getDateTime(mail.ddate)),
    named('收件人:', mail.mailto),
    named('主题:', mail.title),
  ]
  const head = lines.map((line) => `<div>${asMarkup(line)}</div><br>`).join('')
  return '<br>'.repeat(6) + head + quotedMarkup(mail.content)
}

/** A new mail's text: room to write above the signature. */
export function signed(signature: string | undefined): string {
  return signature?.trim() ? '<br>'.repeat(5) + quotedMarkup(signature) : ''
}
