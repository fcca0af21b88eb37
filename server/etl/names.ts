import { foldCase } from '../../common/fold-case'
import type { comparisonsIn } from '../company/comparisons'
import { findColumn, nameIn, type Column } from './columns'
import type { ColumnOf } from './compared-texts'
import type { DataSet } from './data-set'

/** Rows that a statement reads, and what it calls them. */
export type Named = Pick<DataSet, 'columns' | 'rows'> & { alias?: string }

/** Where an expression begins and ends among a statement's tokens. */
type Span = readonly [start: number, end: number]

/** What stands between two brackets: the parts of a union give their values to the same columns. */
interface Query {
  names: string[]
  columns: Span[][]
  /** The column that is being read, if it is. */
  start?: number | undefined
  column: number
  /** Where the part begins that says which rows it reads. Its columns belong to what stands around the query. */
  rows: number
  outer: number
  /** "except", "intersect" and "union" leave out rows that are equal. */
  isCompared: boolean
}

const endOfColumns = /^(from|where|group|order|limit|union|except|intersect|[);])$/i

const isName = (token: string) => /^["`[\p{L}_]/u.test(token) && !/^(end|null)$/i.test(token)

/** The names behind "with": "ledger (account, amount) as (select". */
function namesBefore(tokens: readonly string[], place: number): string[] {
  let end = place - 1
  while (/^(as|not|materialized)$/i.test(tokens[end] ?? '')) end--
  if (end === place - 1 || tokens[end] !== ')') return []
  const start = tokens.lastIndexOf('(', end)
  return tokens.slice(start + 1, end).flatMap((token) => (token === ',' ? [] : foldCase(nameIn(token))))
}

/** All queries; and of each token the one in which it stands, and where the rows are asked for that it belongs to. */
function queriesIn(tokens: readonly string[]) {
  const queryAt = (place: number, outer: number): Query => ({
    names: namesBefore(tokens, place),
    columns: [],
    column: 0,
    rows: outer,
    outer,
    isCompared: false,
  })
  const all = [queryAt(0, 0)]
  const open = [...all]
  const around: Query[] = []
  const rows: number[] = []
  for (const [at, token] of [...tokens, ';'].entries()) {
    const query = open.at(-1)
    if (!query) break
    around.push(query)
    rows.push(query.rows)
    if (query.start !== undefined && (token === ',' || endOfColumns.test(token))) {
      const [before = '', last = ''] = tokens.slice(at - 2, at)
      const hasName = at - query.start > 1 && !/^([.(]|distinct|all|[-+*/%|]+)$/i.test(before)
      query.names[query.column] ??= isName(last) ? foldCase(nameIn(last)) : ''
      ;(query.columns[query.column] ??= []).push([query.start, hasName ? at - 1 : at])
      query.column++
      query.start = token === ',' ? at + 1 : undefined
    }
    if (/^select$/i.test(token)) Object.assign(query, { start: at + 1, column: 0, rows: query.outer })
    else if (query.columns.length && endOfColumns.test(token)) query.rows = at
    if (/^(union|except|intersect)$/i.test(token) && !/^all$/i.test(tokens[at + 1] ?? ''))
      query.isCompared = true
    if (token === ')') open.pop()
    if (token !== '(') continue
    open.push(queryAt(at, query.rows))
    all.push(...open.slice(-1))
  }
  return { all, around, rows }
}

/**
 * The columns that the names of a statement stand for, also those that it has given itself: "amount" may be the debit of one
 * table and the credit of another.
 */
export function columnsIn(
  tokens: readonly string[],
  inputs: readonly Named[],
  { conditionOf, useOf }: Pick<ReturnType<typeof comparisonsIn>, 'conditionOf' | 'useOf'>,
) {
  const { all: queries, around, rows } = queriesIn(tokens)
  const spans = new Map<string, Span[]>()
  for (const { names, columns } of queries)
    for (const [at, name] of names.entries())
      spans.set(name, [...(spans.get(name) ?? []), ...(columns[at] ?? [])])

  const nameAt = (place: number) => foldCase(nameIn(tokens[place] ?? ''))
  const known = new Map<string, ColumnOf[]>()
  function named(name: string): ColumnOf[] {
    const found = known.get(name)
    if (found) return found
    // Some names stand for themselves.
    known.set(name, [])
    const columns = given(spans.get(name) ?? [])
    known.set(name, columns)
    return columns
  }

  /** The columns that expressions give as they are, or for a missing one. */
  function given(expressions: readonly Span[]): ColumnOf[] {
    const columns = new Map<Column, ColumnOf>()
    for (const [start, end] of expressions)
      for (let place = start; place < end; place++) {
        const found = columnsAt(place)
        if (found.length && !useOf(place) && !conditionOf(place))
          for (const each of found) columns.set(each[1], each)
      }
    return [...columns.values()]
  }

  function columnsAt(place: number): ColumnOf[] {
    const name = nameAt(place)
    const owner = tokens[place - 1] === '.' && nameAt(place - 2)
    const owners = inputs.filter(({ alias }) => alias !== undefined && foldCase(alias) === owner)
    const own = (owners.length ? owners : inputs).flatMap((input): ColumnOf[] => {
      const column = findColumn(input, nameIn(tokens[place] ?? ''))
      return column ? [[input, column]] : []
    })
    if (owners.length || !spans.has(name)) return own
    const others = named(name)
    // "account as debit" says nothing of the table's own debit.
    const isSame = own.length === 0 || others.some(([, column]) => own.some((each) => each[1] === column))
    return isSame && others.length ? others : own
  }

  /** Columns whose values a statement compares by "except", "intersect" or "union". */
  const compared = queries.flatMap(({ columns, isCompared }) => (isCompared ? columns.map(given) : []))
  const expressionsAt = (place: number) => spans.get(nameAt(place)) ?? []
  return {
    columnsAt,
    compared,
    expressionsAt,
    /** What stands in a condition, without those of the queries in it. */
    placesIn: (start: number, end: number): number[] =>
      Array.from({ length: end - start }, (_, at) => start + at).filter(
        (place) => rows[place] === rows[start],
      ),
    /** Whether "order by" may compute with a column there: a union only knows its names, and a new name goes before a column. */
    canOrder: (place: number): boolean =>
      !around[place]?.columns.some((parts) => parts.length > 1) &&
      expressionsAt(place).every(([, end]) => nameAt(end - 1) === nameAt(place)),
  }
}
