/*
 * Builds one .xlsx file from orders that arrive as messages: the head first, which creates the
 * writer, then the parts, then 'finish', which is answered with the file. Writer and pieces last
 * as long as the worker, so each file needs a worker of its own.
 */
import { sheetFileType, writeSheet, type SheetHead, type SheetPart, type SheetWriter } from '@common/sheet'

export type SheetOrder = { head: SheetHead } | { part: SheetPart } | 'finish'
export type SheetAnswer = { file: Blob } | { failure: string } | 'next'

/** Writes a sheet beside the page, which goes on working meanwhile. */
let writer: SheetWriter | undefined
const pieces: Uint8Array<ArrayBuffer>[] = []

function take(order: SheetOrder): SheetAnswer {
  if (order === 'finish') {
    writer?.finish()
    return { file: new Blob(pieces, { type: sheetFileType }) }
  }
  if ('head' in order) writer = writeSheet(order.head, (bytes) => pieces.push(new Uint8Array(bytes)))
  else writer?.add(order.part)
  return 'next'
}

addEventListener('message', ({ data }: MessageEvent<SheetOrder>) => {
  let answer: SheetAnswer
  try {
    answer = take(data)
  } catch (error) {
    // Sent as an ordinary answer, so the page gets the message as text and its wait ends.
    answer = { failure: error instanceof Error ? error.message : String(error) }
  }
  postMessage(answer)
})
