import { comparisonsIn } from '../company/comparisons'
import { tokensOf } from '../company/parameters'
import type { Sql, SqlValue } from '../core/database'
import type { Column } from './columns'
import type { ColumnOf } from './compared-texts'
import type { DataSet } from './data-set'
import { isWrittenDay } from './meaning'
import { scopesIn, type Found, type Span } from './scopes'

/** Rows that a statement reads, and what it calls them. */
export type Named = Pick<DataSet, 'name' | 'columns' | 'rows'>

const counting = /^([-+*/%]|(abs|avg|round|sum|total)\(\))$/

/** As in "case rate when '13%'", which compares what is written. */
const isCase = (tokens: readonly string[], at: number) =>
  /^case$/i.test(tokens[tokens[at - 1] === '.' ? at - 3 : at - 1] ?? '')

/** What the tokens of a statement stand for by themselves. */
function constantsIn(tokens: readonly string[], values: readonly SqlValue[]) {
  const left = [...values]
  return tokens.map((token) => {
    if (token === '?') return left.shift()
    if (token.startsWith("'")) return token.slice(1, -1).replaceAll("''", "'")
    return /^\d+(\.\d+)?$/.test(token) ? Number(token) : undefined
  })
}

/** What an expression is made of: a column or what computes one, and the way to the rows that have it. */
interface Part {
  of: Column | Span
  way: string
  mayMiss: boolean
}

export type Statement = ReturnType<typeof readStatement>
export type Place = ReturnType<Statement['useAt']>

/** What the places of a statement mean. */
export function readStatement({ text, values }: Sql, inputs: readonly Named[]) {
  const tokens = tokensOf(text)
  const constants = constantsIn(tokens, values)
  const comparisons = comparisonsIn(tokens)
  const { conditionOf, startAround, useOf } = comparisons
  const { queries, foundAs, foundAt, selectAt, spansOf } = scopesIn(tokens, inputs)

  const columnsOf = (found: readonly Found<Named>[]): ColumnOf[] =>
    found.flatMap(({ source, column, spans = [], inner = [] }) =>
      column && source?.table ? [[source.table, column]] : [...given(spans), ...columnsOf(inner)],
    )
  const columnsAt = (place: number): ColumnOf[] => columnsOf(foundAt(place))

  const known = new Map<Span, ColumnOf[]>()
  /** The columns that expressions give as they are, the greatest of them, or for a missing one. */
  function given(expressions: readonly Span[]): ColumnOf[] {
    const columns = new Map<Column, ColumnOf>()
    for (const span of expressions) {
      if (!known.has(span)) known.set(span, []).set(span, givenBy(span))
      for (const each of known.get(span) ?? []) columns.set(each[1], each)
    }
    return [...columns.values()]
  }
  const givenBy = ([start, end]: Span): ColumnOf[] =>
    [...tokens.keys()].slice(start, end).flatMap((place) => {
      const found = columnsAt(place)
      const isGiven = found.length && /^((max|min)\(\))?$/.test(useOf(place, true))
      return isGiven && !conditionOf(place) && !isCase(tokens, place) ? found : []
    })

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

  /** What an expression is made of, also behind the names that queries have given. A query in it counts by its column. */
  function partsOf([start, end]: Span, way = '', mayMiss = false): Part[] {
    const [own] = tokens[start] === '(' ? (selectAt(start + 2)?.columns ?? []) : []
    // A sum of no rows is 0.
    if (own && /^select$/i.test(tokens[start + 1] ?? ''))
      return partsOf(own, way, !tokens.slice(...own).some((token) => /^(count|sum|total)$/i.test(token)))
    const found = [...tokens.keys()].slice(start, end).flatMap(foundAt)
    return found.flatMap((each) => partsIn(each, way, mayMiss))
  }
  function partsIn(
    { source, column, spans = [], inner = [] }: Found<Named>,
    before: string,
    isOpen: boolean,
  ) {
    // Some queries read themselves.
    if (source && before.split(' ').includes(String(source.place))) return []
    const [way, mayMiss] = [`${before} ${source?.place}`, isOpen || !!source?.mayMiss]
    if (column) return [{ of: column, way, mayMiss }]
    const parts: Part[] = inner.flatMap((each) => partsIn(each, way, mayMiss))
    for (const span of spans) {
      const own = partsOf(span, way, mayMiss)
      parts.push(...(own.length ? own : [{ of: span, way, mayMiss }]))
    }
    return parts
  }

  const selects = queries.flatMap((query) => query.selects)
  const reads = selects.flatMap(({ from }) => from.filter(({ table }) => table)).length
  const isPlain = reads === 1 && selects.length === 1 && !/^distinct$/i.test(tokens[1] ?? '')
  const isAlone = ([start, end]: Span) =>
    /^(,|from)$/i.test(tokens[end] ?? '') && /^\S+( \. \S+)?$/.test(tokens.slice(start, end).join(' '))
  const leaving = new Set(selects.flatMap(({ columns }) => columns.filter(isAlone).map(([, end]) => end - 1)))
  const used = new Set(
    [...tokens.keys()]
      .filter((place) => !leaving.has(place))
      .flatMap((place) => columnsAt(place).map(([, column]) => column)),
  )

  return {
    text,
    tokens,
    constants,
    comparisons,
    isWrittenDay: (place: number) => isWrittenDay(constants[place]),
    columnsAt,
    /** The columns that one of the result gives as they are. */
    columnsAs: (name: string) => columnsOf(foundAs(name)),
    useAt,
    mayMiss: (expression: Span) => partsOf(expression).some(({ mayMiss }) => mayMiss),
    /** Whether two expressions are made of different rows, as invoices and their payments are. */
    areOfOthers(one: Span, other: Span): boolean {
      const ways = new Set(partsOf(one).map(({ way }) => way))
      const others = partsOf(other)
      return ways.size > 0 && others.length > 0 && !others.some(({ way }) => ways.has(way))
    },
    /** Whether one is the other in another row, as the month before is. There may be none, which doesn't count as 0. */
    isOfOtherRow(one: Span, other: Span): boolean {
      const others = partsOf(other)
      return partsOf(one).some(
        ({ of, way, mayMiss }) => mayMiss && others.some((each) => each.of === of && each.way !== way),
      )
    },
    /** Whether it has all columns of a table. */
    readsAll: selects.some(({ isWhole }) => isWhole),
    /** Whether a column only leaves a query that chooses rows: its values are made of those alone. */
    isPassedOn: (column: Column) => isPlain && !used.has(column),
    /** What computes a name that the statement has given. */
    expressionsAt: (place: number): readonly Span[] => foundAt(place).flatMap(({ spans = [] }) => spans),
    /** Columns that "except", "intersect" or "union" bring together. */
    united: queries
      .filter(({ selects }) => selects.length > 1)
      .flatMap((query) => query.names.map((_, place) => given(spansOf(query, place)))),
  }
}
