import type { EtlNode } from '../../common/etl/process'
import { quotedPieces } from '../company/parameters'
import type { Sql } from '../core/database'
import type { Query } from '../core/query-pool'
import { refuse } from '../core/refusal'

export interface Column {
  name: string
  type: 'text' | 'number' | 'date' | 'datetime'
}

/** The rows of a node, as a query that can stand in longer ones. */
export interface DataSet {
  node: EtlNode
  /** What the queries of later nodes call it, as SQL. */
  name: string
  columns: Column[]
  /** Reads the inputs by their names. */
  sql: Sql
  inputs: DataSet[]
  /** Where all of its rows come from; nothing when they come from several connections. */
  connection?: string
}

const reserved = new Set(
  `add all alter and as autoincrement between case cast check collate commit constraint create current_date
  current_time current_timestamp default deferrable delete distinct drop else escape except exists foreign from group
  having in index insert intersect into is isnull join limit not nothing notnull null on or order primary raise
  references returning select set table then to transaction union unique update using values when where`.split(
    /\s+/,
  ),
)

/** A name as queries write it: in quotes where it needs them. */
export const identifier = (name: string): string =>
  /^[\p{L}_][\p{L}\p{N}_]*$/u.test(name) && !reserved.has(name.toLowerCase())
    ? name
    : `"${name.replaceAll('"', '""')}"`

export function findColumn({ columns }: Pick<DataSet, 'columns'>, name: string): Column | undefined {
  return (
    columns.find((column) => column.name === name) ??
    columns.find((column) => column.name.toLowerCase() === name.toLowerCase())
  )
}

export function columnOf(set: Pick<DataSet, 'columns'>, name: string, owner: string): Column {
  return findColumn(set, name) ?? refuse(`${owner}中没有字段[${name.slice(0, 100)}]，请在字段设置中刷新字段`)
}

/** The whole query of a data set, which names those before it first. `given` are there already. */
export function wholeQuery(set: DataSet, given: readonly DataSet[] = []): Sql {
  const seen = new Set<DataSet>(given)
  const parts: DataSet[] = []
  const visit = (input: DataSet): void => {
    if (seen.has(input)) return
    seen.add(input)
    input.inputs.forEach(visit)
    parts.push(input)
  }
  set.inputs.forEach(visit)
  const named = parts.map(({ name, sql }) => `${name} as (\n${sql.text}\n)`)
  return {
    text: `${named.length ? `with ${named.join(', ')}\n` : ''}${set.sql.text}`,
    values: [...parts.flatMap(({ sql }) => sql.values), ...set.sql.values],
  }
}

/** What the query pool runs. What comes from different connections meets in memory. */
export function runnableQuery(set: DataSet, fileOf: (connection: string) => string): Query {
  if (set.connection !== undefined) return { ...wholeQuery(set), file: fileOf(set.connection) }
  const sources = sourcesOf(set)
  return {
    ...wholeQuery(set, sources),
    tables: sources.map((source) => ({
      name: source.name,
      file: fileOf(source.connection ?? ''),
      ...wholeQuery(source),
    })),
  }
}

/** The last data sets on the way to this one that have a connection of their own. */
export function sourcesOf(set: DataSet): DataSet[] {
  const seen = new Set<DataSet>()
  const visit = (each: DataSet): void => {
    if (seen.has(each)) return
    seen.add(each)
    if (each.connection === undefined) each.inputs.forEach(visit)
  }
  visit(set)
  return [...seen].filter(({ connection }) => connection !== undefined)
}

const placeholders = new RegExp(String.raw`${quotedPieces.source}|\?`, 'g')

/** The query as people run it by hand: with its values in their places. */
export function printedQuery({ text, values }: Sql): string {
  const left = [...values]
  return text.replace(placeholders, (piece) => {
    if (piece !== '?') return piece
    const value = left.shift() ?? null
    return typeof value === 'string' ? `'${value.replaceAll("'", "''")}'` : String(value)
  })
}
