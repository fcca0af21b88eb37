import { parseCondition, type Condition } from '../../common/condition/parse'
import type { SortEntry } from '../core/fields'
import type { Access } from './access'
import { recordKey, sectionsOf, tableOf, viewsOf, type DataModel, type ModelField } from './model'
import type { Parameters, StoredQuery } from './parameters'
import { shownStates } from './tables'

/** A list or a reference type as its file tells it: over a data model, or over a query of its own. */
export interface SourceFile {
  title: string
  model?: string
  fields?: ModelField[]
  /** The lines of one query. Only developers write it, so it may read every table. */
  sql?: string[]
  params?: Parameters
  /** The field that no two rows share, where it is not "keyid". */
  identity?: string
  /** What holds for every row that is offered. Rows that are named by a record are found without it. */
  condition?: string
  /** The order in which rows come unless another one is asked for. */
  sort?: SortEntry[]
  /** The query's column with the pieces of the sentences in its rows: each reader gets those in their language. */
  said?: string
  /** Who may read it. Without it, a form that shows the list must be open to them, or the window of the reference. */
  rights?: Access
}

/** Rows with typed columns: all that lists, references, exports and prints are made from. */
export interface Source extends StoredQuery {
  /** A table, or a query in brackets. */
  sql: string
  /** Whose records the rows are, unless they are a query's own. */
  model?: DataModel
  /** Whose records the rows are made of. */
  origins: readonly DataModel[]
  name: string
  title: string
  /** The field that no two rows share. */
  identity: string
  /** Settles the order of rows that are equal in what they are sorted by. */
  last: SortEntry
  /** The field by which people know a row. */
  key: string
  fields: ReadonlyMap<string, ModelField>
  condition?: Condition
  sort: SortEntry[]
  said?: string
  rights?: Access
  params: Parameters
}

export type Sources = ReadonlyMap<string, Source>

/** Who may use the rows: whom the file names, or else whoever may use the records that they are made of. */
export const rightsOf = ({ rights, origins }: Pick<Source, 'rights' | 'origins'>): string[] =>
  typeof rights === 'string' ? [rights] : origins.flatMap((model) => model.rights ?? [])

/** The models whose tables a query names. */
export function modelsIn(sql: string, models: ReadonlyMap<string, DataModel>): DataModel[] {
  const words = new Set(sql.toLowerCase().split(/\W+/))
  return [...models.values()].filter((model) =>
    [...sectionsOf(model).map(({ table }) => table), ...viewsOf(model).map(([name]) => name)].some((table) =>
      words.has(table),
    ),
  )
}

export function sourceOf(
  name: string,
  definition: SourceFile,
  models: ReadonlyMap<string, DataModel>,
): Source {
  if (name !== name.toLowerCase()) throw new Error(`"${name}" is no valid name: write it in small letters`)
  const { title, model: code, sql, params = {}, condition = '', sort = [], said, rights } = definition
  const { identity = 'keyid' } = definition
  const model = code === undefined ? undefined : models.get(code)
  if (code !== undefined && !model) throw new Error(`there is no data model "${code}" in models/`)
  // The query may end with ";" or a comment.
  const rows = sql ? `(${sql.join('\n').replace(/;\s*$/, '')}\n)` : model && tableOf(model)
  if (!rows) throw new Error('there is neither a "model" nor "sql"')
  const fields = new Map([
    ...(model ? modelFields(model) : []),
    ...(definition.fields ?? []).map((field): [string, ModelField] => [field.name, field]),
  ])
  const stranger = [identity, ...sort.map(({ property }) => property)].find((field) => !fields.has(field))
  if (stranger !== undefined) throw new Error(`there is no field "${stranger}"`)
  return {
    name,
    title,
    model,
    identity,
    // Records stand in the order in which they were entered, the newest first. Queries don't know it.
    last: sql ? { property: identity, direction: 'asc' } : { property: '_rowid_', direction: 'desc' },
    key: model?.key ?? identity,
    fields,
    condition: parseCondition(condition),
    sort,
    said,
    rights,
    params,
    sql: rows,
    origins: modelsIn(rows, models),
  }
}

const keyField = (field: ModelField, { numbering }: DataModel): ModelField =>
  numbering ? { ...field, numberLength: numbering.prefix.length + 'yyyymm'.length + numbering.digits } : field

function modelFields(model: DataModel): [string, ModelField][] {
  const own: ModelField[] = [
    recordKey,
    ...model.fields.map((field) => (field.name === model.key ? keyField(field, model) : field)),
    ...shownStates(model),
  ]
  return own.map((field) => [field.name, field])
}
