import { unlessFault } from '../../common/fault'
import { isAnyField, type FieldLink } from '../../common/following-fields'
import { say } from '../../common/sentence'
import { companyOf, findModel } from '../company/company'
import { tableOf, type DataModel } from '../company/model'
import { bindParameters } from '../company/parameters'
import { joined } from '../company/search'
import type { Source } from '../company/source'
import { recordFields } from '../company/tables'
import { whereOf, type Fields } from '../company/where'
import type { Db, Sql } from '../core/database'
import { refuse, type CallContext, type User } from '../core/operation'
import { mayUse } from '../core/rights'
import { isRestricted, mayPress } from './button-rights'
import { fixedRows, limitSql, type Limit } from './limits'
import { formsOf, type Form } from './stored-forms'
import { hasSubmitted, hasTask, taskRecords } from './task-access'

/** Who asks, with the database that knows their tasks. */
export type Caller<Person = User> = Pick<CallContext<Person>, 'db' | 'user'>

/** A form opens for those who have its right, and for those who got a task on a record that was submitted in it. */
export function mayOpen(form: Form, { db, user }: Caller<User | undefined>): boolean {
  return mayUse(user, form.rights) || (user !== undefined && hasTask(db, user, { form: form.id }))
}

/** The form, "forbidden" for those who may not open it, or nothing when there is none. */
export function findForm(id: string, caller: Caller<User | undefined>): Form | 'forbidden' | undefined {
  const form = formsOf(caller.db).get(id)
  if (!form || mayOpen(form, caller)) return form
  return caller.user?.code ? 'forbidden' : refuseStranger()
}

export const refuseStranger = () => refuse('没有登录或登录已失效，请重新登录', { nosession: true })

/** In a suspended form nobody begins anything. */
export function checkInUse({ isSuspended }: Form): void {
  if (isSuspended) refuse('该功能暂停使用')
}

/**
 * What was submitted in a suspended form goes on there, for those who decide about it and for those who submitted it. The
 * tasks of people who have left are their administrators'.
 */
export const goesOn = ({ id, isSuspended }: Form, { db, user }: Caller<User | undefined>): boolean =>
  isSuspended &&
  user !== undefined &&
  (hasTask(db, user, { form: id }) || hasSubmitted(db, user, id) || mayUse(user, 'admin'))

/** Whether somebody gets the data of the form, as far as it is theirs. */
export const isServed = (form: Form, caller: Caller<User | undefined>): boolean =>
  !form.isSuspended || goesOn(form, caller)

export function checkServed(form: Form, caller: Caller<User | undefined>): void {
  if (!isServed(form, caller)) checkInUse(form)
}

/** The form's design and data sets. Its records are another right: see `allowedModel` and `allowedRecord`. */
export function allowedForm(id: string, caller: Caller<User | undefined>): Form {
  const form = findForm(id, caller) ?? refuse('Form格式不存在')
  return form === 'forbidden' ? refuse('没有使用这张表单的权限') : form
}

/** The code of the data model whose records a form edits. */
export function modelCodeOf({ models: [code] }: Form): string {
  return code ?? refuse('当前窗口不存在数据模型')
}

/** Forms over a model, whoever may open them. */
export function formsWithModel(db: Db, code: string): Form[] {
  return [...formsOf(db).values()].filter(({ models }) => models.includes(code))
}

/*
 * Which forms count for somebody's rights to the records of a model:
 * - To open, save, delete or submit records, those in use that are theirs by right. A task opens its own record, too,
 *   and that of somebody who has left does so for administrators. A suspended form goes on with what was submitted in it.
 * - For what belongs to a record, such as prints, log, course of approval and withdrawing, the same ones. Where all of
 *   theirs are suspended these count, with their limits, so that lists in use lose nothing.
 * - Buttons that some form restricts are for those to whom such a form gives them, for the records that it is about.
 *   Suspended forms restrict too, where none in use does: other forms may have the same button.
 * - What people say of a record is for whoever sees it, in a list too: see `seen-records.ts`.
 * - An approver's change is judged by the form of the submission, and by the open one: see `linksOfChange`.
 */

