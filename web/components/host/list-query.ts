import { toRaw } from 'vue'
import { joinConditions } from '@common/condition/join'
import {
  isOff,
  isOn,
  walkControls,
  type ControlDescriptor,
  type GridColumn,
  type TableDescriptor,
} from '@common/design'
import { drawnFields, namedField } from '@common/fields/column-kinds'
import { designedSort } from '@common/designed-sort'
import { splitFilterKey } from '@common/filter-key'
import type { Params } from '@common/operations'
import { pageSize } from '@common/page-size'
import type { ColumnWords } from '@common/wire/column-words'
import type { FilterValue, FilterValues } from '@common/wire/filter-values'
import { decode, encode } from '@/lib/encoding'
import { textOf } from '@/lib/format/text'
import { drawnSources, gridsOf } from './bodies'
import { columnWords, fieldWords } from './column-words'
import { dataSetCodes } from './filter-keys'
import { askedValue, filterMeaning } from './filter-meaning'
import { filterMemo } from './filter-memo'
import type { Host, RowSource } from './host'
import { listLimitValues } from './limit-values'
import type { ListFilter, ListOptions, SortEntry } from './lists'
import { listName } from './record-names'

/** A grid, or a card that shows rows. */
export type ListControl = Partial<TableDescriptor>

/** One load of a grid or card. */
export interface ListLoad {
  control: ListControl
  dataSource: string
  source: RowSource
  filter: ListFilter
  options: ListOptions
}

const allRows = 1_000_000
const filterTexts = ['where', 'lockwhere', 'treewhere', 'cvalue'] as const

/** What is given replaces what was kept: an empty text takes a condition away, an absent one keeps it. */
export function nextFilter(kept: ListFilter, options: ListOptions): ListFilter {
  const given = filterTexts.filter((name) => (options[name] ?? undefined) !== undefined)
  return {
    ...kept,
    ...Object.fromEntries(given.map((name) => [name, encode(options[name])])),
    ...(options.sort && { sort: options.sort }),
    start: Number(options.start) || 1,
    binit: options.binit ?? 0,
    bsearch: options.bsearch ?? 1,
  }
}

/** Until its user sorts it, a list is sorted as its design says. */
export function firstOrder({
  control,
  source,
}: Pick<ListLoad, 'control' | 'source'>): Pick<ListFilter, 'sort'> {
  const sort = designedSort(control).filter(({ property }) => property in source.items)
  return sort.length ? { sort } : {}
}

export function keptFilter(host: Pick<Host, 'remotefilter'>, dataSource: string): ListFilter {
  const kept = host.remotefilter[dataSource]
  return typeof kept === 'object' ? kept : {}
}

export function listQuery(host: Host, { control, dataSource, source, filter, options }: ListLoad): Params {
  const filters = listFilters(host, source)
  const asked = condition(filter, openersLock(host, dataSource))
  const search = decode(filter.cvalue)
  const words = wordsFor(host, { control, dataSource, source })
  const wordsOf = (field: string) => fieldWords(words, source, field)
  return {
    // First, so that no filter takes the place of a field of the query.
    ...plainValues(filters),
    filtervalues: valuesText(host, filters),
    typeid: listName(dataSource),
    bsearch: filter.bsearch,
    binit: filter.binit,
    listkey: control.guid,
    listflag: host.mainid,
    limit: rowLimit(control),
    start: rowOffset(control, filter),
    formid: host.formid,
    export: options.export,
    cols: options.hidecols,
    ...summaryFields(new Set([control, ...gridsOf(host, dataSource)])),
    selfields: selectedFields(host, control, dataSource),
    filterval: search,
    searchfields: search ? seenFields(host, control) : undefined,
    repflag: options.repflag || undefined,
    analyse: options.analyse ? 1 : undefined,
    sort: sortText(filter),
    columnwords: wordsText(words),
    filtermemo: encode(filterMemo(host, { filters, condition: asked, search: textOf(search) }, wordsOf)),
    lockwhere: encode(asked),
    limitvalues: undefined,
    ...listLimitValues(host, listName(dataSource)),
  }
}

/** What the opener of a reference list has locked: nothing else may be picked. */
export function referLock(
  host: Pick<Host, 'formpara' | 'remotefilter'>,
  dataSource: string,
  { refertype: type = '' }: RowSource,
): string {
  // Openers write the type in small letters.
  const asked = host.formpara.filter?.[type] ?? host.formpara.filter?.[type.toLowerCase()]
  return asked?.lock || openersLock(host, dataSource)
}

