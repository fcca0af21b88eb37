import Database from 'libsql'

/** The rows of each table, as texts. */
export type Contents = ReadonlyMap<string, readonly string[]>

/** What the server notes of requests, which may differ after a repeat. */
const notes = new Set(['answers', 'made', 'sessions'])

/** Ends a row, and stands in none. */
const rowEnd = '\u001e'

/** Reads what the database of a server holds, from outside. */
export function readContents(file: string): Map<string, readonly string[]> {
  const db = new Database(file, { readonly: true })
  const all = <Row>(sql: string) => db.prepare(sql).all() as Row[]
  try {
    const tables = all<{ name: string }>("select name from sqlite_schema where type = 'table'")
    return new Map(
      tables
        .filter(({ name }) => !notes.has(name))
        .map(({ name }) => {
          const columns = all<{ name: string }>(`select name from pragma_table_info('${name}')`)
          const row = columns.map((column) => `quote("${column.name}")`).join(" || ',' || ")
          const [text] = all<{ rows: string | null }>(
            `select group_concat(${row}, '${rowEnd}') as rows from "${name}"`,
          )
          return [name, text?.rows?.split(rowEnd) ?? []]
        }),
    )
  } finally {
    db.close()
  }
}

const longestShown = 200

/** What was added to the tables or taken from them, a line for each row. */
export function differences(before: Contents, after: Contents): string[] {
  return [...after].flatMap(([table, rows]) => {
    const former = before.get(table) ?? []
    if (former.length === rows.length && former.every((row, place) => row === rows[place])) return []
    const [had, has] = [new Set(former), new Set(rows)]
    const show = (sign: string, some: readonly string[]) =>
      some.map((row) => `${sign} ${table}: ${row.slice(0, longestShown)}`)
    return [
      ...show('-', former.filter((row) => !has.has(row))),
      ...show('+', rows.filter((row) => !had.has(row))),
    ]
  })
}