/** Forms that are somebody's by right. A task opens a form for its own record alone. */
function ownForms(code: string, { db, user }: Caller): Form[] {
  if (!mayUse(user, companyOf(db).models.get(code)?.rights ?? 'user')) return []
  return formsWithModel(db, code).filter(({ rights }) => mayUse(user, rights))
}

const isInUse = ({ isSuspended }: Form): boolean => !isSuspended

/** Suspended forms count where there are no others, and so never allow more than those in use. */
function inUseFirst(forms: Form[]): Form[] {
  const inUse = forms.filter(isInUse)
  return inUse.length ? inUse : forms
}

/**
 * The forms that speak for a model's records, with their words, rules and formulas: the one in which somebody asks, or in
 * which a page such as a list opens them, else those in use. Nobody else's data follows a suspended form while there is
 * another.
 */
export function speakingForms(db: Db, code: string, asking = ''): Form[] {
  const forms = formsWithModel(db, code)
  const page = formsOf(db).get(asking)
  if (page && forms.includes(page)) return [page]
  const opened = forms.filter(({ id }) => page?.uses.opened.has(id))
  return inUseFirst(opened.length ? opened : forms)
}

const openingForms = (code: string, caller: Caller, key = ''): Form[] =>
  ownForms(code, caller).filter(
    (form) => isInUse(form) || (key !== '' && hasSubmitted(caller.db, caller.user, form.id, key)),
  )
/** Those in which somebody reads records of a model. */
export const readingForms = (code: string, caller: Caller): Form[] => inUseFirst(ownForms(code, caller))

/** Whether somebody may read what belongs to records of a model, of some at least. */
export const mayUseModel = (code: string, caller: Caller): boolean => readingForms(code, caller).length > 0

/** Whether the form opens its records to somebody, or this one, and not just those on which they have a task. */
export const opensRecords = (form: Form, caller: Caller, key?: string): boolean =>
  form.models.every((code) => openingForms(code, caller, key).includes(form))

/** The form in which somebody submits a record, or goes from one to the next. */
export function ownForm(id: string, caller: Caller, key?: string): Form {
  const form = allowedForm(id, caller)
  if (opensRecords(form, caller, key)) return form
  checkInUse(form)
  return refuse('没有使用这张表单的权限')
}

/**
 * What an approver's change in the open form brings about: whatever the form does in which the record was submitted, and
 * what the open one does to fields that it names. Nobody changes closed fields by opening a form that may write any.
 */
export function linksOfChange(submitted: string, open: string, code: string, caller: Caller): FieldLink[] {
  const forms = formsWithModel(caller.db, code)
  const page = forms.find(({ id }) => id === open)
  if (!page) return []
  const former = forms.find(({ id }) => id === submitted)?.uses.links ?? []
  if (open === submitted || !isInUse(page) || !mayOpen(page, caller)) return former
  const named = page.uses.links.map((link) => ({ ...link, to: link.to.filter((path) => !isAnyField(path)) }))
  return [...former, ...named]
}

/** An open form that asks for its own records, with the values of the parameters that limit them. */
interface Asking {
  form: Form
  given: Record<string, unknown>
}

/** A page that was opened before a parameter got another name would see what the default lets through. */
export function refuseFormerNames(db: Db, formid = '', given: Asking['given'] = {}): void {
  const known = formsOf(db)
    .get(formid)
    ?.parameters.map(({ cparaname }) => cparaname)
  if (known && !Object.keys(given).every((name) => known.includes(name)))
    refuse('页面的设计已经修改，请重新打开页面')
}

/** Which records of a model these forms show: nothing for all of them, or what follows "where". */
export function visibleRecords(
  model: DataModel,
  forms: Form[],
  user: User,
  given?: Asking['given'],
): Sql | undefined {
  const limits = forms.map((form) => form.limits.records.get(model.code))
  return anyOf(limits, recordFields(model), user, given)
}

/**
 * The records among which somebody goes from one to the next in a form. Where other forms have the same model and nothing in
 * this one says which records are its own, they are those of the lists that open it.
 */
