import type { Row } from '../core/database'
import { jsonReply } from '../core/json-reply'
import type { RawReply } from '../core/operation'
import { bytesInPieces } from '../core/pace'

/** Replies with any number of rows, written in pieces. */
async function rowsReply(before: string, rows: object[], after: string, textOf: (row: object) => string) {
  const pieces = await bytesInPieces(rows, (row, index) => (index ? ',' : '') + textOf(row))
  return jsonReply([Buffer.from(before), ...pieces, Buffer.from(after)])
}

const jsonOf = (value: unknown) => JSON.stringify(value)
/** As it stands inside a JSON text. */
const escaped = (text: string) => jsonOf(text).slice(1, -1)

/** The rows alone. */
export function bareRows(rows: Row[]): Promise<RawReply> {
  return rowsReply('[', rows, ']', jsonOf)
}

/** A record that holds the rows under this key. */
export function recordWithRows(record: object, key: string, rows: object[]): Promise<RawReply> {
  return rowsReply(jsonOf({ ...record, [key]: [] }).slice(0, -2), rows, ']}', jsonOf)
}

/** An envelope whose `result` is the JSON text of a page. */
export function pageAsText(rows: Row[], totalCount: number): Promise<RawReply> {
  const before = `{"bsuc":true,"msg":"","result":"${escaped('{"data":[')}`
  const after = `${escaped(`],"totalCount":${totalCount}}`)}"}`
  return rowsReply(before, rows, after, (row) => escaped(jsonOf(row)))
}
