import { isEmptyText } from '../../common/blank'
import type { FieldRecord } from '../../common/etl/process'
import { inOrder } from '../../common/etl/sources'
import { foldCase } from '../../common/fold-case'
import { say, typed, type Words } from '../../common/sentence'
import type { Sql, SqlValue } from '../core/database'
import { refuse } from '../core/refusal'
import { columnOf, identifier, type Column, type Columns } from './columns'
import type { DataSet } from './data-set'
import { roundedSql } from './values'

/** A column of a query: what computes it, and what it is called. */
export interface Selected extends Column {
  expression: string
  /** To which a number is rounded. */
  digits?: number | string | undefined
}

export interface NodeQuery extends Pick<DataSet, 'columns' | 'sql' | 'change' | 'isComputed'> {
  /** What the designer should know of the query. */
  note?: Words
  /** What is wrong with the node's settings, though its rows can be shown. */
  warnings?: Words[]
  checks?: Check[]
}

/** What a trial asks of all rows, and what the designer reads of the row that it finds. */
export interface Check {
  sql: Sql
  tell(found: SqlValue[]): Words
}

/** Tells of a count, which is SQL, unless it is 0. */
export const counting = (count: string, tell: (count: number) => Words, values: SqlValue[] = []): Check => ({
  sql: { text: `select count from (select ${count} as count) where count > 0`, values },
  tell: ([found]) => tell(Number(found)),
})

export function selectQuery(
  selected: readonly Selected[],
  rest: string,
  values: Sql['values'] = [],
): NodeQuery {
  checkNames(selected)
  const list = selected.map((field) => {
    const [expression, name] = [rounded(field), identifier(field.name)]
    return expression === name ? name : `${expression} as ${name}`
  })
  return {
    columns: selected.map(({ name, type, repeated, isTotal }) => ({ name, type, repeated, isTotal })),
    sql: { text: `select ${list.join(', ')}\n${rest}`, values },
  }
}

/** Names stand in the queries of later nodes. */
export function checkNames(selected: readonly Column[]): void {
  if (!selected.length) refuse('没有字段')
  const names = new Set<string>()
  for (const { name } of selected) {
    const known = foldCase(name)
    if (!name.trim()) refuse('有字段未填写字段名')
    if (/["\0]/.test(name)) refuse(say`字段名[${typed(name.slice(0, 100))}]不能含有引号`)
    if (names.has(known)) refuse(say`字段[${typed(name.slice(0, 100))}]重复`)
    names.add(known)
  }
}

/** The fields that a node names, of a table or of the node before; all of them when it names none. */
export function selectFields(
  fields: readonly FieldRecord[] | undefined,
  from: Columns<Column & Partial<Selected>>,
  owner: Words,
): Selected[] {
  if (!fields?.length) return from.columns.map(plain)
  return inOrder(fields).map(({ orifieldname, fieldname, digital: digits }) => {
    const column = columnOf(from, orifieldname || fieldname, owner)
    return { ...plain(column), name: fieldname || column.name, digits }
  })
}

/** A column as it stands, or as what computes it. */
export const plain = (column: Column & Partial<Selected>): Selected => ({
  expression: identifier(column.name),
  ...column,
})

function rounded({ name, type, expression, digits }: Selected): string {
  if (type !== 'number' || isEmptyText(digits)) return expression
  const count = Number(digits)
  if (!Number.isInteger(count) || count < 0) refuse(say`字段[${typed(name)}]的小数位数无效`)
  return roundedSql(expression, count)
}
