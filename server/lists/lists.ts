import { randomUUID } from 'node:crypto'
import type { ShownField } from '../../common/shown-fields'
import type { PageRows } from '../../common/wire/print'
import type { ModelField } from '../company/model'
import type { Source } from '../company/source'
import { readCondition } from '../company/where'
import type { Db } from '../core/database'
import { dayOf } from '../core/dates'
import { count, decodeField, filterValues, rowsRequestLimit, sortEntries } from '../core/fields'
import { flag, longText, operation, record, refuse, reply, required, text } from '../core/operation'
import { takeSaid } from '../core/said'
import { withSummaries } from '../flows/work-items'
import { withEntries } from '../form-words/field-inputs'
import { allowedList, refuseFormerNames } from '../rights/forms'
import { guestFields } from '../rights/guest-fields'
import { formsOf } from '../rights/stored-forms'
import {
  namedFields,
  findSource,
  plainFilters,
  readPage,
  refuseLostFilters,
  searchedFields,
  selectionOf,
  type Selection,
} from './selection'
import { columnWords, withWords } from './column-words'
import { createMemory } from '../core/memory'
import { totalsOf } from './totals'

/** A list as someone saw it last: exports and prints show the same rows. */
export interface SeenList {
  selection: Selection
  /** The fields that the grid shows or the export wants, joined by ",". */
  columns: string
  /** Those whose sums over all rows stand below them. */
  summed: ModelField[]
  /** What was filtered by, in words. */
  filter: string
  /** What its page adds for paper, and all that it shows in its columns, with the room that this takes. */
  page?: PageRows & { shown: readonly ShownField[]; size: number }
  /** When it was asked for. */
  time: number
}

/** Exports and prints are called like their page, where that is about the list alone: a list may have several pages. */
function titledAs(source: Source, db: Db, formid: string): Source {
  const { title = '', lists = [], definitions = [] } = formsOf(db).get(formid) ?? {}
  const isAlone = definitions.length === 1 && lists.includes(source.name)
  return isAlone && title ? { ...source, title } : source
}

/** By the grid's own key, or by the one that an export was given. */
export const seenLists = createMemory<SeenList>(64_000_000)

/** An analysis stays open, and goes on with what it was opened with while its grid shows other rows. */
export const analysisKey = (listkey: string): string => `analysis ${listkey}`

/** The fields of a list that go on paper or into a sheet. */
export function shownFields({ selection, columns }: SeenList): ModelField[] {
  const fields = namedFields(selection.source, columns).filter(({ name }) => name !== 'keyid')
  return fields.length ? fields : refuse('列表没有可以输出的列')
}

/** Whoever asks for more wants all of them. */
const mostOnPage = 5000

export const listOperations = [
  operation(
    'sysrun_getvolistdata',
    {
      fields: {
        typeid: required,
        listkey: text,
        listflag: text,
        formid: text,
        bsearch: text,
        binit: text,
        limit: count,
        start: count,
        export: flag,
        analyse: text,
        repflag: text,
        cols: longText,
        selfields: longText,
        summarytype: text,
        summarycols: longText,
        filterval: text,
        // What the list shows, where that is less than it asks for.
        searchfields: longText,
        sort: sortEntries,
        lockwhere: longText,
        filtermemo: longText,
        limitvalues: record,
        filtervalues: filterValues,
        columnwords: columnWords,
      },
      right: 'user',
      guests: true,
      plain: true,
      takesRest: true,
      bodyLimit: rowsRequestLimit,
    },
    async (asked, context) => {
      const { user, rest, now, requestSize } = context
      const found = withEntries(
        context.db,
        await withSummaries(findSource('lists', asked.typeid, context), context),
        asked.formid,
      )
      const source = withWords(titledAs(found, context.db, asked.formid), asked.columnwords)
      refuseLostFilters(context.db, source, asked.filtervalues)
      const filters = { ...plainFilters(rest), ...asked.filtervalues }
      refuseFormerNames(context.db, asked.formid, asked.limitvalues)
      const given = { ...rest, ...asked.limitvalues }
      const visible = allowedList(asked.typeid.toLowerCase(), context, { formid: asked.formid, given })
      const readable = user.code ? source : { ...source, fields: guestFields(context.db, source) }
      const selection = selectionOf(source, user, {
        readable,
        conditions: [readCondition(decodeField(context, 'lockwhere', asked.lockwhere))],
        search: asked.filterval,
        searched: searchedFields(readable, asked.searchfields || asked.selfields || '*'),
        sort: asked.sort,
        filters,
        visible,
      })
      const summed =
        asked.summarytype === 'server' && asked.summarycols ? namedFields(readable, asked.summarycols) : []
      const seen = {
        selection,
        columns: asked.cols || asked.selfields,
        summed,
        filter: decodeField(context, 'filtermemo', asked.filtermemo).trim(),
        time: now.getTime(),
      }
      // Exports and prints need a session.
      if (asked.listkey && user.code) {
        // Prints are analyses without an export.
        const isAnalysis = asked.analyse && asked.export
        const key = isAnalysis ? analysisKey(asked.listkey) : asked.listkey
        seenLists.keep(user.code, key, seen, requestSize)
      }

      const start = asked.start ?? 0
      const limit = asked.limit || 50
      if (limit > mostOnPage) await context.takeTurn()
      const fields = new Set([
        ...namedFields(readable, asked.selfields),
        ...namedFields(source, source.identity),
      ])
      const pieces = source.said ? [{ name: source.said, title: '', type: 'text' } as const] : []
      const rows = await readPage(context, selection, {
        fields: [...fields, ...pieces],
        limit,
        start,
        kind: 'lists',
      })
      const isWhole = start === 0 && rows.length < limit && !summed.length
      const { count: total, sums } = isWhole
        ? { count: rows.length, sums: {} }
        : await totalsOf(context, selection, summed)
      const said = source.said && takeSaid(rows, source.said)
      const answer = { summary: sums, totalCount: total, data: rows, said }
      if (!asked.export || !user.code) return reply(answer)

      const guid = randomUUID()
      seenLists.keep(user.code, guid, seen, requestSize)
      return reply({ ...answer, fname: source.title, datename: dayOf(now), guidname: guid })
    },
  ),
]
