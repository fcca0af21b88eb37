import { foldCase } from '../../common/fold-case'
import { comparisonsIn } from '../company/comparisons'
import { tokensOf } from '../company/parameters'
import type { Sql, SqlValue } from '../core/database'
import { findColumn, identifier, nameIn, type Column } from './columns'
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
  isOrdered?: boolean
}

const counting = /^([-+*/%]|(abs|avg|round|sum|total)\(\))$/
const endOfColumns = /^(from|where|group|order|limit|union|except|intersect|[);])$/i

const isName = (token: string) => /^["`[\p{L}_]/u.test(token) && !/^(end|null)$/i.test(token)

function ownColumn(input: Named, name: string): ColumnOf[] {
  const column = findColumn(input, name)
  return column ? [[input, column]] : []
}

/** As in "case rate when '13%'", which compares what is written. */
const isCase = (tokens: readonly string[], at: number) =>
  /^case$/i.test(tokens[tokens[at - 1] === '.' ? at - 3 : at - 1] ?? '')

/** The names behind "with": "ledger (account, amount) as (select". */
function namesBefore(tokens: readonly string[], place: number): string[] {
  let end = place - 1
  while (/^(as|not|materialized)$/i.test(tokens[end] ?? '')) end--
  if (end === place - 1 || tokens[end] !== ')') return []
  const start = tokens.lastIndexOf('(', end)
  return tokens.slice(start + 1, end).flatMap((token) => (token === ',' ? [] : foldCase(nameIn(token))))
}

/** All queries, and the numbers that stand for their columns, as in "order by 2". */
function queriesIn(tokens: readonly string[]) {
  const queryAt = (place: number): Query => ({ names: namesBefore(tokens, place), columns: [], column: 0 })
  const all = [queryAt(0)]
  const open = [...all]
  const ordering = new Set<number>()
  for (const [at, token] of [...tokens, ';'].entries()) {
    const query = open.at(-1)
    if (!query) break
    if (query.start !== undefined && (token === ',' || endOfColumns.test(token))) {
      const [before = '', last = ''] = tokens.slice(at - 2, at)
      const hasName = at - query.start > 1 && !/^([.(]|distinct|all|[-+*/%|]+)$/i.test(before)
      query.names[query.column] ??= isName(last) ? foldCase(nameIn(last)) : ''
      ;(query.columns[query.column] ??= []).push([query.start, hasName ? at - 1 : at])
      query.column++
      query.start = token === ',' ? at + 1 : undefined
    }
    if (/^select$/i.test(token)) Object.assign(query, { start: at + 1, column: 0 })
    if (endOfColumns.test(token)) query.isOrdered = /^order$/i.test(token)
    if (query.isOrdered && /^(by|,)$/i.test(tokens[at - 1] ?? '') && /^\d+$/.test(token)) ordering.add(at)
    if (token === ')') open.pop()
    if (token !== '(') continue
    open.push(queryAt(at))
    all.push(...open.slice(-1))
  }
  return { all, ordering }
}

/** What the tokens of a statement stand for by themselves. */
function constantsIn(tokens: readonly string[], values: readonly SqlValue[]) {
  const left = [...values]
  return tokens.map((token) => {
    if (token === '?') return left.shift()
    if (token.startsWith("'")) return token.slice(1, -1).replaceAll("''", "'")
    return /^\d+(\.\d+)?$/.test(token) ? Number(token) : undefined
  })
}

export type Statement = ReturnType<typeof readStatement>
export type Place = ReturnType<Statement['useAt']>

/**
 * What the places of a statement mean. Its names stand for columns, also those that it has given itself: "amount" may be the
 * debit of one table and the credit of another.
 */
export function readStatement({ text, values }: Sql, inputs: readonly Named[]) {
  const tokens = tokensOf(text)
  const constants = constantsIn(tokens, values)
  const comparisons = comparisonsIn(tokens)
  const { conditionOf, startAround, useOf } = comparisons
  const { all: queries, ordering } = queriesIn(tokens)
  const spans = new Map<string, Span[]>()
  for (const { names, columns } of queries)
    for (const [at, name] of names.entries())
      spans.set(name, [...(spans.get(name) ?? []), ...(columns[at] ?? [])])

  const nameAt = (place: number) => foldCase(nameIn(tokens[place] ?? ''))
  const known = new Map<string, ColumnOf[]>()
  function named(name: string): ColumnOf[] {
    // Some names stand for themselves.
    if (!known.has(name)) known.set(name, []).set(name, given(spans.get(name) ?? []))
    return known.get(name) ?? []
  }

  /** The columns that expressions give as they are, the greatest of them, or for a missing one. */
  function given(expressions: readonly Span[]): ColumnOf[] {
    const columns = new Map<Column, ColumnOf>()
    for (const [start, end] of expressions)
      for (let place = start; place < end; place++) {
        const found = columnsAt(place)
        const isGiven = /^((max|min)\(\))?$/.test(useOf(place, true))
        if (found.length && isGiven && !conditionOf(place) && !isCase(tokens, place))
          for (const each of found) columns.set(each[1], each)
      }
    return [...columns.values()]
  }

  function columnsAt(place: number): ColumnOf[] {
    const [name, word = ''] = [nameAt(place), tokens[place]]
    // As in "order by", where a sheet has a column of that name.
    if (/^\p{L}/u.test(word) && identifier(word) !== word) return []
    if (ordering.has(place)) return queries.flatMap(({ columns }) => given(columns[Number(name) - 1] ?? []))
    const owner = tokens[place - 1] === '.' && nameAt(place - 2)
    const owners = inputs.filter(({ alias }) => alias !== undefined && foldCase(alias) === owner)
    const own = (owners.length ? owners : inputs).flatMap((input) =>
      ownColumn(input, nameIn(tokens[place] ?? '')),
    )
    if (owners.length || !spans.has(name)) return own
    const others = named(name)
    // "account as debit" says nothing of the table's own debit.
    const isSame = own.length === 0 || others.some(([, column]) => own.some((each) => each[1] === column))
    return isSame && others.length ? others : own
  }

  /** What becomes of a column there, as "sum()" or "order", and the condition that compares it, without queries in it. */
  function useAt(at: number) {
    const made = useOf(at)
    const [start, end] = conditionOf(at) ?? [at, at]
    // "case acc when '1002'" compares its constants by itself.
    const isOwn = (place: number) => startAround(place) === start && !/^when$/i.test(tokens[place - 1] ?? '')
    const places = [...tokens.keys()].slice(start, end).filter(isOwn)
    const words = places.map((place) => (tokens[place] ?? '').toLowerCase())
    const beside = places.filter((place) => constants[place] !== undefined)
    const isEnd = words.some((word) => /^([<>]=?|between)$/.test(word))
    return {
      made,
      start,
      end,
      places,
      words,
      constants: beside.flatMap((place) => constants[place] ?? []),
      /** Of these the ones that are compared themselves, and no arguments. */
      compared: beside.filter((place) => conditionOf(place)).flatMap((place) => constants[place] ?? []),
      isOrder: isEnd || /^(order|(max|min)\(\))$/.test(made),
      isBeginning: words.includes('>=') || words.includes('<'),
      /** "sum(amount > 5)" only counts rows. */
      isCounted: counting.test(useOf(at, true)) && !(start < end && made === 'sum()'),
    }
  }

  /** Whether an expression is a number, or computes with columns. */
  const isComputed = ([start, end]: Span) =>
    (end === start + 1 && typeof constants[start] === 'number') ||
    [...tokens.keys()]
      .slice(start, end)
      .some((place) => columnsAt(place).length > 0 && !conditionOf(place) && useAt(place).isCounted)

  /** The columns that a column of the result gives. */
  function givenAs(name: string): ColumnOf[] {
    const found = named(foldCase(name))
    return found.length ? found : inputs.flatMap((input) => ownColumn(input, name))
  }

  const expressionsAt = (place: number) => spans.get(nameAt(place)) ?? []
  return {
    text,
    tokens,
    constants,
    comparisons,
    columnsAt,
    useAt,
    givenAs,
    expressionsAt,
    /** Columns that "except", "intersect" or "union" bring together. */
    united: queries
      .flatMap(({ columns }) => columns.filter((parts) => parts.length > 1))
      .map((parts) => ({ columns: given(parts), isComputed: parts.some(isComputed) })),
  }
}
