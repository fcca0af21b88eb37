import type { Db, SqlValue } from '../../core/database'

const columnTypes = {
  text: "text not null default ''",
  number: 'real not null default 0',
  integer: 'integer not null default 0',
  flag: 'integer not null default 0',
  date: "text not null default ''", // yyyy-mm-dd
}

export interface ModelField {
  name: string
  title: string
  type: keyof typeof columnTypes
}

/** What a kind of business record consists of. */
export interface DataModel {
  code: string
  title: string
  /** The field that names a record. */
  key: string
  fields: ModelField[]
}

/** Names of tables and columns can't be bound as values, so nothing but these ever reaches a statement. */
const identifier = /^[a-z][a-z0-9_]{0,59}$/

export function checkModel(model: DataModel): DataModel {
  const names = model.fields.map((field) => field.name)
  for (const name of [model.code, ...names]) {
    if (!identifier.test(name)) throw new Error(`Data model "${model.code}": "${name}" is no valid name`)
  }
  for (const { name, type } of model.fields) {
    if (!Object.hasOwn(columnTypes, type)) {
      throw new Error(`Data model "${model.code}": field "${name}" has the unknown type "${type}"`)
    }
  }
  if (new Set(names).size < names.length) throw new Error(`Data model "${model.code}" names a field twice`)
  if (!names.includes(model.key)) throw new Error(`Data model "${model.code}" lacks its key field`)
  return model
}

/** Business tables stand apart from the platform's own ones, whatever a model is called. */
export function tableOf(model: DataModel): string {
  return `vo_${model.code}`
}

export function tableSql(model: DataModel): string {
  const columns = model.fields.map(
    ({ name, type }) => `  "${name}" ${columnTypes[type]}${name === model.key ? ' primary key' : ''}`,
  )
  return `create table ${tableOf(model)} (\n${columns.join(',\n')}\n);`
}

export function fillTable(db: Db, model: DataModel, rows: Record<string, SqlValue>[]): void {
  const known = new Set(model.fields.map((field) => field.name))
  for (const row of rows) {
    const names = Object.keys(row)
    const stranger = names.find((name) => !known.has(name))
    if (stranger !== undefined) throw new Error(`Data model "${model.code}" has no field "${stranger}"`)
    db.run(
      `insert into ${tableOf(model)} (${names.map((name) => `"${name}"`).join(', ')})
       values (${names.map(() => '?').join(', ')})`,
      ...Object.values(row),
    )
  }
}
