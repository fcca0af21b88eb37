/** Statements for rows whose columns are told only when it comes to them. */
import type { Db, Row } from './database'
import { quoteName } from './quote-name'

/** "a = ?" for each column. */
export const equations = (columns: Row): string[] =>
  Object.keys(columns).map((name) => `${quoteName(name)} = ?`)

export function insertRow(db: Db, table: string, values: Row): void {
  const names = Object.keys(values).map(quoteName)
  db.run(
    `insert into ${table} (${names.join(', ')}) values (${names.map(() => '?').join(', ')})`,
    ...Object.values(values),
  )
}

/** Changes these columns of the row with this key. */
export function updateRow(db: Db, table: string, key: Row, values: Row): void {
  if (!Object.keys(values).length) return
  db.run(
    `update ${table} set ${equations(values).join(', ')} where ${equations(key).join(' and ')}`,
    ...Object.values(values),
    ...Object.values(key),
  )
}
