import type { Condition } from '../../common/condition/parse'
import { cutMark } from '../../common/cut-text'
import { longestName } from '../../common/input-limits'
import { beginningOf } from '../company/beginnings'
import { companyOf } from '../company/company'
import { recordLimit } from '../company/model'
import { bindParameters } from '../company/parameters'
import { knownField, readCondition } from '../company/where'
import { count, decodeField, filterValues, rowsRequestLimit, sortEntries } from '../core/fields'
import { jsonInPieces, jsonReply } from '../core/json-reply'
import {
  bare,
  longText,
  operation,
  rawText,
  refuseUnknown,
  required,
  text,
  type RawReply,
} from '../core/operation'
import { mapInPieces } from '../core/pace'
import { quoteName } from '../core/quote-name'
import type { Row } from '../core/database'
import { withEntries } from '../form-words/field-inputs'
import type { Caller } from '../rights/forms'
import { columnWords, withWords } from './column-words'
import {
  countRows,
  namedFields,
  findSource,
  plainFilters,
  readPage,
  selectionOf,
  rowToClient,
  searchedFields,
  type ListQuestion,
} from './selection'

/** No field is filled from more rows than this; the first counts. */
const mostMatches = 20

/** A record takes whatever texts one row has. */
const roomOfRecord = recordLimit

/** Of the texts that are shown beside the rows of a record, in characters. */
const mostShown = 4_000_000

/**
 * What some columns have in the row for each value of another one, whether it is still offered or not. For the display
 * columns of records that name them.
 */
export function referRows(
  { db, user }: Caller,
  type: string,
  column: string,
  { values, shown }: { values: readonly string[]; shown: readonly string[] },
): Map<string, Row> {
  const source = companyOf(db).refers.get(type.toLowerCase()) ?? refuseUnknown('参照类型', type)
  const { name } = knownField(source.fields, column)
  const fields = namedFields(source, [name, ...shown].join(','))
  const longest = Math.max(longestName, Math.ceil(mostShown / (values.length * fields.length || 1)))
  const rows = bindParameters(source, user)
  const found = db.all(
    `select ${fields.map((field) => beginningOf(field, longest, `'${cutMark}'`)).join(', ')}
     from ${rows.text} m where m.${quoteName(name)} in (select value from json_each(?))`,
    ...rows.values,
    JSON.stringify([...new Set(values)]),
  )
  return new Map(found.map(rowToClient(fields)).map((row) => [String(row[name]), row]))
}

export const referOperations = [
  operation(
    'sysrun_getreferdata',
    {
      fields: {
        typeid: required,
        formid: text,
        limit: count,
        start: count,
        bsearch: text,
        binit: text,
        sort: sortEntries,
        cvalue: longText,
        // What the window shows.
        searchfields: longText,
        where: longText,
        // Part of `where` already.
        lockwhere: longText,
        treewhere: longText,
        treefilter: longText,
        filtervalues: filterValues,
        columnwords: columnWords,
      },
      right: 'user',
      plain: true,
      takesRest: true,
      bodyLimit: rowsRequestLimit,
    },
    async (asked, context) => {
      const { user, rest } = context
      const found = withEntries(context.db, findSource('refers', asked.typeid, context))
      const source = withWords(found, asked.columnwords)
      const tree = decodeField(context, 'treewhere', decodeField(context, 'treewhere', asked.treewhere))
      const selection = selectionOf(source, user, {
        conditions: [decodeField(context, 'where', asked.where), tree, asked.treefilter].map(readCondition),
        search: asked.cvalue,
        searched: searchedFields(source, asked.searchfields),
        sort: asked.sort,
        filters: { ...plainFilters(givenOf(rest)), ...asked.filtervalues },
      })
      const data = await readPage(context, selection, {
        fields: namedFields(source, '*'),
        limit: asked.limit || 50,
        start: asked.start,
        kind: 'refers',
      })
      return pageAsText(data, await countRows(context, selection))
    },
  ),
  operation(
    'sysdesign_refercheck',
    {
      fields: { refertype: required, field: text, val: rawText, con: rawText, reffields: longText },
      right: 'user',
      bodyLimit: rowsRequestLimit,
    },
    async ({ refertype, field, val, con }, context) => {
      const { user } = context
      const source = findSource('refers', refertype, context)
      if (!field || !val.trim()) return []
      const column = knownField(source.fields, field)
      const equals = (value: string): Condition => ({
        kind: 'compare',
        field: column.name,
        comparison: '=',
        value,
      })
      const rowsWith = (test?: Condition, named?: ListQuestion['named']) =>
        readPage(context, selectionOf(source, user, { conditions: [test, readCondition(con)], named }), {
          fields: namedFields(source, '*'),
          limit: mostMatches,
          room: roomOfRecord,
        })
      const typed = val.trim()
      const exact = await rowsWith(equals(val))
      // Blanks around a typed code are a slip, unless a record has them too. So are its small letters.
      const meant = exact.length || val === typed ? exact : await rowsWith(equals(typed))
      return meant.length || column.type !== 'text'
        ? meant
        : rowsWith(undefined, { field: column, texts: [typed] })
    },
  ),
  // What a reference cell of a grid offers while someone types.
  operation(
    'referdata',
    {
      fields: { reftype: required, query: text, where: longText, limit: count },
      right: 'user',
      plain: true,
      bodyLimit: rowsRequestLimit,
    },
    async ({ reftype, query, where, limit }, context) => {
      const { user } = context
      const source = findSource('refers', reftype, context)
      const conditions = [readCondition(decodeField(context, 'where', where))]
      const selection = selectionOf(source, user, {
        conditions,
        search: query,
        searched: searchedFields(source),
      })
      const rows = await readPage(context, selection, {
        fields: namedFields(source, '*'),
        limit: limit || 20,
        kind: 'refers',
      })
      return bare({ data: rows })
    },
  ),
]

/** An envelope whose `result` is the JSON text of a page. That text is never made whole: it may be megabytes long. */
async function pageAsText(data: Row[], totalCount: number): Promise<RawReply> {
  const page = await jsonInPieces({ data, totalCount })
  const escaped = (piece: Buffer) => Buffer.from(JSON.stringify(piece.toString()).slice(1, -1))
  return jsonReply([
    Buffer.from('{"bsuc":true,"msg":"","result":"'),
    ...(await mapInPieces(page, escaped)),
    Buffer.from('"}'),
  ])
}

const filterPrefix = 'referfilter_'

/** The values of the reference form's filter inputs. */
function givenOf(rest: Record<string, string>): Record<string, string> {
  return Object.fromEntries(
    Object.entries(rest)
      .filter(([name]) => name.startsWith(filterPrefix))
      .map(([name, value]) => [name.slice(filterPrefix.length), value]),
  )
}