export function recordsInTurn(
  model: DataModel,
  form: Form,
  { db, user }: Caller,
  given: Asking['given'],
): Sql | undefined {
  const own = visibleRecords(model, [form], user, given)
  const isAlone = formsWithModel(db, model.code).filter(isInUse).length < 2
  if (isAlone || form.limits.records.get(model.code)?.condition) return own
  const pages = [...formsOf(db).values()].filter(
    (page) => isInUse(page) && mayUse(user, page.rights) && page.uses.opened.has(form.id),
  )
  const listed = pages.flatMap((page) =>
    page.lists.flatMap((name) => {
      const list = companyOf(db).lists.get(name)
      const rows = list?.model === model ? rowsOnPage(list, page, user) : undefined
      return rows
        ? { ...rows, text: `exists (select 1 from ${rows.text} and m.keyid = ${tableOf(model)}.keyid)` }
        : []
    }),
  )
  const turns = [own ?? [], listed.length ? joined(listed, 'or') : []].flat()
  return turns.length ? joined(turns, 'and') : undefined
}

/** The rows "m" that a page shows of a list, as what follows "from"; nothing where its condition can't be read. */
const rowsOnPage = (source: Source, page: Form, user: User): Sql | undefined =>
  unlessFault(() => {
    const { name, condition, fields } = source
    const rows = bindParameters(source, user)
    const shown = [whereOf([condition], fields), limitSql(page.limits.lists.get(name) ?? {}, fields, user)]
    const { text, values } = joined(shown, 'and')
    return { text: `${rows.text} m where ${text}`, values: [...rows.values, ...values] }
  })

/** What one of the limits lets through; nothing when one of them is none. */
function anyOf(
  limits: (Limit | undefined)[],
  fields: Fields,
  user: User,
  given?: Record<string, unknown>,
): Sql | undefined {
  const parts = limits.map((limit) => limit && limitSql(limit, fields, user, given))
  const whole = parts.filter((part) => part !== undefined)
  if (whole.length < parts.length) return undefined
  return {
    text: `(${whole.map(({ text }) => `(${text})`).join(' or ') || '0'})`,
    values: whole.flatMap(({ values }) => values),
  }
}

/** Whether a stored record is among those that the forms show; one that is not stored is. */
function isVisible(
  model: DataModel,
  key: string,
  { db, user }: Caller,
  forms: Form[],
  given?: Asking['given'],
): boolean {
  const visible = key ? visibleRecords(model, forms, user, given) : undefined
  if (!visible) return true
  const stored = `select 1 from ${tableOf(model)} where keyid = ?`
  return db.has(`${stored} and ${visible.text}`, key, ...visible.values) || !db.has(stored, key)
}

/** The data model, for those who may use its records. A named record must be one that they see. */
export function allowedModel(
  code: string,
  caller: Caller,
  button?: string,
  key = '',
  asking?: string,
): DataModel {
  const model = findModel(caller.db, code)
  const forms = openingForms(code, caller, key)
  if (!forms.length) ownForms(code, caller).forEach(checkInUse)
  checkShownIn(forms, model, key, caller)
  if (button) checkButton(button, model, key, caller, asking)
  return model
}

function checkShownIn(forms: Form[], model: DataModel, key: string, caller: Caller): void {
  if (!forms.length) refuse(say`没有处理${model.title}的权限`)
  if (!isVisible(model, key, caller, forms)) refuse(say`没有处理这张${model.title}的权限`)
}

/** Whether a form is about a record, whoever opens it. A new one is about what is made in the form that asks. */
function isAbout(form: Form, model: DataModel, key: string, db: Db, asking: string): boolean {
  const rows = fixedRows(form.limits.records.get(model.code), recordFields(model))
  if (!rows) return true
  if (!key) return form.id === asking
  return db.has(`select 1 from ${tableOf(model)} where keyid = ? and ${rows.text}`, key, ...rows.values)
}

/** Where no form about the record restricts the button, it is everybody's. */
export function checkButton(
  button: string,
  model: DataModel,
  key: string,
  caller: Caller,
  asking = '',
): void {
  const { db, user } = caller
  const restricting = formsWithModel(db, model.code).filter(
    (form) => isRestricted(form, button) && isAbout(form, model, key, db, asking),
  )
  const giving = inUseFirst(restricting).filter(
    (form) => mayUse(user, form.rights) && mayPress(form, button, db, user),
  )
  if (!restricting.length) return
  // Whoever may use it for their own records may not do so for those that a form shows them without it.
  const open = openingForms(model.code, caller, key).filter((form) => !isRestricted(form, button))
  checkShownIn(giving.length ? [...giving, ...open] : [], model, key, caller)
}

