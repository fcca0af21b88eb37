/** Statements that name the columns of a row beside their values. */
import type { Db, Row } from './database'
import { quoteName } from './quote-name'

/** "a = ?" for each column. */
export const equations = (columns: Row): string[] =>
  Object.keys(columns).map((name) => `${quoteName(name)} = ?`)

/** For a row that stays as it is where it is there already. */
export const unlessKnown = 'on conflict do nothing'

/** Gives the id of the row, where its table counts them. */
export function insertRow(db: Db, table: string, values: Row, otherwise = ''): number {
  const names = Object.keys(values).map(quoteName)
  return db.run(
    `insert into ${table} (${names.join(', ')}) values (${names.map(() => '?').join(', ')}) ${otherwise}`,
    ...Object.values(values),
  ).id
}

/** Stores these columns of the row with this key, whether it is there or not. */
export function storeRow(db: Db, table: string, key: Row, values: Row): void {
  const known = Object.keys(key).map(quoteName)
  const changes = Object.keys(values).map((name) => `${quoteName(name)} = excluded.${quoteName(name)}`)
  const otherwise = `on conflict (${known.join(', ')}) do update set ${changes.join(', ')}`
  insertRow(db, table, { ...key, ...values }, otherwise)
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
