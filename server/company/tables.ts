import type { SqlValue } from '../core/database'
import { bodyTableOf, identifier, isNumber, recordColumns, rowColumns, tableOf } from './model'
import type { DataModel, ModelBody, ModelField } from './model'
import type { Source } from './source'

const columnTypes: Record<ModelField['type'], string> = {
  text: "text not null default ''",
  number: 'real',
  integer: 'integer',
  flag: 'integer not null default 0',
  date: "text not null default ''", // yyyy-mm-dd
  datetime: "text not null default ''", // yyyy-mm-dd hh:mm:ss
  list: "text not null default ''", // joined by ","
}

/** The approval and audit fields of a model: the server alone changes them. */
export function stateFieldsOf({ flow, audit }: DataModel): ('cversion' | 'cstate' | 'cvery')[] {
  return [...(flow ? (['cversion', 'cstate'] as const) : []), ...(audit ? (['cvery'] as const) : [])]
}

export const stateTitles = { cversion: '流程版本', cstate: '审批状态', cvery: '审核人' }

/** Finds what would break tables, forms or references made from a model, and gives the model back. */
export function checkModel(model: DataModel): DataModel {
  const fault = (text: string) => new Error(`Data model "${model.code}": ${text}`)
  const checkFields = (fields: ModelField[], reserved: readonly string[]) => {
    const names = fields.map((field) => field.name)
    for (const { name, type, refer } of fields) {
      if (!identifier.test(name) || reserved.includes(name)) throw fault(`"${name}" is no valid name`)
      if (!Object.hasOwn(columnTypes, type)) throw fault(`field "${name}" has the unknown type "${type}"`)
      if (!refer) continue
      const targets = refer.to.split(',')
      if (targets.length !== refer.from.split(',').length || targets.some((to) => !names.includes(to))) {
        throw fault(`the reference of field "${name}" does not match its fields`)
      }
    }
    if (new Set(names).size < names.length) throw fault('a field is named twice')
  }
  for (const name of [model.code, ...(model.bodies ?? []).map((body) => body.name)]) {
    if (!identifier.test(name)) throw fault(`"${name}" is no valid name`)
  }
  checkFields(model.fields, [...recordColumns, 'cversion', 'cstate', 'cvery', 'vofileid'])
  for (const body of model.bodies ?? []) checkFields(body.fields, rowColumns)
  if (!model.fields.some((field) => field.name === model.key)) throw fault('lacks its key field')
  return model
}

/** The head fields by name, with what each record has beside them: what conditions may name. */
export function recordFields(model: DataModel): ReadonlyMap<string, ModelField> {
  const own = ['keyid', ...stateFieldsOf(model)].map((name): ModelField => ({
    name,
    title: name,
    type: 'text',
  }))
  return new Map([...own, ...model.fields].map((field) => [field.name, field]))
}

export function tableSql(model: DataModel): string {
  const table = tableOf(model)
  const columns = [
    'keyid text primary key',
    "zolva_timstamp text not null default '0'",
    "zolva_maker text not null default ''",
    ...stateFieldsOf(model).map((name) => `${name} ${columnTypes.text}`),
    ...model.fields.map((field) => columnSql(field) + (field.name === model.key ? ' unique' : '')),
  ]
  return [
    createSql(table, columns),
    // For searches by a whole number.
    ...(model.numbering
      ? [`create index ${table}_number on ${table} (length("${model.key}"), "${model.key}" collate nocase);`]
      : []),
    ...(model.bodies ?? []).map((body) => bodySql(body, table)),
  ].join('\n')
}

function bodySql(body: ModelBody, headTable: string): string {
  const table = bodyTableOf(body)
  const columns = [
    'linekey integer primary key autoincrement',
    `headid text not null references ${headTable} on delete cascade`,
    'line_sortno integer not null default 0',
    ...body.fields.map(columnSql),
  ]
  return `${createSql(table, columns)}\ncreate index ${table}_head on ${table} (headid);`
}

/**
 * A list opens with its first page in its own order, of all records or of those that its reader has made: without these
 * indexes every record would be read for it.
 */
export function sortingIndexes(lists: Iterable<Source>): string[] {
  const indexes = [...lists].flatMap(({ model, sort }) => {
    const names = sort.map(({ property }) => property)
    const isStored = names.every((name) => model?.fields.some((field) => field.name === name))
    if (!model || !isStored || !names.length || names[0] === model.key) return []
    const last = sort.at(-1)?.direction ?? 'asc'
    const columns = [...sort, { property: 'keyid', direction: last }].map(
      // An index is read from either end.
      ({ property, direction }) => `"${property}" ${direction === last ? 'asc' : 'desc'}`,
    )
    const table = tableOf(model)
    const name = `${table}_by_${names.join('_')}`
    return [
      `create index if not exists ${name} on ${table} (${columns.join(', ')});`,
      `create index if not exists ${name}_of_maker on ${table} (zolva_maker, ${columns.join(', ')});`,
    ]
  })
  return [...new Set(indexes)]
}

const columnSql = ({ name, type }: ModelField) => `"${name}" ${columnTypes[type]}`

const createSql = (table: string, columns: string[]) =>
  `create table ${table} (\n  ${columns.join(',\n  ')}\n);`

/** What stands where nothing was entered: numbers may be missing, texts are empty. */
export function emptyValue(type: ModelField['type']): SqlValue {
  if (isNumber({ type })) return null
  return type === 'flag' ? 0 : ''
}