/** The data model, also for designers: they draw flows about models whose records they don't use themselves. */
export function namedModel(code: string, caller: Caller): DataModel {
  return mayUse(caller.user, 'designer') ? findModel(caller.db, code) : allowedModel(code, caller)
}

/** Whether the caller may read what belongs to this record, or open it in the form that asks: a task on it is enough. */
export function mayRead(code: string, key: string, caller: Caller, asking?: Asking): boolean {
  if (hasTask(caller.db, caller.user, { model: code, key })) return true
  const forms = asking
    ? openingForms(code, caller, key).filter((form) => form === asking.form)
    : readingForms(code, caller)
  return forms.length > 0 && isVisible(findModel(caller.db, code), key, caller, forms, asking?.given)
}

/** All records of a model that the caller may read, as a selection of their keys. */
export function readableRecords(model: DataModel, caller: Caller): Sql {
  const forms = readingForms(model.code, caller)
  const seen = forms.length ? visibleRecords(model, forms, caller.user) : { text: '0', values: [] }
  if (!seen) return { text: `select keyid from ${tableOf(model)}`, values: [] }
  const tasks = taskRecords(caller.user, model.code)
  return {
    text: `select keyid from ${tableOf(model)} where ${seen.text} or keyid in (${tasks.text})`,
    values: [...seen.values, ...tasks.values],
  }
}

/** The data model, for those who may read this record, in the form that asks for it if one does. */
export function allowedRecord(code: string, key: string, caller: Caller, asking?: Asking): DataModel {
  if (mayRead(code, key, caller, asking)) return findModel(caller.db, code)
  if (asking) checkInUse(asking.form)
  const { title } = allowedModel(code, caller, undefined, key)
  return refuse(say`这个窗口不显示这张${title}`)
}

/** Lists are for those who may open a form that shows them. A task shows no other records of its own kind. */
const formsWithList = (name: string, caller: Caller): Form[] =>
  [...formsOf(caller.db).values()].filter(
    (form) =>
      form.lists.includes(name) &&
      (mayUse(caller.user, form.rights) ||
        (!listsOwnRecords(caller.db, form, name) && mayOpen(form, caller))),
  )

/** The forms by which somebody may use a list, suspended ones too. */
export function formsShowing(name: string, caller: Caller): Form[] {
  const showing = formsWithList(name, caller)
  if (showing.length) return showing
  return caller.user.code ? refuse('没有查看这个列表的权限') : refuseStranger()
}

/** Which rows of a list its forms show, of all in use or of the one that asks: nothing for all rows. */
export function allowedList(
  name: string,
  caller: Caller,
  { formid = '', given = {} }: { formid?: string; given?: Record<string, unknown> } = {},
): Sql | undefined {
  const showing = formsShowing(name, caller)
  const asking = showing.filter(({ id }) => id === formid)
  const inUse = asking.length ? asking.filter((form) => isServed(form, caller)) : showing.filter(isInUse)
  if (!inUse.length) showing.forEach(checkInUse)
  return visibleRows(name, inUse, caller, given)
}

function visibleRows(name: string, forms: Form[], { db, user }: Caller, given?: Asking['given']) {
  const limits = forms.map((form) => form.limits.lists.get(name))
  return anyOf(limits, companyOf(db).lists.get(name)?.fields ?? new Map(), user, given)
}

/** Which rows of a list somebody gets to see, in whichever form: nothing for all rows. */
export const listedRows = (name: string, caller: Caller): Sql | undefined =>
  visibleRows(name, formsWithList(name, caller).filter(isInUse), caller)

function listsOwnRecords(db: Db, form: Form, list: string): boolean {
  const origins = companyOf(db).lists.get(list)?.origins ?? []
  return origins.some(({ code }) => form.models.includes(code))
}
