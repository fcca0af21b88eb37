import type { Row } from '../core/database'
import { jsonReply } from '../core/json-reply'
import type { RawReply } from '../core/operation'
import { bytesInPieces } from '../core/pace'

/** As it stands inside a JSON text. */
const escaped = (text: string) => JSON.stringify(text).slice(1, -1)

/** An envelope whose `result` is the JSON text of a page. That text is never made whole: it may be megabytes long. */
export async function pageAsText(rows: Row[], totalCount: number): Promise<RawReply> {
  return jsonReply([
    Buffer.from(`{"bsuc":true,"msg":"","result":"${escaped('{"data":[')}`),
    ...(await bytesInPieces(rows, (row, index) => (index ? ',' : '') + escaped(JSON.stringify(row)))),
    Buffer.from(`${escaped(`],"totalCount":${totalCount}}`)}"}`),
  ])
}
