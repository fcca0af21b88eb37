import { Readable } from 'node:stream'
import type { Row } from '../core/database'
import { RawReply } from '../core/operation'
import { bytesInPieces } from '../core/pace'

const mostJoined = 8

/** Replies with any number of rows, written in pieces. */
async function jsonReply(before: string, rows: object[], after: string, textOf: (row: object) => string) {
  const pieces = await bytesInPieces(rows, (row, index) => (index ? ',' : '') + textOf(row))
  const parts = [Buffer.from(before), ...pieces, Buffer.from(after)]
  // Copying tens of megabytes into one buffer would take a long turn again.
  const body = parts.length > mostJoined ? Readable.from(parts, { objectMode: false }) : Buffer.concat(parts)
  return new RawReply(body, { 'content-type': 'application/json; charset=utf-8' })
}

const jsonOf = (value: unknown) => JSON.stringify(value)
/** As it stands inside a JSON text. */
const escaped = (text: string) => jsonOf(text).slice(1, -1)

/** The rows alone. */
export function bareRows(rows: Row[]): Promise<RawReply> {
  return jsonReply('[', rows, ']', jsonOf)
}

/** A record that holds the rows under this key. */
export function recordWithRows(record: object, key: string, rows: object[]): Promise<RawReply> {
  return jsonReply(jsonOf({ ...record, [key]: [] }).slice(0, -2), rows, ']}', jsonOf)
}

/** An envelope whose `result` is the JSON text of a page. */
export function pageAsText(rows: Row[], totalCount: number): Promise<RawReply> {
  const before = `{"bsuc":true,"msg":"","result":"${escaped('{"data":[')}`
  const after = `${escaped(`],"totalCount":${totalCount}}`)}"}`
  return jsonReply(before, rows, after, (row) => escaped(jsonOf(row)))
}
