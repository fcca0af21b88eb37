import { basename } from 'node:path'
import { Readable } from 'node:stream'
import type { Row, SqlValue } from '../core/database'
import { operation, required, text } from '../core/operation'
import type { CallContext } from '../core/operation'
import { bytesInPieces } from '../core/pace'
import { sendFile } from '../files/download'
import { storeFor } from '../files/store'
import { allowedDataSource } from './data-sources'
import { runDesignerSql } from './designer-sql'

const storeOf = (context: CallContext) => storeFor(context, 'exports')

export const sourceExportOperations = [
  operation(
    'userdefexport',
    { fields: { rescode: required }, right: 'user', takesRest: true },
    async ({ rescode }, context) => {
      const source = allowedDataSource(rescode, context, '导出定义')
      await context.takeTurn()
      const store = storeOf(context)
      await store.sweep(context.now)
      const sheet = await csv(await runDesignerSql(context, source, context.rest))
      return basename(await store.receive(Readable.from(sheet)))
    },
  ),
  operation(
    'userdefexportdown',
    { fields: { fname: required, title: text }, right: 'user', plain: true, page: true },
    ({ fname, title }, context) =>
      sendFile(storeOf(context).pathOfReceived(fname), `${title || '导出'}.csv`, 'attachment'),
  ),
]

/** Comma-separated text that spreadsheets open in the right encoding. */
export async function csv(rows: Row[]): Promise<Buffer[]> {
  const names = Object.keys(rows[0] ?? {}).filter((name) => name !== 'zolva_totalcount')
  const line = (values: SqlValue[]) => values.map(cell).join(',') + '\r\n'
  const lines = await bytesInPieces(rows, (row) => line(names.map((name) => row[name] ?? '')))
  return [Buffer.from('\ufeff' + line(names)), ...lines]
}

function cell(value: SqlValue): string {
  if (typeof value === 'number') return String(value)
  // Spreadsheets would run a text that begins like a formula.
  const shown = String(value ?? '').replace(/^[=+\-@\t\r]/, "'$&")
  return /[",\r\n]/.test(shown) ? `"${shown.replaceAll('"', '""')}"` : shown
}
