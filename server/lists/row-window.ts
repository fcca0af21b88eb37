import { parameterNames, tokensOf, withoutEnd, type StoredQuery } from '../company/parameters'
import type { Row } from '../core/database'
import { quoteName } from '../core/quote-name'
import type { SortEntry } from '../core/fields'
import { columnsOf, runDesignerSql } from '../rights/designer-sql'
import type { Caller } from '../rights/forms'
import { byLetters } from './page-order'

/** The rows that a grid shows of a query. */
interface RowWindow {
  start?: unknown
  limit?: unknown
  sort?: SortEntry[]
}

/** A query that counts its rows in this column has more than one page of them. */
const totalColumn = 'zolva_totalcount'
const longestPage = 100_000

/**
 * The rows of a query, or a page of them. One that counts its rows may name its window, as `:start` and `:limit`; around
 * any other the window is laid here.
 */
export async function windowedRows(
  caller: Caller,
  query: StoredQuery,
  given: Record<string, unknown>,
  { sort = [], ...window }: RowWindow,
): Promise<Row[]> {
  const [start, limit] = [wholeNumber(window.start), Math.min(wholeNumber(window.limit), longestPage)]
  if (!limit || !countsRows(query)) return runDesignerSql(caller, query, given)
  const names = new Set(parameterNames(query.sql))
  if (names.has('start') && names.has('limit'))
    return runDesignerSql(caller, query, { ...given, start, limit })

  const whole = { ...query, sql: withoutEnd(query.sql) }
  // Scripts add columns to the rows on the page, which can be sorted there alone.
  const named = sort.length ? await columnsOf(caller, whole, given) : []
  // In small letters, as the database compares them.
  const columns = new Set(named.map((name) => name.toLowerCase()))
  const known = sort.filter(({ property }) => columns.has(property.toLowerCase()))
  // Rows that are equal in what is sorted by keep their places from page to page.
  const order = known.length ? ` order by ${[...known.map(orderOf), '1'].join(', ')}` : ''
  return runDesignerSql(
    caller,
    whole,
    given,
    (sql) => `select * from (${sql}\n)${order} limit ${limit} offset ${start}`,
  )
}

const wholeNumber = (value: unknown) => Math.max(0, Math.trunc(Number(value) || 0))

const countsRows = ({ sql }: StoredQuery) =>
  tokensOf(sql).some((token) => token.replace(/^["`[](.*).$/s, '$1').toLowerCase() === totalColumn)

/** Nobody knows the type of a query's column: numbers stand as such, before all texts. */
function orderOf({ property, direction }: SortEntry): string {
  const column = quoteName(property)
  const way = direction === 'desc' ? 'desc' : 'asc'
  return `iif(typeof(${column}) = 'text', '', ${column}) ${way}, ${byLetters(column, way)}`
}
