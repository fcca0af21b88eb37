import type { EtlNode } from '../../common/etl/process'
import { shortened } from '../../common/shortened'
import { mapTokens } from '../company/parameters'
import type { Row, Sql, SqlValue } from '../core/database'
import type { Query } from '../core/query-pool'
import { identifier, type Column } from './columns'

/** What SQL can't do: a module whose default export makes from the settings what changes each row. */
export interface RowChange {
  module: string
  settings: unknown
}

/** The rows of a node, as a query that can stand in longer ones. */
export interface DataSet {
  node: EtlNode
  /** What the queries of later nodes call it, as SQL. */
  name: string
  columns: Column[]
  /** The first of them, once they were read. */
  rows?: Row[]
  /** Reads the inputs by their names. */
  sql: Sql
  inputs: DataSet[]
  /** The database that can answer its query; nothing when rows of several connections, or changed ones, are in it. */
  connection?: string | undefined
  /** What becomes of the rows that `sql` reads. */
  change?: RowChange
  /** Some of its values are made by SQL. A join would make them again for each row of the other side. */
  isComputed?: boolean
}

/** A data set behind all from which its rows come, each of them once. Nothing comes from behind one that is `there`. */
function* inputsFirst(
  set: DataSet,
  seen = new Set<DataSet>(),
  isThere?: (set: DataSet) => boolean,
): Generator<DataSet> {
  if (seen.has(set)) return
  seen.add(set)
  if (!isThere?.(set)) for (const input of set.inputs) yield* inputsFirst(input, seen, isThere)
  yield set
}

/** The whole query of a data set, which names those before it first. `given` are there already. */
export function wholeQuery(set: DataSet, given: readonly DataSet[] = []): Sql {
  const seen = new Set(given)
  const parts = set.inputs.flatMap((input) => [...inputsFirst(input, seen)])
  const isJoined = [...parts, set].some(({ node }) => /^link/.test(node.meta.name))
  const named = parts.map(
    ({ name, sql, isComputed }) =>
      `${name} as ${isJoined && isComputed ? 'materialized ' : ''}(\n${sql.text}\n)`,
  )
  return {
    text: `${named.length ? `with ${named.join(', ')}\n` : ''}${set.sql.text}`,
    values: [...parts.flatMap(({ sql }) => sql.values), ...set.sql.values],
  }
}

/** What the query pool runs. What no connection holds by itself meets in memory. */
export function runnableQuery(set: DataSet, fileOf: (connection: string) => string): Query {
  const file = fileHolding(set)
  if (file !== undefined) return { ...wholeQuery(set), file: fileOf(file) }
  const sources = sourcesOf(set)
  return {
    ...(set.change ? { text: `select * from ${set.name}`, values: [] } : wholeQuery(set, sources)),
    tables: sources.map((source) => {
      const { name, connection, change } = source
      const tells = source.node === set.node
      const filled = { name, ...(change && { change: { ...change, tells, columns: typedColumns(source) } }) }
      return connection === undefined
        ? { ...filled, ...wholeQuery(source, sources) }
        : { ...filled, ...wholeQuery(source), file: fileOf(connection) }
    }),
  }
}

/** The connection that has all rows of some data sets as they are. */
export function fileHolding(...sets: DataSet[]): string | undefined {
  const [first] = sets
  const isThere = ({ connection, change }: DataSet) => !change && connection === first?.connection
  return sets.every(isThere) ? first?.connection : undefined
}

const typedColumns = ({ columns }: DataSet) =>
  columns.map(({ name, type }) => `${identifier(name)}${type === 'number' ? ' numeric' : ''}`)

/** What has to be in memory for this one: changed rows, and the last data sets that have a connection of their own. */
function sourcesOf(set: DataSet): DataSet[] {
  const isFromFile = ({ connection }: DataSet) => connection !== undefined
  return [...inputsFirst(set, new Set(), isFromFile)].filter((each) => isFromFile(each) || each.change)
}

/** All data sets from which the rows of this one come, and itself. */
export const waysTo = (set: DataSet): DataSet[] => [...inputsFirst(set)]

/** The databases from which its rows come. */
export const connectionsOf = (set: DataSet): Set<string> =>
  new Set(waysTo(set).flatMap(({ connection }) => connection ?? []))

export const literal = (value: SqlValue = null): string =>
  typeof value === 'string' ? `'${value.replaceAll("'", "''")}'` : String(value)

/** The query as people run it by hand: with its values in their places. */
export function printedQuery({ text, values }: Sql): string {
  const left = [...values]
  return mapTokens(text, (piece) => {
    if (piece !== '?') return piece
    const value = left.shift()
    return literal(typeof value === 'string' ? shortened(value, 1000) : value)
  })
}
