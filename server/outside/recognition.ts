import type { Readable } from 'node:stream'
import { finished } from 'node:stream/promises'
import type { FastifyInstance } from 'fastify'

const samples = new Map<string, object>([
  ['ocr', { words: ['示例文字第一行', '示例文字第二行'] }],
  ['ocrcard', { name: '示例姓名', number: '000000000000000000', address: '示例地址' }],
  ['invoice', { number: '00000000', date: '2026-01-01', seller: '示例销售方', amount: 100, tax: 13 }],
])

/**
 * What was read in a picture. Reading is another server's work: a sample of each kind stands for its answer. Cards come
 * with their own kind, as in "ocrcard&idcard".
 */
export const recognise = (kind: string): object | undefined => samples.get(kind.replace(/&.*/, ''))

/** Stands in for the service to which the phone app itself sends invoices. */
export function addInvoiceReader(app: FastifyInstance): void {
  app.post('/demo/invoice/ocr', async ({ body }) => {
    // Nobody looks at the picture, but its sender has to get rid of it before the answer.
    if (body) await finished((body as Readable).resume())
    return { bsuc: true, result: recognise('invoice') }
  })
}
