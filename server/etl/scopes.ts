import { foldCase } from '../../common/fold-case'
import { findColumn, nameIn, type Column, type Columns } from './columns'

/** Where an expression begins and ends among a statement's tokens. */
export type Span = readonly [start: number, end: number]

/** What a "from" reads, by its name there: a table, or a query of the statement's own. */
interface Source<Table> {
  /** Where it is named, which tells it from others of the same rows. */
  place: number
  name: string
  table?: Table | undefined
  query?: Query<Table> | undefined
  /** A join keeps rows of others that meet none of these. */
  mayMiss: boolean
}

interface Select<Table> {
  query: Query<Table>
  around: Select<Table> | undefined
  from: Source<Table>[]
  columns: Span[]
  /** Has all columns of what it reads. */
  isWhole?: boolean
}

/** One "select", or several that are united. The first names their columns. */
interface Query<Table> {
  names: string[]
  selects: Select<Table>[]
}

/** What a name stands for: a table's column, expressions, of which a union has several, or a column behind "select *". */
export interface Found<Table> {
  source?: Source<Table>
  column?: Column
  spans?: readonly Span[]
  inner?: Found<Table>[]
}

/** What stands between two brackets, as far as it is read. */
interface Part<Table> {
  query: Query<Table>
  select?: Select<Table> | undefined
  around?: Select<Table> | undefined
  /** The queries that "with" has named. */
  known: Map<string, Query<Table>>
  clause: string
  /** Where the column begins that is being read. */
  start: number
  /** What may still get a name of its own. */
  source?: Source<Table> | undefined
}

