import { readdirSync } from 'node:fs'
import { walkControls, type FormDesign } from '../../common/design'
import type { DataSetEntry, FormParameter } from '../../common/wire/form'
import { refuse, type CallContext, type User } from '../core/operation'
import { mayUse } from '../core/rights'
import { readDemoFile } from '../demo/files'
import { hasTask } from '../flows/task-access'
import { lists } from '../lists/registry'
import { bodyTableOf, tableOf, type DataModel } from '../records/model'
import { findModel } from '../records/models'
import { dataSetEntry, type DataSet } from './data-sets'

/** A form as its file tells it. */
interface FormFile {
  title: string
  /** Who may open it and use its records, joined by ","; everybody who is signed in without it. */
  rights?: string
  /** Served to everybody, for what people see before they sign in. */
  open?: boolean
  parameters?: FormParameter[]
  datasets?: DataSet[]
  btnstatus?: Record<string, string>[]
  /** Buttons that only some may use, by name. */
  buttonRights?: Record<string, string>
  /** The lines of the form's style sheet. */
  css?: string[]
  design: FormDesign
}

export interface Form {
  id: string
  title: string
  rights: string
  parameters: FormParameter[]
  dataSets: DataSetEntry[]
  /** The data models whose records it edits. */
  models: string[]
  /** The lists that it shows. */
  lists: string[]
  buttonRights: Record<string, string>
  css: string
  /** Both as JSON text, as they are sent. */
  design: string
  buttonStates: string
}

export const forms = new Map(
  readdirSync(new URL('../demo/forms', import.meta.url))
    .filter((file) => file.endsWith('.json'))
    .map((file): [string, Form] => [file.replace(/\.json$/, ''), readForm(file)]),
)

/** Reads a form's file once, so that a fault in it shows at the start and not when somebody opens the form. */
function readForm(file: string): Form {
  try {
    return formOf(file.replace(/\.json$/, ''), readDemoFile<FormFile>(`forms/${file}`))
  } catch (error) {
    throw new Error(`Form ${file}: ${(error as Error).message}`, { cause: error })
  }
}

export function formOf(id: string, file: FormFile): Form {
  const { title, rights = 'user', open = false, parameters = [], datasets = [], design } = file
  if (!title) throw new Error('lacks its title')
  if (!Array.isArray(design?.list)) throw new Error('the design lacks its list of controls')
  const keys = [...walkControls(design.list)].map((control) => control.key).filter(Boolean)
  const twin = keys.find((key, index) => keys.indexOf(key) !== index)
  if (twin) throw new Error(`two controls have the key "${twin}"`)
  return {
    id,
    title,
    rights: open ? 'open' : rights,
    parameters,
    dataSets: datasets.map(dataSetEntry),
    models: datasets.flatMap((set) => (set.kind === 'datamodel' ? [set.model] : [])),
    lists: datasets.flatMap((set) => (set.kind === 'datalist' ? [set.list] : [])),
    buttonRights: file.buttonRights ?? {},
    css: (file.css ?? []).join('\n'),
    design: JSON.stringify({ ...design, form: { title, ...design.form } }),
    buttonStates: JSON.stringify(file.btnstatus ?? []),
  }
}

/** Who asks, with the database that knows their tasks. */
export type Caller<Person = User> = Pick<CallContext<Person>, 'db' | 'user'>

/** A form opens for those who have its right, and for those who got a task on a record that was submitted in it. */
export function mayOpen(form: Form, { db, user }: Caller<User | undefined>): boolean {
  return mayUse(user, form.rights) || (user !== undefined && hasTask(db, user.code, { form: form.id }))
}

/** The form, or nothing for those who may not open it. */
export function findForm(id: string, caller: Caller<User | undefined>): Form | undefined {
  const form = forms.get(id) ?? refuse('Form格式不存在')
  if (mayOpen(form, caller)) return form
  return caller.user ? undefined : refuse('没有登录或登录已失效，请重新登录')
}

/** The form's design and data sets. Its records are another right: see `allowedModel` and `allowedRecord`. */
export function allowedForm(id: string, caller: Caller<User | undefined>): Form {
  return findForm(id, caller) ?? refuse('没有使用这张表单的权限')
}

/** The data model whose records a form edits. */
export function modelOf({ models: [code] }: Form): DataModel {
  return findModel(code ?? refuse('当前窗口不存在数据模型'))
}

/** All records of a model are for those who have the right of a form that edits them, and of the button if named. */
export function mayUseModel(code: string, user: User, button?: string): boolean {
  return [...forms.values()].some(
    (form) =>
      form.models.includes(code) &&
      mayUse(user, form.rights) &&
      (!button || mayUse(user, form.buttonRights[button] ?? 'user')),
  )
}

/** The data model, for those who may use all its records. */
export function allowedModel(code: string, user: User, button?: string): DataModel {
  const model = findModel(code)
  return mayUseModel(code, user, button) ? model : refuse(`没有处理${model.title}的权限`)
}

/** Whether the caller may read this record and what belongs to it: a task on it is enough. */
export function mayRead(code: string, key: string, { db, user }: Caller): boolean {
  return mayUseModel(code, user) || hasTask(db, user.code, { model: code, key })
}

/** The data model, for those who may read this record. */
export function allowedRecord(code: string, key: string, caller: Caller): DataModel {
  return mayRead(code, key, caller) ? findModel(code) : allowedModel(code, caller.user)
}

/** Lists are for those who may open a form that shows them. A task shows no other records of its own kind. */
export function allowedList(name: string, caller: Caller): void {
  const isShown = [...forms.values()].some(
    (form) =>
      form.lists.includes(name) &&
      (mayUse(caller.user, form.rights) || (!listsOwnRecords(form, name) && mayOpen(form, caller))),
  )
  if (!isShown) refuse('没有查看这个列表的权限')
}

function listsOwnRecords(form: Form, list: string): boolean {
  const words = new Set(lists.get(list)?.sql.toLowerCase().split(/\W+/))
  return form.models
    .map(findModel)
    .flatMap((model) => [tableOf(model), ...(model.bodies ?? []).map(bodyTableOf)])
    .some((table) => words.has(table))
}
