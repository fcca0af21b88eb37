import { foldCase } from '../../common/fold-case'
import type { Words } from '../../common/sentence'
import { mapTokens, tokensOf } from '../company/parameters'
import type { Row, Sql } from '../core/database'
import { findColumn, identifier, kindOf, nameIn, type Column } from './columns'
import { readConstants } from './constants'
import { makeRows, type Made } from './made-rows'
import type { Look, Reader } from './reader'
import { readStatement } from './names'
import { plain } from './select'
import { readSheets } from './sheets'
import { countedDay } from './values'

/** What a statement calls a table, and where its rows are. */
export interface Table extends Look {
  name: string
  from: Sql
  /** Its values are made already, and the query around the statement calls it so. */
  madeName?: string
}

/** Tools write "main.ledger", which would be the table with its values as they are written. */
function withoutSchema({ text, values }: Sql, tables: readonly Table[]): Sql {
  const tokens = tokensOf(text).map((token) => foldCase(nameIn(token)))
  const isSchema = (at: number) =>
    tokens[at] === 'main' &&
    tokens[at + 1] === '.' &&
    tables.some(({ name }) => foldCase(name) === tokens[at + 2])
  return { text: mapTokens(text, (token, at) => (isSchema(at) || isSchema(at - 1) ? '' : token)), values }
}

/**
 * A designer's statement, and what makes the values of its tables: of all columns that it names, each as it takes them. So it
 * reads numbers, days and nothing, however they were written.
 */
export async function overTables(given: Sql, tables: readonly Table[], reader: Reader, file: string) {
  const own = withoutSchema(given, tables)
  const tokens = tokensOf(own.text)
  const words = new Set(tokens.map((word) => foldCase(nameIn(word))))
  const statement = readStatement(own, tables)
  // Nodes before a join have read their sheets, and designers have called some of their amounts texts.
  const isWhole = (table: Table) => !table.madeName && statement.readsAll
  const sheets = tables.flatMap((table) =>
    table.columns
      .filter(({ name, type }) => type === 'text' && (isWhole(table) || words.has(foldCase(name))))
      .map((column) => [column, table.rows.map((row) => String(row[column.name] ?? ''))] as const),
  )
  const readings = readSheets(statement, new Map(sheets))
  // What a subquery reads for each row again is made once, and gets an index then.
  const isRepeated = /(?<!\b(from|join|as|in|materialized) )\( select\b/i.test(tokens.join(' '))
  const warnings: Words[] = []
  const parts: Sql[] = []
  const made = new Map<Column, Column>()
  const columns = new Map<string, Column[]>()
  for (const table of tables) {
    const fields = table.columns.map((column): Made => {
      const reading = readings.get(column)
      const type = reading?.type ?? column.type
      const isRead = reading ?? (!table.madeName && type !== 'text' && words.has(foldCase(column.name)))
      const field = plain({ ...column, type })
      return {
        ...field,
        expression: reading?.countsDays ? countedDay(field.expression) : field.expression,
        isRaw: !isRead || statement.isPassedOn(column),
        isMixed:
          !isRead &&
          !table.madeName &&
          words.has(foldCase(column.name)) &&
          table.rows.some((row) => typeof row[column.name] === 'number'),
        meetsTexts: reading && type === 'number',
        words: reading?.keepsWords ? 'kept' : 'left out',
      }
    })
    // Tables have it, and queries don't.
    const ids = ['rowid', '_rowid_'].filter((id) => words.has(id) && !table.madeName)
    fields.push(...ids.map((name) => ({ ...plain({ name, type: 'number' as const }), isRaw: true })))
    const rows = await makeRows(reader, fields, { ...table.from, file })
    columns.set(table.name, rows.columns)
    for (const [at, column] of table.columns.entries()) made.set(column, rows.columns[at] ?? column)
    warnings.push(...(rows.warnings ?? []), ...(rows.note ? [rows.note] : []))
    const name = identifier(table.name)
    // With a limit the database computes each value once, and otherwise whenever it is named. It reads the rows alone that it needs.
    const text = rows.sql.text.replace(/(\nlimit -1)?$/, '\nlimit -1')
    if (rows.isComputed || (isRepeated && !table.madeName))
      parts.push({
        text: `${name} as ${isRepeated ? 'materialized ' : ''}(\n${text}\n)`,
        values: rows.sql.values,
      })
    else if (table.madeName && table.madeName !== name)
      parts.push({ text: `${name} as materialized (select * from ${table.madeName})`, values: [] })
  }
  const { text, values, warnings: told } = readConstants(statement, made)
  return {
    text,
    columns,
    warnings: [...warnings, ...told],
    /** What a column of the result is: its values may still be as they are written, or be none as long as all is well. */
    typeOf({ name, type }: Column, rows: readonly Row[]): Column['type'] {
      const passed = findColumn({ columns: [...made.keys()].filter(statement.isPassedOn) }, name)
      const [[, given = passed] = []] = rows.length ? [] : statement.columnsAs(name)
      const known = given && made.get(given)?.type
      if (known || rows.length) return known ?? type
      const days = [...made.values()].flatMap((column) => (kindOf(column) === 'date' ? column.name : []))
      const { givesDay, givesNumber } = statement.comparisons
      if (givesDay(name.toLowerCase(), { ...statement, days })) return 'date'
      return givesNumber(name.toLowerCase()) ? 'number' : type
    },
    /** Rows over these tables, as they stand behind "from". */
    over: (statement: string): Sql => ({
      text: parts.length
        ? `(\nwith ${parts.map((part) => part.text).join(',\n')}\nselect * from (\n${statement}\n)\n)`
        : `(\n${statement}\n)`,
      values: [...parts.flatMap((part) => part.values), ...values],
    }),
  }
}
