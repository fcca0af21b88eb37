import { createHash } from 'node:crypto'
import libmime from 'libmime'

/** What tells mails apart. */
export const tellingHeaders = ['message-id', 'date', 'from', 'subject']

/** So much of a mail holds these headers. */
export const headLength = 64 * 1024

interface Head {
  /** The beginning of the mail, or the telling headers alone. */
  head: Uint8Array
  size: number
  received: Date
}

/** So long were identities before the title belonged to them. The others begin in the same way. */
export const shortIdentity = 22

/**
 * The same for a mail in whatever mailbox it lies. The id alone would not do: careless programs give the same one to
 * all their mails, or none.
 */
export function identityOf({ head, size, received }: Head): string {
  const lines = Buffer.from(head.subarray(0, headLength)).toString('latin1').split(/\r?\n/)
  const end = lines.indexOf('')
  const fields = lines
    .slice(0, end < 0 ? undefined : end)
    .join('\n')
    .replace(/\n[ \t]/g, ' ')
    .split('\n')
  const [id, date, sender, title] = tellingHeaders.map((name) => {
    const field = fields.find((each) => each.slice(0, name.length + 1).toLowerCase() === `${name}:`)
    return field?.slice(name.length + 1).replace(/\s/g, '') ?? ''
  })
  const telling = id ? [id, date, sender] : [date || received.toISOString(), sender, title, size]
  return digestOf(telling).slice(0, shortIdentity) + digestOf(libmime.decodeWords(title ?? '')).slice(0, 8)
}

const digestOf = (telling: unknown) =>
  createHash('sha256').update(JSON.stringify(telling)).digest('base64url')