export function referQuery(host: Host, { control, dataSource, source, filter }: ListLoad): Params {
  const type = source.refertype ?? ''
  const lock = referLock(host, dataSource, source)
  return {
    ...Object.fromEntries(allFilters(host).map(({ name, value }) => ['referfilter_' + name, value])),
    ...filter,
    // The rows that are here say nothing of those that are wanted.
    shown: undefined,
    typeid: type,
    limit: rowLimit(control),
    start: rowOffset(control, filter),
    sort: sortText(filter),
    searchfields: decode(filter.cvalue) ? seenFields(host, control) : undefined,
    treefilter: host.remotefilter[dataSource + '_treewhere'] ?? '',
    treewhere: encode(filter.treewhere),
    where: encode(condition(filter, lock)),
    cvalue: decode(filter.cvalue),
    formid: host.formid,
    filtervalues: valuesText(host, referFilters(host, source)),
    columnwords: wordsText(wordsFor(host, { control, dataSource, source })),
  }
}

/**
 * How many fields have names here of those that a query sorts or searches by. Names decide the order of the rows, and what
 * a search finds.
 */
export function decidingNames(
  host: Host,
  { control, dataSource, source }: Pick<ListLoad, 'control' | 'dataSource' | 'source'>,
  { sort, searchfields }: Params,
): number {
  const sorted = JSON.parse(textOf(sort) || '[]') as SortEntry[]
  const fields = [...sorted.map(({ property }) => property), ...textOf(searchfields).split(',')]
  const columns = columnsOf(host, { control, dataSource }).filter((column) =>
    fields.includes(namedField(column) ?? ''),
  )
  const words = Object.values(columnWords(columns, source, host.remotedata))
  return words.filter(({ choices }) => choices?.length).length
}

/** What decides which rows come. The words may change without them: choices come late, and columns are renamed. */
export const queryText = (query: Params): string =>
  JSON.stringify({ ...query, columnwords: undefined, filtermemo: undefined })

/** What says which page comes, in which order, and for whom. */
const beside = new Set([
  ...['start', 'limit', 'sort', 'binit', 'bsearch', 'sys_auto', 'listkey', 'filtermemo'],
  ...['selfields', 'searchfields', 'columnwords', 'summarytype', 'summarycols'],
])

/** What the rows were narrowed to, be it by a filter or by a script, whichever page of them is asked for. */
export const narrowingText = (query: Params): string =>
  JSON.stringify(query, (name, value: unknown) => (value === '' || beside.has(name) ? undefined : value))

/** The first required filter input without a value: it keeps every list of the form from loading. */
export function missingInput(host: Host): ControlDescriptor | undefined {
  return filterInputs(host).find(({ control, text }) => !text && control.options?.required)?.control
}

function rowLimit(control: ListControl): number {
  return pagesItself(control) ? allRows : pageSize(control)
}

/** Tables that don't leave their pages to the host cut them themselves. */
export const pagesItself = ({ type, pagetype }: ListControl) =>
  pagetype === 'inner' || (pagetype !== 'remote' && /^table/.test(type ?? ''))

/** A grid that pages by itself has all rows, whatever page it shows. */
function rowOffset(control: ListControl, filter: ListFilter): number {
  return pagesItself(control) ? 0 : pageSize(control) * ((filter.start ?? 1) - 1)
}

function sortText({ sort }: ListFilter): string | undefined {
  return sort && JSON.stringify(sort)
}

function openersLock(host: Pick<Host, 'remotefilter'>, dataSource: string): string {
  return decode(host.remotefilter[dataSource + '_lockwhere'])
}

function condition(filter: ListFilter, lock: string): string {
  return joinConditions({ lock, lockwhere: decode(filter.lockwhere), where: decode(filter.where) })
}

interface Filter {
  name: string
  value: unknown
  /** The input that it comes from. Scripts and openers set others. */
  input: ControlDescriptor | undefined
}

function allFilters({ form, headInputs }: Host): Filter[] {
  const inputs = new Map([...form.headInputs, ...headInputs].map((input) => [input.field, input]))
  return Object.entries(form.filterdata).map(([name, value]) => {
    const input = inputs.get(name)
    return { name, value: askedValue(value, input), input }
  })
}

/** The filters of a list, by the names of its own fields and parameters. */
function listFilters(host: Host, { dscode }: RowSource): Filter[] {
  const codes = dataSetCodes(host).add(dscode)
  return allFilters(host).flatMap((filter) => {
    const key = splitFilterKey(filter.name, codes)
    return key?.code === dscode ? { ...filter, name: key.field } : []
  })
}

