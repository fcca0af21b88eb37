/** `JSON.stringify` takes seconds over a reply of many megabytes; here it gets a piece at a time. */
import { Readable } from 'node:stream'
import { RawReply } from './operation'
import { yieldToOthers } from './pace'

/** In characters. */
const pieceSize = 256 * 1024
const mostJoined = 8

export function jsonReply(pieces: Buffer[]): RawReply {
  // Copying tens of megabytes into one buffer would take a long turn again.
  const body =
    pieces.length > mostJoined ? Readable.from(pieces, { objectMode: false }) : Buffer.concat(pieces)
  return new RawReply(body, { 'content-type': 'application/json; charset=utf-8' })
}

/** Writes plain data of any size as JSON while other requests go on. */
export async function jsonInPieces(whole: unknown): Promise<Buffer[]> {
  const pieces: Buffer[] = []
  let text = ''

  async function add(more: string): Promise<void> {
    text += more
    if (text.length < pieceSize) return
    pieces.push(Buffer.from(text))
    text = ''
    await yieldToOthers()
  }

  async function write(value: unknown): Promise<void> {
    if (roomBeside(value, pieceSize) >= 0) return add(JSON.stringify(value) ?? 'null')
    if (typeof value === 'string') {
      await add('"')
      // A character that is cut in two is written as two escapes, which read as one again.
      for (let at = 0; at < value.length; at += pieceSize) {
        await add(JSON.stringify(value.slice(at, at + pieceSize)).slice(1, -1))
      }
      return add('"')
    }
    await yieldToOthers()
    const isList = Array.isArray(value)
    let comma = ''
    await add(isList ? '[' : '{')
    for (const [key, member] of isList ? value.entries() : Object.entries(value as object)) {
      if (!isList && member === undefined) continue
      await add(isList ? comma : `${comma}${JSON.stringify(key)}:`)
      await write(member)
      comma = ','
    }
    return add(isList ? ']' : '}')
  }

  if (whole !== undefined) await write(whole)
  return [...pieces, Buffer.from(text)]
}

/** Roughly what a value leaves of the room. It is not measured any further once nothing is left. */
function roomBeside(value: unknown, room: number): number {
  let left = room - 16 - (typeof value === 'string' ? value.length : 0)
  if (typeof value !== 'object' || value === null) return left
  for (const member of Array.isArray(value) ? value : Object.values(value)) {
    if (left < 0) break
    left = roomBeside(member, left)
  }
  return left
}
