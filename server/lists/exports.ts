import { longestCellText } from '../../common/cell-content'
import { decodeField, rowsRequestLimit } from '../core/fields'
import { longText, operation, RawReply, refuse, required, text } from '../core/operation'
import type { CallContext, User } from '../core/operation'
import { downloadHeaders } from '../files/download'
import { seenLists, shownFields, type SeenList } from './lists'
import { storedRows } from './selection'
import { writeWorkbook } from './workbook'

/** Grids offer no export of more rows either. */
export const mostRows = 300_000

/** Exports open in a window of their own, after the list was loaded for them. */
export const exportOperations = [
  operation(
    'DownList',
    { fields: { filename: text, date: text, guid: required }, right: 'user', plain: true, page: true },
    ({ guid }, context) => workbookOf(context, seenList(context.user, guid)),
  ),
  operation(
    'download_list',
    {
      fields: { id: text, listkey: required, cols: longText, pdf: text },
      right: 'user',
      plain: true,
      page: true,
      bodyLimit: rowsRequestLimit,
    },
    ({ listkey, cols }, context) => {
      const seen = seenList(context.user, listkey)
      return workbookOf(context, { ...seen, columns: decodeField(context, 'cols', cols) || seen.columns })
    },
  ),
]

function seenList(user: User, key: string): SeenList {
  return seenLists.find(user.code, key) ?? refuse('列表已过期，请重新查询后再导出')
}

async function workbookOf(context: CallContext, seen: SeenList): Promise<RawReply> {
  await context.takeTurn()
  const { selection } = seen
  const fields = shownFields(seen)
  // No cell takes a longer text, and the sheet marks those that go on.
  const longest = longestCellText + 1
  const rows = await storedRows(context, selection, { fields, limit: mostRows + 1, longest })
  if (rows.length > mostRows) refuse('数据量过大，不能导出')
  const { title } = selection.source
  return new RawReply(writeWorkbook(title, fields, rows), downloadHeaders(`${title}.xlsx`, 'attachment'))
}
