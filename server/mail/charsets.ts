/** Reads the texts of mails, also of those that don't tell their encoding, or tell a wrong one. */
import { isUtf8 } from 'node:buffer'
import { Transform, type TransformCallback } from 'node:stream'
import { decode, normalizeCharset } from 'libmime/lib/charset.js'

/** The name for what declares no encoding. */
export const unknownCharset = 'unknown-8bit'

/** What programs declare that don't know what they send. */
const isVague = (charset: string) => /^(?:$|unknown|binary$|(?:us-?)?ascii$|ansi_x3|utf-?8$)/i.test(charset)

/**
 * Whole signs of three bytes are UTF-8, whatever is declared: no other text looks like that. Signs of two bytes may also
 * be Chinese ones of GB18030.
 */
export function readText(bytes: Buffer, charset = ''): string {
  const text = bytes.toString()
  if (isUtf8(bytes) && (isVague(charset) || /[\u0800-\uffff]/.test(text))) return text
  const usual = ['utf-8', 'gb18030']
  for (const each of isVague(charset) ? usual : [charset, ...usual]) {
    const read = decodeAs(bytes, each)
    if (isWhole(read)) return read
  }
  return decode(bytes, 'windows-1252')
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

function decodeAs(bytes: Buffer, declared: string): string {
  const charset = normalizeCharset(declared)
  const shift = shifting[charset]
  // What calls itself by the older names often holds letters that only the newer one has.
  if (!shift) return decode(bytes, charset === 'GBK' ? 'gb18030' : charset)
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
