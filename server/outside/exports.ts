/*
 * Writes the rows of a data source into a CSV file under the data folder and answers with the
 * file's name; a second operation sends the file of that name as an attachment. The two calls
 * share the store and the name, so the first must come before the second. The store is swept
 * before a new file is received.
 */
import { basename, join } from 'node:path'
import { Readable } from 'node:stream'
import type { Row, SqlValue } from '../core/database'
import { operation, refuse, required, text } from '../core/operation'
import type { CallContext } from '../core/operation'
import { sendFile } from '../files/download'
import { fileStore } from '../files/store'
import { findDataSource, readRows } from '../lists/data-sources'

const storeOf = ({ settings }: CallContext) => fileStore(join(settings.dataFolder, 'exports'))

export const exportOperations = [
  operation(
    'userdefexport',
    { fields: { rescode: required }, right: 'user', takesRest: true },
    async ({ rescode }, context) => {
      const source = findDataSource(rescode) ?? refuse(`导出定义[${rescode}]不存在`)
      const store = storeOf(context)
      await store.sweep(context.now)
      const sheet = csv(readRows(context.db, source, context.rest))
      return basename(await store.receive(Readable.from([sheet])))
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
export function csv(rows: Row[]): string {
  // The first row decides the columns. Without rows the result is the byte order mark and one
  // empty line.
  const names = Object.keys(rows[0] ?? {}).filter((name) => name !== 'zolva_totalcount')
  const lines = [names, ...rows.map((row) => names.map((name) => row[name] ?? ''))]
  return '\ufeff' + lines.map((line) => line.map(cell).join(',') + '\r\n').join('')
}

function cell(value: SqlValue): string {
  // Numbers skip the guard below: -5 stays as it is, while the text "-5" becomes "'-5".
  if (typeof value === 'number') return String(value)
  // Spreadsheets would run a text that begins like a formula.
  const shown = String(value ?? '').replace(/^[=+\-@\t\r]/, "'$&")
  // Quotes are doubled inside a quoted cell: a"b becomes "a""b".
  return /[",\r\n]/.test(shown) ? `"${shown.replaceAll('"', '""')}"` : shown
}
