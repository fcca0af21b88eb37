/**
 * Header lines as they should have been sent. Old programs write letters into them as they are, in the encoding of the
 * text, and declare encodings that are others. The parser understands only UTF-8.
 */
import { isUtf8 } from 'node:buffer'
import { readText, unknownCharset } from './charsets'

interface Head {
  start: number
  end: number
  /** Its bytes, each as one character. */
  lines: string
}

/** The parser takes no more parts, and no longer heads. */
const most = { parts: 1000, length: 1024 * 1024 }

/** The mail in pieces, with the heads of all its parts put right. */
export function* withReadableHeads(mail: Buffer): Generator<Buffer> {
  const heads = headsIn(mail)
  const usual = heads.map(charsetOf).find(Boolean) ?? (isUtf8(mail) ? '' : 'gb18030')
  let at = 0
  for (const head of heads) {
    yield* inPieces(mail.subarray(at, head.start))
    const readable = readableHead(head, charsetOf(head) || usual)
    yield Buffer.from(head.start && isNamedText(readable) ? asAttachment(readable) : readable)
    at = head.end
  }
  yield* inPieces(mail.subarray(at))
}

function* inPieces(bytes: Buffer): Generator<Buffer> {
  const length = 64 * 1024
  for (let at = 0; at < bytes.length; at += length) yield bytes.subarray(at, at + length)
}

function headsIn(mail: Buffer): Head[] {
  const heads: Head[] = []
  const delimiters = new Set<string>()
  let start: number | undefined = 0
  while (start !== undefined && heads.length <= most.parts) {
    const end = endOfHead(mail, start)
    const lines = mail.toString('latin1', start, end)
    heads.push({ start, end, lines })
    for (const [, quoted, plain = ''] of lines.matchAll(/\bboundary\s*=\s*(?:"([^"]+)"|([^\s;"]+))/gi))
      delimiters.add(`--${quoted ?? plain}`)
    start = holdsMail(lines) ? end : nextPart(mail, end, delimiters)
  }
  return heads
}

/** Behind the empty line. */
function endOfHead(mail: Buffer, start: number): number {
  const lines = mail.subarray(start, start + most.length)
  if (/^\r?\n/.test(lines.toString('latin1', 0, 2))) return start + lines.indexOf('\n') + 1
  const ends = ['\n\n', '\n\r\n'].map((end) => lines.indexOf(end) + end.length).filter((end) => end > 2)
  return start + Math.min(lines.length, ...ends)
}

/** Whether a whole mail follows, which is shown with this one. */
const holdsMail = (lines: string) =>
  /^content-type:\s*message\/rfc822/im.test(lines) && /^content-disposition:\s*inline/im.test(lines)

/** A text or page with a name is a file, even if its sender wants it shown: the parser would join it to the mail's text. */
const isNamedText = (lines: string) =>
  /^content-type:\s*text\//im.test(lines) &&
  /^content-disposition:\s*inline(?:[^\n]|\n[ \t])*?\bfilename\b/im.test(lines)

const asAttachment = (lines: string) => lines.replace(/^(content-disposition:\s*)inline/im, '$1attachment')

function nextPart(mail: Buffer, from: number, delimiters: ReadonlySet<string>): number | undefined {
  let line = mail.indexOf('\n--', Math.max(from - 1, 0)) + 1
  while (line) {
    const end = mail.indexOf('\n', line)
    if (end < 0) return undefined
    if (delimiters.has(mail.toString('latin1', line, Math.min(end, line + 1000)).trimEnd())) return end + 1
    line = mail.indexOf('\n--', end) + 1
  }
  return undefined
}

/** What is declared for the text of a part, unless it says nothing about the letters in header lines. */
function charsetOf({ lines }: Head): string {
  const [, charset = ''] = /^content-type:(?:[^\n]|\n[ \t])*?\bcharset\s*=\s*"?([\w.:-]+)/im.exec(lines) ?? []
  return /^(?:(?:us-)?ascii|utf|ucs|unknown|binary)/i.test(charset) ? '' : charset
}

const readableHead = ({ lines }: Head, charset: string) =>
  lines
    .split(/(?<=\n)(?![ \t])/)
    .map((line) => readableLine(line, charset))
    .join('')

function readableLine(line: string, charset: string): string {
  const mended = withReadableWords(/^content-/i.test(line) ? withReadableParameters(line) : line)
  return /[\x1b\x80-\xff]/.test(mended) ? readText(Buffer.from(mended, 'latin1'), charset) : mended
}

/** Encoded words side by side are one text, which may have been cut in the middle of a letter. */
const withReadableWords = (line: string) =>
  line.replace(
    /=\?([\w.:-]+)(?:\*[^?]*)?\?[bq]\?[^?]*\?=(?:\s*=\?\1(?:\*[^?]*)?\?[bq]\?[^?]*\?=)*/gi,
    (words, charset: string) => {
      const bytes = Array.from(words.matchAll(/\?([bq])\?([^?]*)\?=/gi), ([, way = '', text = '']) =>
        /b/i.test(way)
          ? Buffer.from(text, 'base64')
          : unescaped(text.replace(/\r?\n\s*/g, '').replaceAll('_', ' '), '='),
      )
      return `=?utf-8?B?${Buffer.from(readText(Buffer.concat(bytes), charset)).toString('base64')}?=`
    },
  )

const withReadableParameters = (line: string) =>
  line
    .replace(/(\b(?:file)?name\*=\s*"?)([\w.:-]*)'[^']*'([^;"\r\n]*)/i, (_, name, charset, value) => {
      const text = readText(unescaped(String(value), '%'), String(charset))
      return `${String(name)}utf-8''${Buffer.from(text).toString('hex').replace(/../g, '%$&')}`
    })
    // The parser would not look any closer.
    .replace(/(\bcharset\s*=\s*"?)(?:(?:us-)?ascii|utf-?8)\b/i, `$1${unknownCharset}`)

const unescaped = (text: string, mark: '=' | '%') =>
  Buffer.from(
    text.replace(new RegExp(`${mark}([\\da-f]{2})`, 'gi'), (_, code: string) =>
      String.fromCharCode(parseInt(code, 16)),
    ),
    'latin1',
  )
