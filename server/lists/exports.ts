/*
 * Turns a list that the user has already loaded into a workbook for download. Both operations find
 * that list by its key among those remembered for the user, and `workbookOf` reads its rows again
 * from the stored selection, translates the headings if a language is asked for and writes the
 * file. An export therefore needs the list to have been loaded before.
 */
import { longestCellText } from '../../common/cell-content'
import type { ModelField } from '../company/model'
import { choicesOf } from '../company/value-words'
import { decodeField, rowsRequestLimit } from '../core/fields'
import { longText, operation, RawReply, refuse, required, text } from '../core/operation'
import type { CallContext, User } from '../core/operation'
import { translationsOf } from '../core/translations'
import { downloadHeaders } from '../files/download'
import { seenLists, shownFields, type SeenList } from './lists'
import { storedRows } from './selection'
import { between, writeWorkbook } from './workbook'

/** Grids offer no export of more rows either. */
export const mostExportedRows = 300_000

/** Exports open in a window of their own, after the list was loaded for them. */
export const exportOperations = [
  operation(
    'DownList',
    {
      fields: { filename: text, date: text, guid: required, lang: text },
      right: 'user',
      plain: true,
      page: true,
    },
    ({ guid, lang }, context) => workbookOf(context, seenList(context.user, guid), lang),
  ),
  operation(
    'download_list',
    {
      fields: { id: text, listkey: required, cols: longText, pdf: text, lang: text },
      right: 'user',
      plain: true,
      page: true,
      bodyLimit: rowsRequestLimit,
    },
    ({ listkey, cols, lang }, context) => {
      const seen = seenList(context.user, listkey)
      // The copy leaves the remembered list as it was. Without `cols` the columns of the loaded
      // list are used.
      return workbookOf(
        context,
        { ...seen, columns: decodeField(context, 'cols', cols) || seen.columns },
        lang,
      )
    },
  ),
]

/**
 * The lookup takes the user's code as well as the key, so a key alone doesn't lead to another
 * person's list.
 */
function seenList(user: User, key: string): SeenList {
  return seenLists.find(user.code, key) ?? refuse('列表已过期，请重新查询后再导出')
}

async function workbookOf(context: CallContext, seen: SeenList, lang = ''): Promise<RawReply> {
  await context.takeTurn()
  const { selection } = seen
  const fields = shownFields(seen)
  // No cell takes a longer text, and the sheet marks those that go on.
  const longest = longestCellText + 1
  // One row above the limit is enough to notice that there are too many: 300,001 rows are refused,
  // 300,000 are written.
  const rows = await storedRows(context, selection, { fields, limit: mostExportedRows + 1, longest })
  if (rows.length > mostExportedRows) refuse('数据量过大，不能导出')
  const plain = { title: selection.source.title, heading: '筛选条件', fields, between }
  // `heading` is taken out because it names the sheet of notes and is no part of the list itself.
  const { heading, ...named } = lang ? inLanguage(lang, plain, context) : plain
  // Two spaces part the conditions, so "Speaks: German  Open: 是" becomes two lines. A list without
  // a filter gets no notes.
  const notes = seen.filter ? { name: heading, lines: seen.filter.split('  ') } : undefined
  const book = writeWorkbook({ ...named, rows, notes })
  return new RawReply(book, downloadHeaders(`${named.title}.xlsx`, 'attachment'))
}

interface Named {
  title: string
  /** Of what the list was narrowed by. */
  heading: string
  fields: ModelField[]
  /** What stands between several choices. */
  between: string
}

/** What the list, its columns and their choices are called in the reader's language. */
function inLanguage(lang: string, { title, heading, fields, between }: Named, { db }: CallContext): Named {
  // All words are gathered first, so that one lookup covers titles and choices alike.
  const names = fields.flatMap((field) => [field.title, ...(choicesOf(field) ?? []).map(({ name }) => name)])
  const known = translationsOf(db, [title, heading, between, ...names])
  // A word with a missing or empty translation stays as it is.
  const word = (text: string) => known.get(text)?.get(lang) || text
  return {
    title: word(title),
    heading: word(heading),
    between: word(between),
    fields: fields.map((field) => {
      // Only names are translated. The codes must stay, since the rows hold codes and find their
      // names by them.
      const choices = choicesOf(field)
      return {
        ...field,
        title: word(field.title),
        ...(choices && { choices: choices.map(({ code, name }) => ({ code, name: word(name) })) }),
      }
    }),
  }
}
