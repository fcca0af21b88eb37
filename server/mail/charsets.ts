/** Reads the texts of mails, also of those that don't tell their encoding, or tell a wrong one. */
import { isUtf8 } from 'node:buffer'
import { Transform, type TransformCallback } from 'node:stream'
import { decode, normalizeCharset } from 'libmime/lib/charset.js'

/** The name for what declares no encoding. */
export const unknownCharset = 'unknown-8bit'

/** What programs declare that don't know what they send. */
const isVague = (charset: string) => /^(?:$|unknown|binary$|(?:us-?)?ascii$|ansi_x3|utf-?8$)/i.test(charset)

/** What is declared counts, unless it says nothing or can't be true. */
export function readText(bytes: Buffer, declared = ''): string {
  const text = bytes.toString()
  const charset = isVague(declared) ? '' : nameOf(declared)
  if (isUtf8(bytes) && (!charset || isMisnamed(bytes, text, charset))) return text
  for (const each of [charset, 'UTF-8', 'GB18030']) {
    const read = each && decodeAs(bytes, each)
    if (read && isWhole(read)) return read
  }
  return decode(bytes, 'windows-1252')
}

/**
 * Whether a text is UTF-8 under another name. Long texts of other encodings never look like UTF-8. Short ones do: single
 * letters like "É®" and "Ні", and Chinese names, which would be no Chinese as UTF-8.
 */
function isMisnamed(bytes: Buffer, text: string, charset: string): boolean {
  if (/^(?:ISO-8859|WINDOWS-125|KOI8)/.test(charset))
    return /[\xc0-\xff\u0800-\uffff]|[^\0-\x7f]{2}/.test(text)
  if (!/[\u0800-\uffff]/.test(text)) return false
  if (!/^(?:GB|BIG5|EUC)/.test(charset) || !/[^\0-\x7f\p{Script=Han}\p{P}]/u.test(text)) return true
  // As these encodings have had them from the start.
  const letters = charset === 'BIG5' ? /[\xa1-\xfe][\x40-\x7e\xa1-\xfe]/g : /[\xa1-\xfe]{2}/g
  return /[\x80-\xff]/.test(bytes.toString('latin1').replace(letters, ''))
}

function nameOf(declared: string): string {
  const charset = normalizeCharset(declared.replace(/^x-/i, '')).toUpperCase()
  if (charset.startsWith('BIG5')) return 'BIG5'
  // What calls itself by the older names often holds letters that only the newer one has.
  return charset === 'GBK' ? 'GB18030' : charset
}

/** A text that was cut or damaged somewhere has a few unreadable signs; one that is read wrongly is full of them. */
function isWhole(text: string): boolean {
  const count = (others: RegExp) => text.replace(others, '').length
  const lost = count(/[^\ufffd]+/g)
  return !lost || lost <= count(/[\0-\u07ff\ufffd]+/g) || lost * 10 < count(/[\0-\x7f]+/g)
}

/** Encodings that mark pairs of ASCII signs as letters of another one, where each of their bytes is higher by 128. */
const shifting: Record<string, { letters: RegExp; charset: string }> = {
  'ISO-2022-KR': { letters: /\x1b\$\)C|\x0e([^\x0f\n]*)\x0f?/g, charset: 'euc-kr' },
  'HZ-GB-2312': { letters: /~\{(.*?)~\}/g, charset: 'gb18030' },
}

function decodeAs(bytes: Buffer, charset: string): string {
  const shift = shifting[charset]
  if (!shift) return decode(bytes, charset)
  const raise = (sign: string) => String.fromCharCode(sign.charCodeAt(0) | 0x80)
  const raised = bytes
    .toString('latin1')
    .replace(shift.letters, (_, letters = '') => String(letters).replace(/[!-~]/g, raise))
  return decode(Buffer.from(raised, 'latin1'), shift.charset)
}

/** Reads a text when it has come as a whole: only then it shows its encoding. */
export class TextReader extends Transform {
  private readonly pieces: Buffer[] = []

  constructor(private readonly charset: string) {
    super()
  }

  override _transform(piece: Buffer, _: BufferEncoding, done: TransformCallback): void {
    this.pieces.push(piece)
    done()
  }

  override _flush(done: TransformCallback): void {
    done(null, readText(Buffer.concat(this.pieces), this.charset))
  }
}
