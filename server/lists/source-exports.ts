/*
 * Turns the result of a designer's query into an .xlsx file in two calls. The first runs the
 * query, guesses a type for each column from its values, stores the workbook and answers with the
 * bare file name. The second takes that name back and sends the stored file as a download. Both
 * reach the file through the same store, so a name from the first call is what the second expects.
 */
import { basename } from 'node:path'
import type { Readable } from 'node:stream'
import { isTime } from '../company/checks'
import type { ModelField } from '../company/model'
import type { Row } from '../core/database'
import { operation, required, text } from '../core/operation'
import type { CallContext } from '../core/operation'
import { mapInPieces } from '../core/pace'
import { sendFile } from '../files/download'
import { storeFor } from '../files/store'
import { columnsOf, runDesignerSql } from '../rights/designer-sql'
import { allowedDataSource } from './data-sources'
import { writeWorkbook } from './workbook'

const defaultTitle = '导出'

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
      const rows = await runDesignerSql(context, source, context.rest)
      const names = await columnsOf(context, source, context.rest)
      return basename(await store.receive(await workbookOf(names, rows)))
    },
  ),
  operation(
    'userdefexportdown',
    { fields: { fname: required, title: text }, right: 'user', plain: true, page: true },
    ({ fname, title }, context) =>
      sendFile(storeOf(context).pathOfReceived(fname), `${title || defaultTitle}.xlsx`, 'attachment'),
  ),
]

/** Nothing but cells of their own kinds keeps codes such as "007" and long numbers as they are. */
async function workbookOf(names: string[], rows: Row[]): Promise<Readable> {
  // A row holds one value per name, so a name that comes twice would only repeat the same column.
  const shown = [...new Set(names)].filter((name) => name !== 'zolva_totalcount')
  // Each column looks through all rows: 30 columns over 10,000 rows mean 300,000 values, hence the
  // work in pieces.
  const fields = await mapInPieces(shown, (name) => ({ name, title: name, type: typeOf(rows, name) }))
  return writeWorkbook({ title: defaultTitle, fields, rows })
}

/** Queries give days and moments as texts, as the database holds them. */
const dates = { date: /^\d{4}-\d\d-\d\d$/, datetime: /^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$/ } as const

/**
 * Nulls and empty texts don't count, but one other value that doesn't fit makes the whole column
 * text: a day beside a day with a time fits neither pattern. Numbers in a text column still become
 * number cells, as the workbook goes by the value there.
 */
function typeOf(rows: Row[], name: string): ModelField['type'] {
  const values = rows.map((row) => row[name] ?? '').filter((value) => value !== '')
  // Without the length check a column with no values would pass as dates, since "every" holds for
  // an empty list.
  const isOf = (type: keyof typeof dates) =>
    values.length > 0 && values.every((value) => isTime(value, dates[type]))
  return isOf('date') ? 'date' : isOf('datetime') ? 'datetime' : 'text'
}
