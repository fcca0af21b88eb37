import { foldCase } from '../../common/fold-case'
import type { Words } from '../../common/sentence'
import { tokensOf } from '../company/parameters'
import type { Sql } from '../core/database'
import { identifier, nameIn, type Column } from './columns'
import { hasAmounts } from './compared-texts'
import { readConstants } from './constants'
import { makeRows } from './made-rows'
import type { Look, Reader } from './reader'
import { plain } from './select'
import { takenTexts } from './taken'

/** What a statement calls a table, and where its rows are. */
export interface Table extends Look {
  name: string
  from: Sql
  /** Its values are made already, and the query around the statement calls it so. */
  madeName?: string
  /** Words stay among its numbers, for whoever reads its rows next. */
  keepsWords?: boolean
  /** Columns that are there once more as they are written. */
  raw?: Column[]
}

export const rawName = ({ name }: Column) => `${name}的写法`

/** Where a statement stands for a table, and what else it calls that: "from orders as o, customers c". */
function namesOf(tokens: readonly string[], table: string): string[] {
  const isTable = (token: string) => foldCase(nameIn(token)) === foldCase(table)
  return tokens.flatMap((token, at) => {
    if (!isTable(token)) return []
    const [next = '', behind = ''] = tokens.slice(at + 1, at + 3)
    return [table, nameIn(/^as$/i.test(next) ? behind : next)]
  })
}

/**
 * A designer's statement, and what makes the values of its tables: of all columns that it names, each as it takes them. So it
 * reads numbers, days and nothing, however they were written.
 */
export async function overTables(own: Sql, tables: readonly Table[], reader: Reader, file: string) {
  const tokens = tokensOf(own.text)
  const words = new Set(tokens.map((word) => foldCase(nameIn(word))))
  const namedIn = (each: readonly Table[]) =>
    each.flatMap((table) => namesOf(tokens, table.name).map((alias) => ({ ...table, alias })))
  const { taken, numbers } = takenTexts(own, namedIn(tables))
  // What a subquery reads for each row again is made once, and gets an index then.
  const isRepeated = tokens.some(
    (token, at) =>
      /^select$/i.test(token) &&
      tokens[at - 1] === '(' &&
      !/^(from|join|as|in|materialized)$/i.test(tokens[at - 2] ?? ''),
  )
  const warnings: Words[] = []
  const parts: Sql[] = []
  const made: Table[] = []
  for (const table of tables) {
    const fields = table.columns.map((column) => {
      const { type = column.type, hasWords = false, isCounted = true } = taken.get(column) ?? {}
      const isRead =
        taken.has(column) || (!table.madeName && type !== 'text' && words.has(foldCase(column.name)))
      return {
        ...plain({ ...column, type, hasAmounts: column.hasAmounts || taken.has(column) }),
        isRaw: !isRead,
        isCompared: type === 'number' && !isCounted && !hasAmounts([table, column]),
        words: hasWords || !isCounted || table.keepsWords ? ('kept' as const) : ('left out' as const),
      }
    })
    const raw = (table.raw ?? []).map((column) => ({ ...plain(column), name: rawName(column), isRaw: true }))
    // Tables have it, and queries don't.
    const ids = ['rowid', '_rowid_'].filter((id) => words.has(id) && !table.madeName)
    for (const name of ids) raw.push({ ...plain({ name, type: 'number' }), name, isRaw: true })
    const rows = await makeRows(reader, [...fields, ...raw], { ...table.from, file })
    made.push({ ...table, columns: rows.columns })
    warnings.push(...(rows.warnings ?? []))
    const name = identifier(table.name)
    if (rows.isComputed || table.raw || (isRepeated && !table.madeName))
      parts.push({ text: `${name} as materialized (\n${rows.sql.text}\n)`, values: rows.sql.values })
    else if (table.madeName && table.madeName !== name)
      parts.push({ text: `${name} as materialized (select * from ${table.madeName})`, values: [] })
  }
  const { text, values, warnings: told } = readConstants(own, namedIn(made), numbers)
  return {
    text,
    columns: new Map(made.map(({ name, columns }) => [name, columns])),
    warnings: [...warnings, ...told],
    /** Rows over these tables, as they stand behind "from". */
    over: (statement: string): Sql => ({
      text: parts.length
        ? `(\nwith ${parts.map((part) => part.text).join(',\n')}\nselect * from (\n${statement}\n)\n)`
        : `(\n${statement}\n)`,
      values: [...parts.flatMap((part) => part.values), ...values],
    }),
  }
}