const beginning = /^(select|values|with)$/
const clauses = /^(select|from|where|group|having|window|order|limit|union|except|intersect|with)$/
const behindTable = /^(join|left|right|full|inner|outer|cross|natural|on|using|not|indexed)$/
/** Behind these a name is that of the expression before it. */
const operand =
  /^(?!(all|and|between|case|collate|distinct|else|escape|glob|in|is|like|not|or|over|then|when)$)["'`?)[\p{L}\p{N}_]/u
const isName = (word: string) => /^["`[\p{L}_]/u.test(word) && !/^(end|null)$/.test(word)

/** Reads the queries of a statement, or of what stands behind a "from", and tells what each name means there, as the database does. */
export function scopesIn<Table extends Columns & { name: string }>(
  tokens: readonly string[],
  tables: readonly Table[],
) {
  const words = [...tokens, ';'].map((token) => token.toLowerCase())
  const word = (place: number) => words[place] ?? ''
  const nameAt = (place: number) => foldCase(nameIn(tokens[place] ?? ''))
  const queries: Query<Table>[] = []
  const selects: (Select<Table> | undefined)[] = []
  const ordering = new Set<number>()
  /** Where names are given, which mean nothing yet. */
  const naming = new Set<number>()

  function newQuery(): Query<Table> {
    const query = { names: [], selects: [] }
    queries.push(query)
    return query
  }
  function newSelect({ query, around }: Part<Table>): Select<Table> {
    const select = { query, around, from: [], columns: [] }
    query.selects.push(select)
    return select
  }
  function endColumn(select: Select<Table>, start: number, end: number): void {
    const [before, last] = [word(end - 2), word(end - 1)]
    const isNamed = end - start > 1 && isName(last) && operand.test(before)
    if (isNamed) naming.add(end - 1)
    if (last === '*' && (end - start === 1 || before === '.')) select.isWhole = true
    select.query.names[select.columns.length] ??= isName(last) ? nameAt(end - 1) : ''
    select.columns.push([start, isNamed ? end - 1 : end])
  }
  function newSource({ known, select }: Part<Table>, at: number, query?: Query<Table>): Source<Table> {
    const name = query ? '' : nameAt(at)
    const own = query ?? known.get(name)
    const table = own ? undefined : tables.find((each) => foldCase(each.name) === name)
    const joint = word(at - 1) === 'join' ? word(at - 2) : ''
    if (/^(right|full)$/.test(joint)) for (const each of select?.from ?? []) each.mayMiss = true
    const source = { place: at, name, query: own, table, mayMiss: /^(left|outer|full)$/.test(joint) }
    select?.from.push(source)
    return source
  }

  const whole: Part<Table> = { query: newQuery(), known: new Map(), clause: '', start: 0 }
  if (!beginning.test(word(0))) Object.assign(whole, { select: newSelect(whole), clause: 'from' })
  const open = [whole]
  for (const [at, each] of words.entries()) {
    const part = open.at(-1)
    if (!part) break
    const { query, select, known, clause, source } = part
    const isEnd = /^[,);]$/.test(each) || clauses.test(each)
    const isSource = clause === 'from' && (part.start === at || /^(from|join|,)$/.test(word(at - 1)))
    selects[at] = select
    if (clause === 'order') ordering.add(at)
    if (clause === 'select' && select && isEnd) {
      endColumn(select, part.start, at)
      part.start = at + 1
    }
    if (each === ')') open.pop()
    else if (each === '(') {
      const isQuery = beginning.test(word(at + 1))
      const inner = clause === 'with' ? (known.get('') ?? query) : isQuery ? newQuery() : query
      if (isQuery && isSource) part.source = newSource(part, at, inner)
      open.push({
        query: inner,
        ...(isQuery ? { around: select, known: new Map(known) } : { select, known }),
        clause: isQuery ? '' : clause === 'with' ? 'names' : isSource ? clause : '',
        start: at + 1,
      })
    } else if (clauses.test(each)) {
      Object.assign(part, { clause: each, source: undefined })
      if (each === 'select') Object.assign(part, { select: newSelect(part), start: at + 1 })
    } else if (clause === 'select' && part.start === at && /^(distinct|all)$/.test(each)) part.start++
    else if (clause === 'names' && each !== ',') query.names.push(nameAt(at))
    else if (clause === 'with' && /^(with|recursive|,)$/.test(word(at - 1)) && each !== 'recursive') {
      // The bracket behind it belongs to the last one.
      const named = newQuery()
      known.set(nameAt(at), named).set('', named)
    } else if (isSource) part.source = newSource(part, at)
    else if (source && each !== 'as') {
      if (isName(each) && !behindTable.test(each)) source.name = nameAt(at)
      part.source = undefined
    } else if (!source) continue
    naming.add(at)
  }

  const spansOf = ({ selects }: Query<Table>, place: number): Span[] =>
    selects.flatMap(({ columns }) => (columns[place] ? [columns[place]] : []))

  function columnIn(source: Source<Table>, name: string, seen: readonly unknown[] = []): Found<Table>[] {
    const { table, query } = source
    const column = table && findColumn(table, name)
    if (column) return [{ source, column }]
    if (!query || seen.includes(query)) return []
    const place = query.names.indexOf(name)
    if (place >= 0) return [{ source, spans: spansOf(query, place) }]
    const whole = query.selects.flatMap(({ isWhole, from }) => (isWhole ? from : []))
    const inner = whole.flatMap((each) => columnIn(each, name, [...seen, query]))
    return inner.length ? [{ source, inner }] : []
  }

  const known = new Map<number, Found<Table>[]>()
  function find(place: number): Found<Table>[] {
    const name = nameAt(place)
    const isNumber = ordering.has(place) && /^(by|,)$/.test(word(place - 1)) && /^\d+$/.test(name)
    const isColumn = isName(word(place)) && !naming.has(place) && !/^[.(]$/.test(word(place + 1))
    const owner = word(place - 1) === '.' ? nameAt(place - 2) : undefined
    for (let select = selects[place]; select && (isNumber || isColumn); select = select.around) {
      const { query, from } = select
      const sources = from.filter((source) => owner === undefined || source.name === owner)
      const own = sources.flatMap((source) => columnIn(source, name))
      const named = isNumber ? Number(name) - 1 : owner === undefined ? query.names.indexOf(name) : -1
      if (named >= 0 && (ordering.has(place) || !own.length)) return [{ spans: spansOf(query, named) }]
      if (own.length) return own
    }
    return []
  }
  return {
    queries,
    /** What the name at a place stands for, and the number of a column in "order by 2". */
    foundAt(place: number): Found<Table>[] {
      const found = known.get(place) ?? find(place)
      known.set(place, found)
      return found
    },
    /** What a column of the whole statement's result stands for. */
    foundAs: (name: string) =>
      columnIn({ place: -1, name: '', query: whole.query, mayMiss: false }, foldCase(name)),
    spansOf,
    selectAt: (place: number) => selects[place],
  }
}
