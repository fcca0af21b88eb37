/** Reads the fields of a request's body. Bodies run to many megabytes, so all of it is done in pieces. */
import { createDecipheriv } from 'node:crypto'
import type { IncomingMessage } from 'node:http'
import type { Readable } from 'node:stream'
import { StringDecoder } from 'node:string_decoder'
import { setImmediate } from 'node:timers/promises'
import { mostFields, mostUnknownFields, readShortForm, textOf, type Pairs } from './call'
import { parseLongJson } from './long-json'
import { refuse, Refused } from './operation'
import { yieldToOthers } from './pace'

export const defaultBodyLimit = 4 * 1024 * 1024
/** What is read before anybody knows who sends it. */
export const smallBodyLimit = 64 * 1024

/** In milliseconds, of a client that sends or takes something. */
export const longestSilence = 60_000

/** The inner records of a JSON body become texts again, each in one go. */
const largestJson = 20 * 1024 * 1024
const pieceSize = 256 * 1024
/** What a short body may take on the line beside its own bytes. */
const mostFraming = 32 * 1024

/** Reads a body of form fields, or of one JSON record, which some callers send under the same content type. */
export async function readBody(stream: Readable, limit: number): Promise<Pairs> {
  const bytes = await readBytes(stream, limit)
  const most = limit > smallBodyLimit ? mostFields : mostUnknownFields
  if (/^\s*\{/.test(bytes.toString('utf8', 0, 1024))) return readJson(bytes, most)
  return bytes.length > pieceSize ? readLongForm(bytes, most) : readShortForm(bytes.toString(), most)
}

async function readBytes(stream: Readable, limit: number): Promise<Buffer> {
  const chunks: Buffer[] = []
  let size = 0
  for await (const chunk of piecesOf(stream)) {
    size += chunk.length
    if (size > limit) break
    chunks.push(chunk)
  }
  if (size > limit) {
    void throwAway(stream)
    refuse('请求内容太大')
  }
  const bytes = Buffer.allocUnsafe(size)
  let filled = 0
  for (const chunk of chunks) {
    filled += chunk.copy(bytes, filled)
    await yieldToOthers()
  }
  return bytes
}

/** A large body comes no faster than the server gets round to everybody else. */
async function* piecesOf(stream: Readable): AsyncGenerator<Buffer> {
  const silence = setTimeout(() => stream.destroy(), longestSilence)
  const { socket } = stream as Partial<IncomingMessage>
  const start = socket?.bytesRead ?? 0
  let size = 0
  try {
    for await (const piece of stream.iterator({ destroyOnReturn: false }) as AsyncIterable<Buffer>) {
      silence.refresh()
      size += piece.length
      // Sent a few bytes at a time, a body costs a hundred times as much as others.
      if ((socket?.bytesRead ?? 0) - start > 1.25 * size + mostFraming) stream.destroy()
      yield piece
      if (size > smallBodyLimit) await setImmediate()
    }
  } finally {
    clearTimeout(silence)
  }
}

/** For a body that nobody wants: its sender gets to the answer only when all of it has been taken. */
export async function throwAway(stream: Readable): Promise<void> {
  try {
    for await (const piece of piecesOf(stream)) void piece
  } catch {
    // The sender has gone.
  }
}

async function readJson(bytes: Buffer, most: number): Promise<Pairs> {
  if (bytes.length > largestJson) refuse('请求内容太大')
  try {
    const entries = Object.entries((await parseLongJson(bytes.toString())) as object)
    if (entries.length > most) refuse('参数太多')
    return entries.map(([name, value]) => [name, textOf(value)])
  } catch (error) {
    throw error instanceof Refused ? error : new Refused('请求内容不是有效的 JSON')
  }
}

async function readLongForm(bytes: Buffer, most: number): Promise<Pairs> {
  const pairs: Pairs = []
  for (let start = 0, count = 1; start < bytes.length; count++) {
    if (count > most) refuse('参数太多')
    const field = upTo('&', bytes.subarray(start))
    const name = upTo('=', field)
    if (field.length) pairs.push([await unescaped(name), await unescaped(field.subarray(name.length + 1))])
    start += field.length + 1
  }
  return pairs
}

function upTo(mark: string, bytes: Buffer): Buffer {
  const at = bytes.indexOf(mark)
  return at < 0 ? bytes : bytes.subarray(0, at)
}

const [percent, plus, blank] = [0x25, 0x2b, 0x20]
const hexDigits = Int8Array.from({ length: 256 }, (_, byte) => {
  const digit = parseInt(String.fromCharCode(byte), 16)
  return Number.isNaN(digit) ? -1 : digit
})
const hexDigit = (byte = 0) => hexDigits[byte] ?? -1

/** The text of a form's name or value. The bytes are overwritten. */
async function unescaped(bytes: Buffer): Promise<string> {
  const utf8 = new StringDecoder()
  const texts: string[] = []
  for (let rest = bytes; rest.length;) {
    const { read, written } = unescapePiece(rest)
    texts.push(utf8.write(rest.subarray(0, written)))
    rest = rest.subarray(read)
    await yieldToOthers()
  }
  return texts.join('') + utf8.end()
}

function unescapePiece(bytes: Buffer): { read: number; written: number } {
  const end = Math.min(bytes.length, pieceSize)
  let read = 0
  let written = 0
  while (read < end) {
    const byte = bytes[read++] ?? 0
    const escaped = byte === percent ? (hexDigit(bytes[read]) << 4) | hexDigit(bytes[read + 1]) : -1
    if (escaped >= 0) read += 2
    bytes[written++] = escaped >= 0 ? escaped : byte === plus ? blank : byte
  }
  return { read, written }
}

/** As the cipher's `decode`, for a value of any length. */
export async function decodeValue(sent: string, key: string): Promise<string> {
  const decipher = createDecipheriv('aes-256-ecb', key, null)
  const utf8 = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true })
  const texts: string[] = []
  let left = ''
  try {
    for (let at = 0; at < sent.length; at += pieceSize) {
      // An address written by hand may carry the "+" of an encoded text as it is, which reads as a blank.
      const base64 = (left + sent.slice(at, at + pieceSize)).replaceAll(' ', '+').replace(/[\t\n\f\r]/g, '')
      const whole = base64.length - (base64.length % 4)
      texts.push(utf8.decode(decipher.update(base64.slice(0, whole), 'base64'), { stream: true }))
      left = base64.slice(whole)
      await yieldToOthers()
    }
    texts.push(utf8.decode(Buffer.concat([decipher.update(left, 'base64'), decipher.final()])))
  } catch {
    return ''
  }
  return texts.join('')
}
