import { createWriteStream } from 'node:fs'
import { readFile } from 'node:fs/promises'
import type { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { createTransport } from 'nodemailer'
import { say } from '../../common/sentence'
import { megabyte } from '../core/quota'
import { refuse, Refused } from '../core/refusal'
import { largestMail } from './mail-server'
import type { Recipient } from './recipients'

/** A mail without its text, as plain data. */
interface Letter {
  from: Recipient
  to: Recipient[]
  cc: Recipient[]
  subject: string
  date: Date
  messageId: string
  inReplyTo?: string
  references: string[]
  attachments: { filename: string; path: string }[]
}

export interface Composing {
  letter: Letter
  /** The file that holds its text: everybody would wait while a long one is handed over. */
  text: string
  /** The file that the mail becomes. */
  path: string
}

/** Pictures in the text and attachments together. Programs that read mails take no endless number. */
export const mostParts = 500

/** Only puts mails together. Pictures in the text become parts of the mail. */
const composer = createTransport({
  streamTransport: true,
  newline: 'windows',
  attachDataUrls: true,
  disableUrlAccess: true,
})
composer.use('compile', ({ data }, done) => {
  const isTooMuch = (data.attachments?.length ?? 0) > mostParts
  done(isTooMuch ? new Refused(say`正文中的图片和附件合计最多 ${mostParts} 个`) : null)
})

/** Writes the mail to a file as it travels. This runs in a process of its own. */
export async function composeMail({ letter, text, path }: Composing): Promise<void> {
  const { message } = await composer.sendMail({ ...letter, html: await readFile(text, 'utf8') })
  await pipeline(message as Readable, upToLargest, createWriteStream(path, { flags: 'wx' }))
}

/** In megabytes, as people count them: attachments grow on their way. */
export const mostSent = Math.floor((largestMail / megabyte) * 0.7)

async function* upToLargest(pieces: AsyncIterable<Buffer>): AsyncGenerator<Buffer> {
  let size = 0
  for await (const piece of pieces) {
    size += piece.length
    if (size > largestMail) refuse(say`邮件太大，连同附件最多 ${mostSent} MB`)
    yield piece
  }
}
