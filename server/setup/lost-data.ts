/** What people have entered and no page shows any more, because the company's files have lost its place. */
import { companyOf, type Company } from '../company/company'
import { bodyTableOf, recordColumns, rowColumns, tableOf } from '../company/model'
import { recordFields } from '../company/tables'
import type { Db } from '../core/database'
import { quoteName } from '../core/quote-name'

/** Each in a line, with the way back. */
export function lostData(db: Db): string[] {
  const known = placesIn(companyOf(db))
  return recordTables(db).flatMap(({ table, head }) => {
    const place = known.get(table)
    if (place) return lostFields(db, table, place)
    if (!head) return lostModel(db, table.replace('vo_', ''))
    // The rows of a lost model come back with it.
    const owner = known.get(head)
    return owner ? lostBody(db, table, owner.file) : []
  })
}

interface Place {
  file: string
  /** The body whose rows the table holds, and a dot. */
  body: string
  columns: ReadonlySet<string>
}

/** What the company's models keep in which table. */
function placesIn({ models }: Company): ReadonlyMap<string, Place> {
  const places = new Map<string, Place>()
  for (const model of models.values()) {
    const file = `models/${model.code}.json`
    const columns = [...recordFields(model).keys(), ...recordColumns, 'vofileid', 'cversion']
    places.set(tableOf(model), { file, body: '', columns: new Set(columns) })
    for (const { name, fields } of model.bodies ?? [])
      places.set(bodyTableOf({ name }), {
        file,
        body: `${name}.`,
        columns: new Set([...rowColumns, ...fields.map((field) => field.name)]),
      })
  }
  return places
}

/** All that were ever made; those of rows name the table of their records. */
const recordTables = (db: Db) =>
  db.all<{ table: string; head: string | null }>(
    `select name as "table", (select "table" from pragma_foreign_key_list(name)) as head from sqlite_master
     where type = 'table' and (name glob 'vo_*' or name glob 'vb_*') order by rowid`,
  )

const states: Partial<Record<string, string>> = { cstate: 'flow', cvery: 'audit' }

function lostFields(db: Db, table: string, { file, body, columns }: Place): string[] {
  return db
    .all<{ name: string }>('select name from pragma_table_xinfo(?)', table)
    .filter(({ name }) => !columns.has(name))
    .filter(({ name }) =>
      db.one(`select 1 from ${table} where coalesce(${quoteName(name)}, '') not in ('', 0) limit 1`),
    )
    .map(({ name }) => {
      const entry = body ? undefined : states[name]
      return entry
        ? `${file} has no "${entry}" any more: records that had gone through it can be changed, and count as before when it comes back`
        : `${file} has no field "${body}${name}" any more, in which people have entered something: ${wayBack('field')}`
    })
}

function lostBody(db: Db, table: string, file: string): string[] {
  const rows = countOf(db, table, 'row')
  return rows
    ? [
        `${file} has no body "${table.replace('vb_', '')}" any more, in which people have entered ${rows}: ${wayBack('body')}`,
      ]
    : []
}

function lostModel(db: Db, code: string): string[] {
  const records = countOf(db, `vo_${code}`, 'record')
  const running = db.one<{ count: number }>(
    'select count(*) as count from flow_runs where model = ? and running = 1',
    code,
  )
  const underWay = running?.count
    ? `, ${running.count} of them on the way through an approval, which nobody can decide or withdraw`
    : ''
  return records
    ? [`There is no models/${code}.json any more, but ${records}${underWay}: ${wayBack('model')}`]
    : []
}

const wayBack = (what: string) =>
  `it all comes back with the ${what}. To call a ${what} otherwise, change its "title" alone`

function countOf(db: Db, table: string, what: string): string {
  const { count = 0 } = db.one<{ count: number }>(`select count(*) as count from ${table}`) ?? {}
  return count ? `${count} ${what}${count === 1 ? '' : 's'}` : ''
}
