import type { Condition } from '../../common/condition/parse'
import type { Db, Row } from '../core/database'
import { refuse, type User } from '../core/operation'
import { mayUse } from '../core/rights'
import { isNumber, type ModelField } from '../records/model'
import { sentValue } from '../records/values'
import type { SortEntry, Source, Sources, Sql } from './source'
import { columnOf, findField, holdsText, knownField, searchOf, whereOf } from './where'

export interface Asked {
  conditions?: (Condition | undefined)[]
  /** A text that some text field must hold. */
  search?: string
  sort?: SortEntry[]
  /** The values of a form's filter inputs: for the parameters of the list's query, or for fields of the list. */
  given?: Record<string, string>
}

/** Which rows of a list are meant, and in which order: can be read by page, as a whole, or again later. */
export interface Selection {
  source: Source
  /** What follows "from". */
  from: Sql
  order: string
}

export interface Page {
  fields: ModelField[]
  limit: number
  start?: number
}

export function findSource(sources: Sources, name: string, user: User): Source {
  const source = sources.get(name.toLowerCase()) ?? refuse(`列表[${name.slice(0, 100)}]不存在`)
  return mayUse(user, source.rights) ? source : refuse('没有使用这项功能的权限')
}

export function selectionOf(
  source: Source,
  user: User,
  { conditions = [], search = '', sort = [], given = {} }: Asked,
): Selection {
  // Lists of a person's own things name it; callers can't say otherwise.
  const rows = source.rows({ ...given, sys_person: user.code })
  const where = whereOf([source.condition, ...conditions, ...filtersOf(source, given)], source.fields)
  const found = searchOf(search, source.fields)
  return {
    source,
    from: {
      text: `${rows.text} m where ${where.text} and ${found.text}`,
      values: [...rows.values, ...where.values, ...found.values],
    },
    order: orderOf(source, sort.length ? sort : source.sort),
  }
}

/** What was given for fields, unless the list's query does something of its own with it. */
function filtersOf({ fields, params }: Source, given: Record<string, string>): Condition[] {
  return Object.entries(given).flatMap(([name, value]): Condition[] => {
    const field = Object.hasOwn(params, name) ? undefined : findField(fields, name)
    if (!field || !value.trim()) return []
    if (field.choices && field.type !== 'list') return [{ kind: 'in', field: name, values: value.split(',') }]
    return holdsText(field)
      ? [{ kind: 'compare', field: name, comparison: 'like', value: `%${value.trim()}%` }]
      : [{ kind: 'compare', field: name, comparison: '=', value }]
  })
}

/** Rows that are equal in what is sorted by keep their places from page to page. */
function orderOf({ fields, identity }: Source, sort: SortEntry[]): string {
  const entries = sort.map(({ property, direction }) => ({
    name: knownField(fields, property).name,
    direction: String(direction).toLowerCase() === 'desc' ? 'desc' : 'asc',
  }))
  const last = { name: identity, direction: entries.at(-1)?.direction ?? 'asc' }
  return [...entries, last].map((entry) => `${columnOf(entry)} ${entry.direction}`).join(', ')
}

/** Rows as they are stored. */
export function storedRows(db: Db, { from, order }: Selection, { fields, limit, start = 0 }: Page): Row[] {
  const columns = fields.map(columnOf).join(', ')
  return db.all(
    `select ${columns} from ${from.text} order by ${order} limit ? offset ?`,
    ...from.values,
    limit,
    start,
  )
}

/** Rows as clients take them. */
export function readPage(db: Db, selection: Selection, page: Page): Row[] {
  return sentRows(page.fields, storedRows(db, selection, page))
}

/** Clients write dates otherwise than they are stored. */
export function sentRows(fields: ModelField[], rows: Row[]): Row[] {
  const changed = fields.filter(({ type }) => type === 'date' || type === 'datetime' || type === 'list')
  if (!changed.length) return rows
  for (const row of rows) {
    for (const { name, type } of changed) row[name] = sentValue(type, row[name] ?? '')
  }
  return rows
}

export function countRows(db: Db, selection: Selection): number {
  return sumRows(db, selection, []).count
}

/** The number of rows and the sums of some fields over all of them. */
export function sumRows(db: Db, { from }: Selection, fields: ModelField[]): { count: number; sums: Row } {
  const numbers = fields.filter(isNumber)
  const sums = numbers.map(
    (field) => `round(sum(${columnOf(field)}), ${field.precision ?? 6}) as ${columnOf(field)}`,
  )
  const { zolva_count: count = 0, ...rest } =
    db.one<Row>(
      `select ${['count(*) as zolva_count', ...sums].join(', ')} from ${from.text}`,
      ...from.values,
    ) ?? {}
  return { count: Number(count), sums: rest }
}

/**
 * The fields of a list that are named, joined by ","; all of them for "*" or nothing. Grids may show columns of
 * their own too, which the list does not have.
 */
export function fieldsOf({ fields }: Source, names: string): ModelField[] {
  if (!names.trim() || names.trim() === '*') return [...fields.values()]
  const found = names.split(',').map((name) => findField(fields, name.trim()))
  return [...new Set(found.filter((field) => field !== undefined))]
}