/** References also have filters that bear the plain names of their fields. */
function referFilters(host: Host, source: RowSource): Filter[] {
  const codes = dataSetCodes(host).add(source.dscode)
  const plain = allFilters(host).filter(
    ({ name }) => Object.hasOwn(source.items, name) || !splitFilterKey(name, codes),
  )
  return [...listFilters(host, source), ...plain]
}

const plainValues = (filters: Filter[]): Params =>
  Object.fromEntries(filters.map(({ name, value }) => [name, textOf(value)]))

/** Nothing where no filter has a value. */
function valuesText(host: Host, filters: Filter[]): string | undefined {
  const given = filters.flatMap(({ name, value, input }): [string, FilterValue][] => {
    const text = textOf(value)
    return text ? [[name, { value: text, ...(input && { meaning: filterMeaning(input, value, host) }) }]] : []
  })
  return given.length ? JSON.stringify(Object.fromEntries(given) satisfies FilterValues) : undefined
}

/** What some grid of the data source wants summed over the whole list. */
function summaryFields(grids: ReadonlySet<ListControl>): Params {
  const summed = [...grids].flatMap(({ cols = [], summarytype }) => {
    const columns = summarytype === 'server' ? cols.filter((column) => isOn(column.autosum)) : []
    return columns.some((column) => column.visible !== false) ? columns.map(({ field }) => field) : []
  })
  return summed.length
    ? { summarytype: 'server', summarycols: [...new Set(summed)].join(',') }
    : { summarytype: 'client', summarycols: '' }
}

/** Of grids: the cards of a list hold controls. */
const columnsOf = (
  host: Host,
  { control, dataSource }: Pick<ListLoad, 'control' | 'dataSource'>,
): GridColumn[] => gridsOf(host, dataSource).find(({ name }) => name === control.name)?.cols ?? []

const wordsFor = (
  host: Host,
  { source, ...list }: Pick<ListLoad, 'control' | 'dataSource' | 'source'>,
): ColumnWords => columnWords(columnsOf(host, list), source, host.remotedata)

/** Most lists are called as their data source calls them. */
const wordsText = (words: ColumnWords): string | undefined =>
  Object.keys(words).length ? JSON.stringify(words) : undefined

/** All fields that some grid shows of the data source; cards and widgets may show any. */
function selectedFields(host: Host, control: ListControl, dataSource: string): string {
  const grids = gridsOf(host, dataSource)
  if (!grids.some(({ name }) => name === control.name) || isDrawnElsewhere(host, dataSource)) return '*'
  const fields = grids.flatMap((grid) => [...grid.cols.flatMap(drawnFields), ...fieldsBeside(grid)])
  return [...new Set(fields.filter(Boolean))].join(',')
}

/** Whether something that is no grid takes its rows, or its choices, from those that a grid loads. */
function isDrawnElsewhere({ controls, gridControls }: Host, dataSource: string): boolean {
  const others = [...walkControls(controls.list)].filter(
    (control) => !gridControls.some((grid) => toRaw(grid) === toRaw(control)),
  )
  return others.some((control) => drawnSources(control).includes(dataSource))
}

/** The fields of the columns that people see: windows of references hide many. On phones the title is always there. */
function seenFields({ tbrefs }: Host, { name = '', cols = [] }: ListControl): string {
  const seen = cols.filter(({ visible, btitle }) => !isOff(visible) || isOn(btitle))
  const fields = new Set(seen.flatMap(drawnFields))
  return [...fields].filter((field) => !tbrefs[name]?.withheldFields.has(field)).join(',')
}

/** What a grid reads of its rows beside the columns: the bound of merged cells, titles and styles of cards. */
function fieldsBeside({ cols, mergeby, cardview, ...card }: TableDescriptor): unknown[] {
  const cardFields = [card.cardtitlefield, card.cardlabelcssfield, card.cardvaluecssfield]
  return [cols.some(({ automerge }) => isOn(automerge)) && mergeby, ...(isOn(cardview) ? cardFields : [])]
}

/** Those of the page: what stands in a part on it is filtered with them. */
function filterInputs({ form }: Host): { control: ControlDescriptor; text: string }[] {
  return Object.entries(form.filterdata).flatMap(([field, value]) => {
    const control = form.headInputs.find((input) => input.field === field)
    return control ? [{ control, text: textOf(value).trim() }] : []
  })
}
