/*
 * Feeds a worker one order at a time and waits for each answer before sending the next, so that
 * parts don't pile up there. A failure, whether answered or thrown in the worker, rejects the
 * whole call.
 */
import SheetWorker from './sheet.worker?worker'
import type { SheetHead, SheetPart } from '@common/sheet'
import type { SheetAnswer, SheetOrder } from './sheet.worker'

/** Writes an .xlsx file of one sheet from parts that are made while the ones before them are written. */
export async function writeSheetFile(head: SheetHead, parts: Iterable<SheetPart>): Promise<Blob> {
  const worker = new SheetWorker()
  const tell = (order: SheetOrder) =>
    new Promise<SheetAnswer>((resolve, reject) => {
      // Each order replaces the handlers of the one before, so a second must not be sent while one
      // is unanswered.
      worker.onmessage = ({ data }: MessageEvent<SheetAnswer>) => resolve(data)
      worker.onerror = ({ message }) => reject(new Error(message))
      worker.postMessage(order)
    })
  const next = async (order: SheetOrder) => {
    const answer = await tell(order)
    if (answer !== 'next' && 'failure' in answer) throw new Error(answer.failure)
    return answer
  }
  try {
    let written = next({ head })
    for (const part of parts) {
      // The loop has already made this part while the one before was being written.
      await written
      written = next({ part })
    }
    await written
    const answer = await next('finish')
    if (answer === 'next') throw new Error('The file was not written')
    return answer.file
  } finally {
    worker.terminate()
  }
}
