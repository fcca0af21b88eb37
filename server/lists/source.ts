import { readdirSync } from 'node:fs'
import { parseCondition, type Condition } from '../../common/condition/parse'
import { textOf } from '../core/call'
import type { SqlValue } from '../core/database'
import { refuse } from '../core/operation'
import { readDemoFile } from '../demo/files'
import { tableOf, type DataModel, type ModelField } from '../records/model'
import { models } from '../records/models'

/** A piece of a statement with the values that are bound into it. */
export interface Sql {
  text: string
  values: SqlValue[]
}

export interface SortEntry {
  property: string
  direction: 'asc' | 'desc'
}

/** What a query lets callers set, with what holds otherwise. A number here takes numbers only. */
export type Parameters = Record<string, string | number>

/** A list or a reference type as its file tells it: over a data model, or over a query of its own. */
interface Definition {
  title: string
  model?: string
  fields?: ModelField[]
  /** The lines of one query; ":name" stands for a parameter, ":sys_person" for whoever asks. */
  sql?: string[]
  params?: Parameters
  /** The field that no two rows share, where it is not "keyid". */
  identity?: string
  /** What holds for every row that is offered. Rows that are named by a record are found without it. */
  condition?: string
  /** The order in which rows come unless another one is asked for. */
  sort?: SortEntry[]
  /** Who may read it, joined by ","; everybody who is signed in without it. */
  rights?: string
}

/** Rows with typed columns: all that lists, references, exports and prints are made from. */
export interface Source {
  name: string
  title: string
  /** The field that no two rows share. */
  identity: string
  fields: ReadonlyMap<string, ModelField>
  condition?: Condition
  sort: SortEntry[]
  rights: string
  params: Parameters
  rows: (given: Record<string, unknown>) => Sql
}

export type Sources = ReadonlyMap<string, Source>

/** Reads every file of a folder of the demo company. */
export function readSources(folder: 'lists' | 'refers'): Sources {
  return new Map(
    readdirSync(new URL(`../demo/${folder}`, import.meta.url))
      .filter((file) => file.endsWith('.json'))
      .map((file) => file.replace(/\.json$/, ''))
      .map((name) => [name, sourceOf(name, readDemoFile<Definition>(`${folder}/${name}.json`))]),
  )
}

function sourceOf(name: string, definition: Definition): Source {
  const fault = (text: string) => new Error(`List "${name}": ${text}`)
  const { title, model: code, sql, params = {}, condition = '', sort = [], rights = 'user' } = definition
  const { identity = 'keyid' } = definition
  const model = code === undefined ? undefined : models.get(code)
  if (!model && !sql) throw fault(`there is neither a data model "${code ?? ''}" nor a query`)
  const fields = new Map([
    ...(model ? modelFields(model) : []),
    ...(definition.fields ?? []).map((field): [string, ModelField] => [field.name, field]),
  ])
  if (!fields.has(identity)) throw fault(`lacks its field "${identity}"`)
  return {
    name,
    title,
    identity,
    fields,
    condition: parseCondition(condition),
    sort,
    rights,
    params,
    rows: (given) => {
      if (sql) return bindParameters(`(${sql.join('\n')})`, params, given)
      return { text: model ? tableOf(model) : '', values: [] }
    },
  }
}

function modelFields(model: DataModel): [string, ModelField][] {
  const own: ModelField[] = [
    { name: 'keyid', title: '内码', type: 'text' },
    ...model.fields,
    ...(model.flow ? [{ name: 'cstate', title: '审批状态', type: 'text' } as const] : []),
    ...(model.audit ? [{ name: 'cvery', title: '审核人', type: 'text' } as const] : []),
  ]
  return own.map((field) => [field.name, field])
}

/** Binds what was given for the parameters that a query names. */
export function bindParameters(sql: string, params: Parameters, given: Record<string, unknown>): Sql {
  const values: SqlValue[] = []
  const text = sql.replace(/:([a-z][a-z_]*)/g, (_, name: string) => {
    values.push(parameterOf(name, Object.hasOwn(given, name) ? given[name] : '', params[name]))
    return '?'
  })
  return { text, values }
}

function parameterOf(name: string, given: unknown, usual: SqlValue = ''): SqlValue {
  const sent = textOf(given)
  if (!sent) return usual
  if (typeof usual !== 'number') return sent
  const number = Number(sent)
  return Number.isSafeInteger(number) && number >= 0 ? number : refuse(`参数 ${name} 必须是数字`)
}
