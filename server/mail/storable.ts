/** Puts mails of strangers into the database's words. */
import type { ParsedFile, ParsedMail } from './parse'
import { longestAddress, readAddress } from './recipients'
import type { MailHead } from './store'
import { threadOf } from './threads'

type Columns =
  'sender' | 'sender_name' | 'recipients' | 'copies' | 'reply_to' | 'message_id' | 'thread' | 'title'

export interface StorableMail {
  row: Pick<MailHead, Columns>
  content: string
  files: ParsedFile[]
}

/** Of long mails this takes a while, so the process that reads them does it. */
export const storableMail = (mail: Partial<ParsedMail>): StorableMail => ({
  row: {
    // Nobody outside passes for a colleague, who stands here as "[code]name".
    sender: listed([mail.sender ?? '']).replace(/^[\s[]+/, ''),
    sender_name: line(mail.senderName ?? ''),
    recipients: listed(mail.recipients),
    copies: listed(mail.copies),
    reply_to: listed(mail.replyTo?.flatMap((address) => readAddress(address) ?? [])),
    message_id: threadOf([mail.messageId ?? '']),
    thread: threadOf(mail.thread ?? []),
    title: line(mail.title ?? ''),
  },
  content: clean(mail.content ?? ''),
  files: (mail.files ?? []).map(({ received, name }) => ({ received, name: fileName(name) })),
})

/** The database takes no such character, and addresses of downloads no half of a pair. */
const clean = (text: string) => text.replaceAll('\0', '').replace(/\p{Surrogate}/gu, '')

const line = (text: string) => clean(text).replace(/\s+/g, ' ').trim().slice(0, 1000)

/** Joined by ",", which in the single address would make two of it. What is cut off one would make it another. */
const listed = (addresses: readonly string[] = []) =>
  addresses
    .slice(0, 1000)
    .map((address) => line(address).replaceAll(',', ' '))
    .filter((address) => address.length <= longestAddress)
    .join(',')

/** Without folders, and without the signs that make a name look like another: "exe.pdf" written backwards. */
const fileName = (name: string) => {
  const safe = line(name)
    .replace(/.*[\\/]/, '')
    .replace(/[\p{Cc}\p{Cf}]/gu, '')
  return safe.length > 200 ? safe.slice(-200) : safe || '附件'
}
