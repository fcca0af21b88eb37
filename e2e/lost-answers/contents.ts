import { readdirSync, statSync } from 'node:fs'
import { join, relative } from 'node:path'
import Database from 'libsql'

/** The rows of each table, as texts. */
export type Contents = ReadonlyMap<string, readonly string[]>

/** When somebody was last seen says nothing of what they did. */
const times = new Set(['sessions.last_active'])

/** Ends a row, and stands in none. */
const rowEnd = '\u001e'

/** Reads what a server holds in its database and in its files, from outside. */
export function readContents(folder: string): Map<string, readonly string[]> {
  const db = new Database(join(folder, 'platform.db'), { readonly: true })
  const all = <Row>(sql: string) => db.prepare(sql).all() as Row[]
  try {
    const tables = all<{ name: string }>(
      "select name from sqlite_schema where type = 'table' and name <> 'sqlite_sequence'",
    )
    const contents = tables.map(({ name: table }): [string, string[]] => {
      const columns = all<{ name: string }>(`select name from pragma_table_info('${table}')`)
      const row = columns
        .filter(({ name }) => !times.has(`${table}.${name}`))
        .map(({ name }) => `quote("${name}")`)
        .join(" || ',' || ")
      const [text] = all<{ rows: string | null }>(
        `select group_concat(${row}, '${rowEnd}') as rows from "${table}"`,
      )
      return [table, text?.rows?.split(rowEnd) ?? []]
    })
    return new Map([...contents, ['files on disk', filesIn(folder)]])
  } finally {
    db.close()
  }
}

/** With their sizes: some are written on. */
const filesIn = (folder: string) =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && !/^(platform\.db|server\.)/.test(entry.name))
    .map(({ parentPath, name }) => join(parentPath, name))
    .map((file) => `${relative(folder, file)}, ${statSync(file).size} bytes`)

const longestShown = 200

/** What was added to the contents or taken from them, a line for each row. */
export function differences(before: Contents, after: Contents): string[] {
  return [...after].flatMap(([table, rows]) => {
    const former = before.get(table) ?? []
    if (former.length === rows.length && former.every((row, place) => row === rows[place])) return []
    const [had, has] = [new Set(former), new Set(rows)]
    const show = (sign: string, some: readonly string[]) =>
      some.map((row) => `${sign} ${table}: ${row.slice(0, longestShown)}`)
    return [
      ...show(
        '-',
        former.filter((row) => !has.has(row)),
      ),
      ...show(
        '+',
        rows.filter((row) => !had.has(row)),
      ),
    ]
  })
}
