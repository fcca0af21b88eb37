import Database from 'libsql'
import { quoteName } from './quote-name'

type Found = Record<string, string | number | null>
type Raw = Database.Database

const all = (db: Raw, sql: string, ...values: string[]) => db.prepare(sql).all(...values) as Found[]

/**
 * Brings the tables of an older version up to this schema: adds tables, columns, indexes and triggers, and keeps all data.
 * Gives the names of the columns and tables that can't be brought there so. Whoever calls it holds a transaction.
 */
export function upgradeTables(data: Raw, schema: string): string[] {
  const fresh = new Database(':memory:')
  try {
    fresh.exec(schema)
    const inTheWay = tablesOf(fresh).flatMap(({ name, sql }) => {
      if (tablesOf(data).some((table) => table.name === name)) return upgradeTable(data, fresh, String(name))
      data.exec(String(sql))
      return []
    })
    if (!inTheWay.length) upgradeIndexesAndTriggers(data, fresh)
    return inTheWay
  } finally {
    fresh.close()
  }
}

const tablesOf = (db: Raw) =>
  all(
    db,
    "select name, sql from sqlite_master where type = 'table' and name not like 'sqlite_%' order by rowid",
  )

const columnsOf = (db: Raw, table: string) =>
  all(db, 'select name, type, "notnull", dflt_value, pk from pragma_table_xinfo(?)', table)

/** Its key, and the other unique columns and references to other tables, in a form that can be compared. */
function constraintsOf(db: Raw, table: string) {
  const indexes = all(db, "select name, origin from pragma_index_list(?) where origin <> 'c'", table).map(
    ({ name, origin }) => ({
      origin,
      columns: all(db, 'select name from pragma_index_info(?) order by seqno', String(name)).map(
        (column) => column.name,
      ),
    }),
  )
  const references = all(db, 'select "table", "from", "to", on_delete from pragma_foreign_key_list(?)', table)
  const others = [...indexes.filter(({ origin }) => origin !== 'pk'), ...references]
  return {
    key: indexes.find(({ origin }) => origin === 'pk')?.columns ?? [],
    others: JSON.stringify(others.map((entry) => JSON.stringify(entry)).sort()),
  }
}

function upgradeTable(data: Raw, fresh: Raw, table: string): string[] {
  const known = new Map(columnsOf(data, table).map((column) => [column.name, column]))
  const wanted = columnsOf(fresh, table)
  const needsValue = ({ notnull, dflt_value }: Found) => Boolean(notnull) && dflt_value === null
  const missing = wanted.filter(({ name }) => !known.has(name))
  const changed = wanted.filter((column) => {
    const stored = known.get(column.name)
    return stored && JSON.stringify(stored) !== JSON.stringify(column)
  })
  const gone = [...known.values()].filter(({ name }) => !wanted.some((column) => column.name === name))
  const inTheWay = [...changed, ...missing.filter(needsValue), ...gone.filter(needsValue)]
  if (inTheWay.length) return inTheWay.map(({ name }) => `${table}.${name}`)
  for (const { name, type, notnull, dflt_value } of missing) {
    const rule = `${notnull ? 'not null' : ''} ${dflt_value === null ? '' : `default ${dflt_value}`}`
    data.exec(`alter table ${quoteName(table)} add column ${quoteName(String(name))} ${type} ${rule}`)
  }
  // A new column that is unique or refers to another table can't be added with that.
  const [before, now] = [constraintsOf(data, table), constraintsOf(fresh, table)]
  if (before.others !== now.others) return [table]
  if (String(before.key) === String(now.key)) return []
  const isWider = before.key.length > 0 && before.key.every((name, place) => name === now.key[place])
  if (!isWider || gone.length || isReferredTo(data, table)) return [table]
  makeAnew(data, fresh, table)
  return []
}

const isReferredTo = (db: Raw, table: string) =>
  tablesOf(db).some(
    ({ name }) =>
      all(db, 'select 1 from pragma_foreign_key_list(?) where "table" = ?', String(name), table).length,
  )

/** A key can't be changed in place. Under a wider one all rows find room. */
function makeAnew(data: Raw, fresh: Raw, table: string): void {
  const names = columnsOf(data, table)
    .map(({ name }) => quoteName(String(name)))
    .join()
  const [now, before] = [table, `${table} before`].map(quoteName)
  const sql = String(tablesOf(fresh).find(({ name }) => name === table)?.sql)
  const order = /without rowid/i.test(sql) ? '' : 'order by rowid'
  data.exec(`alter table ${now} rename to ${before}`)
  data.exec(sql)
  data.exec(`insert into ${now} (${names}) select ${names} from ${before} ${order}`)
  data.exec(`drop table ${before}`)
}

function upgradeIndexesAndTriggers(data: Raw, fresh: Raw): void {
  const partsOf = (db: Raw) =>
    all(
      db,
      "select type, name, sql from sqlite_master where type in ('index', 'trigger') and sql is not null",
    )
  const known = new Map(partsOf(data).map(({ name, sql }) => [name, sql]))
  for (const { type, name, sql } of partsOf(fresh)) {
    if (known.get(name) === sql) continue
    if (known.has(name)) data.exec(`drop ${type} ${quoteName(String(name))}`)
    data.exec(String(sql))
  }
}
