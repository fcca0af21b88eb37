import type { EtlNode } from '../../common/etl/process'
import { quotedPieces } from '../company/parameters'
import type { Sql } from '../core/database'
import type { Query } from '../core/query-pool'
import { identifier, type Column } from './columns'
import type { Washing } from './wash'

/** The rows of a node, as a query that can stand in longer ones. */
export interface DataSet {
  node: EtlNode
  /** What the queries of later nodes call it, as SQL. */
  name: string
  columns: Column[]
  /** Reads the inputs by their names. */
  sql: Sql
  inputs: DataSet[]
  /** The database that can answer its query; nothing when rows of several connections, or washed ones, are in it. */
  connection?: string
  /** What becomes of the rows that `sql` reads. */
  washing?: Washing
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

/** What the query pool runs. What no connection holds by itself meets in memory. */
export function runnableQuery(set: DataSet, fileOf: (connection: string) => string): Query {
  if (set.connection !== undefined) return { ...wholeQuery(set), file: fileOf(set.connection) }
  const sources = sourcesOf(set)
  return {
    ...(set.washing ? { text: `select * from ${set.name}`, values: [] } : wholeQuery(set, sources)),
    tables: sources.map((source) => {
      const connection = fileSourceOf(source)
      const filled = {
        name: source.name,
        ...(source.washing && { change: changeOf(source, source.washing) }),
      }
      return connection === undefined
        ? { ...filled, ...wholeQuery(source, sources) }
        : { ...filled, ...wholeQuery(source), file: fileOf(connection) }
    }),
  }
}

/** The connection that has all rows of a data set, perhaps before they are washed. */
const fileSourceOf = ({ washing, inputs, connection }: DataSet) =>
  washing ? inputs[0]?.connection : connection

const changeOf = ({ columns }: DataSet, settings: Washing) => ({
  module: new URL('wash.ts', import.meta.url).href,
  settings,
  columns: columns.map(({ name, type }) => `${identifier(name)}${type === 'number' ? ' numeric' : ''}`),
})

/** What has to be in memory for this one: washed rows, and the last data sets that have a connection of their own. */
function sourcesOf(set: DataSet): DataSet[] {
  const seen = new Set<DataSet>()
  const found: DataSet[] = []
  const visit = (each: DataSet): void => {
    if (seen.has(each)) return
    seen.add(each)
    const isFromFile = fileSourceOf(each) !== undefined
    if (!isFromFile) each.inputs.forEach(visit)
    if (isFromFile || each.washing) found.push(each)
  }
  visit(set)
  return found
}

/** All data sets from which the rows of this one come. */
export function waysTo(set: DataSet, seen = new Set<DataSet>()): Set<DataSet> {
  if (!seen.has(set)) {
    seen.add(set)
    set.inputs.forEach((input) => waysTo(input, seen))
  }
  return seen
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
