import { foldCase } from '../../common/fold-case'
import { say, typed, type Words } from '../../common/sentence'
import { quoteName } from '../core/quote-name'
import { refuse } from '../core/refusal'

export interface Column {
  name: string
  type: 'text' | 'number' | 'date' | 'datetime'
  /** The input of a join of which some rows come out several times, each with its amounts. */
  repeated?: string | undefined
  /** A sum or a count, which is 0 where there was nothing to add. */
  isTotal?: boolean | undefined
}

/** Days and moments can be compared. */
export const kindOf = ({ type }: Column) => (type === 'datetime' ? 'date' : type)

/** Whatever has columns. */
export interface Columns<Known extends Column = Column> {
  columns: readonly Known[]
}

const reserved = new Set(
  `add all alter and as autoincrement between case cast check collate commit constraint create current_date
  current_time current_timestamp default deferrable delete distinct drop else escape except exists foreign from
  group having in index insert intersect into is isnull join limit not nothing notnull null on or order primary raise
  recursive references returning select set table then to transaction union unique update using values when
  where`.split(/\s+/),
)

/** A name in the queries that designers read: in quotes only where it needs them. */
export const identifier = (name: string): string =>
  /^[\p{L}_][\p{L}\p{N}_]*$/u.test(name) && !reserved.has(name.toLowerCase()) ? name : quoteName(name)

/** What a word of a statement names. */
export const nameIn = (word: string): string => word.replace(/^["`[](.*).$/s, '$1')

export function findColumn<Known extends Column>(
  { columns }: Columns<Known>,
  name: string,
): Known | undefined {
  return (
    columns.find((column) => column.name === name) ??
    columns.find((column) => foldCase(column.name) === foldCase(name))
  )
}

export function columnOf<Known extends Column>(set: Columns<Known>, name: string, owner: Words): Known {
  return (
    findColumn(set, name) ??
    refuse(say`${owner}中没有字段[${typed(name.slice(0, 100))}]，请在字段设置中刷新字段`)
  )
}
