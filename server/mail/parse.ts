import { randomUUID } from 'node:crypto'
import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { unescape } from 'node:querystring'
import { Readable } from 'node:stream'
import { buffer } from 'node:stream/consumers'
import libmime from 'libmime'
import {
  MailParser,
  type AddressObject,
  type AttachmentStream,
  type MessageText,
  type StructuredHeader,
} from 'mailparser'
import { timeOf } from '../core/dates'
import { readText, TextReader, unknownCharset } from './charsets'
import { withReadableHeads } from './headers'

export interface Reading {
  /** The file with the mail as it travels. */
  path: string
  /** Where attachments go. */
  folder: string
}

export interface ParsedFile {
  /** Where its content lies, as a received file. */
  received: string
  name: string
}

export interface ParsedMail {
  sender: string
  senderName: string
  recipients: string[]
  copies: string[]
  /** Where the mail asks answers to go. */
  replyTo: string[]
  messageId: string
  /** The ids of the mails before it. */
  thread: string[]
  title: string
  /** HTML, also of a mail that came as plain text. */
  content: string
  files: ParsedFile[]
}

/** In characters. What is longer stays in the original mail. */
const longestContent = 30_000_000

interface Part extends ParsedFile {
  stream: AttachmentStream
}

/**
 * Reads a mail, and writes its attachments into the folder. This runs in a process of its own, so it may
 * wait for the disk, which is a good deal faster.
 */
export async function parseMail({ path, folder }: Reading): Promise<ParsedMail> {
  const parser = new MailParser({
    checksumAlgo: false,
    skipHtmlToText: true,
    defaultTextCharset: unknownCharset,
    Iconv: TextReader,
    formatDateString: timeOf,
  })
  // What breaks off in the middle of an attachment would leave it waiting for the rest.
  const failure = new Promise<never>((_, fail) => parser.once('error', fail))
  failure.catch(() => undefined)
  const parts: Part[] = []
  let text: MessageText | undefined
  try {
    Readable.from(withReadableHeads(readFileSync(path)), { objectMode: false }).pipe(parser)
    for await (const part of parser as AsyncIterable<AttachmentStream | MessageText>) {
      if (part.type === 'text') text = part
      else {
        const received = join(folder, randomUUID())
        parts.push({ stream: part, received, name: part.filename ?? '' })
        writeFileSync(received, contentOf(part, await Promise.race([buffer(part.content), failure])))
        part.release?.()
      }
    }
    const { content, shown } = await withPictures(parser, readable(text?.textAsHtml ?? ''), parts)
    if (content.length > longestContent) throw new Error('The text is too long')
    drop(shown)
    const [sender] = addressesOf(parser.from)
    return {
      sender: sender?.address ?? '',
      senderName: sender?.name ?? '',
      recipients: addressesOf(parser.to).map(({ address }) => address),
      copies: addressesOf(parser.cc).map(({ address }) => address),
      replyTo: addressesOf(parser.replyTo).map(({ address }) => address),
      messageId: parser.messageId ?? '',
      thread: idsIn(parser, 'references') ?? idsIn(parser, 'in-reply-to') ?? [],
      title: parser.subject ?? '',
      content,
      files: parts
        .filter((part) => !shown.includes(part))
        .map(({ received, name, stream }) => ({ received, name: name || nameFor(stream) })),
    }
  } catch (error) {
    drop(parts)
    throw error
  }
}

function drop(files: readonly ParsedFile[]): void {
  for (const { received } of files) rmSync(received, { force: true })
}

/**
 * The parser writes every sign but the plainest as a reference. Those that mean something in HTML stay so. Blanks stay,
 * too: many plain mails hold tables.
 */
const readable = (html: string) =>
  html
    .replace(/&#x([0-9A-F]+);/g, (reference, code: string) => {
      const sign = parseInt(code, 16)
      return sign > 0xa0 ? String.fromCodePoint(sign) : reference
    })
    .replace(/&#x9;|\t/g, '    ')
    .replace(/ {2,}/g, (blanks) => '\u00a0'.repeat(blanks.length - 1) + ' ')

/** Some programs send a plain text with an HTML part beside it that is empty. */
const showsNothing = (html: string) =>
  html.length < 20_000 &&
  !/<img\b/i.test(html) &&
  !html.replace(/<(style|title)\b[^]*?<\/\1>|<[^>]*>|&nbsp;|\s/gi, '')

/** Puts pictures that the text refers to into it. Those that it then shows are no attachments any more. */
async function withPictures(parser: MailParser, plain: string, parts: Part[]) {
  if (!parser.html || (plain && showsNothing(parser.html))) return { content: plain, shown: [] }
  parser.html = parser.html.replace(/\bcid:[^'"\s]{1,256}/g, (address) =>
    address.replace(/%(?:24|2b|40)/gi, unescape),
  )
  const used: Part[] = []
  const content = await new Promise<string>((done, failed) => {
    parser.updateImageLinks(
      (stream, answer) => {
        const part = parts.find((each) => each.stream === stream)
        if (!part) return answer(null)
        used.push(part)
        answer(null, `data:${stream.contentType};base64,${readFileSync(part.received, 'base64')}`)
      },
      (error, html) => (error ? failed(error) : done(html || plain)),
    )
  })
  // There is a limit to how much is put into a text.
  const shown = used.filter(({ stream }) => stream.related && !content.includes(`cid:${stream.cid ?? ''}`))
  return { content, shown }
}

/** The parser takes every word of the header for an id. */
function idsIn({ headerLines }: MailParser, header: string) {
  const found = headerLines && headerLines.find(({ key }) => key === header)
  return found ? found.line.match(/<[^<>\s]+>/g) : undefined
}

function addressesOf(header: AddressObject | AddressObject[] | undefined) {
  return [header ?? []]
    .flat()
    .flatMap(({ value }) => value)
    .flatMap((entry) => entry.group ?? [entry])
    .flatMap(({ address, name }) => (address ? [{ address, name }] : []))
}

/** Beside their mail, calendars take invitations for UTF-8. */
function contentOf({ headers }: AttachmentStream, bytes: Buffer): Buffer {
  const type = headers.get('content-type') as StructuredHeader | undefined
  return type?.value.toLowerCase() === 'text/calendar'
    ? Buffer.from(readText(bytes, type.params.charset))
    : bytes
}

/** Invitations and mails that are forwarded often have no name. */
function nameFor({ contentType }: AttachmentStream): string {
  const titles: Record<string, string> = { 'text/calendar': '日程', 'message/rfc822': '邮件' }
  const title = titles[contentType] ?? '附件'
  const extension = libmime.detectExtension(contentType)
  // The table's word for what it doesn't know.
  return extension === 'bin' ? title : `${title}.${extension}`
}
