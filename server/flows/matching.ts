import { isBlank } from '../../common/blank'
import { userMacros } from '../../common/condition/macros'
import { personFields } from '../../common/flow/approval'
import { ConditionFault, type Condition } from '../../common/condition/parse'
import { RowsFault } from '../../common/flow/conditions'
import { bodyTableOf, tableOf, type DataModel } from '../company/model'
import { whereOf, type Fields } from '../company/where'
import type { Db, SqlValue } from '../core/database'
import { refuse, Refused } from '../core/operation'
import type { RecordCondition } from './conditions'

/** What "{field}" and "@@macro" stand for in a flow's conditions. */
export type FlowValues = ReadonlyMap<string, SqlValue>

const placeholder = /\{(\w+)\}|@@\w+/g
export const holdsPlaceholder = (text: string): boolean => text.search(placeholder) >= 0

/** The condition with what its constants stand for. */
function filledCondition(condition: Condition, values: FlowValues): Condition {
  return withConstants(condition, (constant) =>
    constant.replace(placeholder, (name, field?: string) => {
      if (!values.has(field ?? name)) refuse(`流程条件中的[${name}]无法识别`)
      return String(values.get(field ?? name) ?? '')
    }),
  )
}

function withConstants(condition: Condition, text: (constant: string) => string): Condition {
  switch (condition.kind) {
    case 'and':
    case 'or':
      return { ...condition, parts: condition.parts.map((part) => withConstants(part, text)) }
    case 'not':
      return { ...condition, part: withConstants(condition.part, text) }
    case 'compare':
      return { ...condition, value: text(condition.value) }
    case 'between':
      return { ...condition, from: text(condition.from), to: text(condition.to) }
    case 'in':
      return { ...condition, values: condition.values.map(text) }
    default:
      return condition
  }
}

export function fieldsOf(model: DataModel, body: string): Fields | undefined {
  const owner = body ? model.bodies?.find(({ name }) => name === body) : model
  return owner && new Map(owner.fields.map((field) => [field.name, field]))
}

export function recordMeets(
  db: Db,
  model: DataModel,
  key: string,
  { mode, tests }: RecordCondition,
  values: FlowValues,
): boolean {
  const meets = ({ body, condition }: RecordCondition['tests'][number]): boolean => {
    const fields = fieldsOf(model, body) ?? refuse(`流程条件中的表体[${body}]不存在`)
    const where = whereOf([filledCondition(condition, values)], fields)
    if (!body) {
      const sql = `select 1 from ${tableOf(model)} where keyid = ? and ${where.text}`
      return db.one(sql, key, ...where.values) !== undefined
    }
    const { met = 0, rows = 0 } =
      db.one<{ met: number; rows: number }>(
        `select count(*) as rows, total(${where.text}) as met from ${bodyTableOf({ name: body })} where headid = ?`,
        ...where.values,
        key,
      ) ?? {}
    return mode === 'one' ? met > 0 : met === rows
  }
  return !tests.length || (mode === 'one' ? tests.some(meets) : tests.every(meets))
}

const textFields = (names: readonly string[]): Fields =>
  new Map(names.map((name) => [name, { name, title: name, type: 'text' }]))

const aboutPeople = textFields(personFields.map(({ code }) => code))
const aboutDepartments = textFields(['cdepcode', 'cdepname', 'ccorpcode'])

export function peopleWho(db: Db, condition: Condition, values: FlowValues): string[] {
  const where = whereOf([filledCondition(condition, values)], aboutPeople)
  return db
    .all<{ copercode: string }>(
      `select copercode from (
         select p.code as copercode, p.name as copername, d.code as cdepcode, d.company as ccorpcode,
           p.position as cposition
         from people p join departments d on d.code = p.department
       ) where ${where.text} order by copercode`,
      ...where.values,
    )
    .map((person) => person.copercode)
}

export function departmentMeets(db: Db, code: string, condition: Condition, values: FlowValues): boolean {
  const where = whereOf([filledCondition(condition, values)], aboutDepartments)
  const departments = 'select code as cdepcode, name as cdepname, company as ccorpcode from departments'
  return (
    db.one(`select 1 from (${departments}) where cdepcode = ? and ${where.text}`, code, ...where.values) !==
    undefined
  )
}

export type Subject = 'people' | 'departments' | Fields

/** Refuses a condition that can't be used when a record of this model is on its way. */
export function checkCondition(condition: Condition, subject: Subject, model: DataModel): void {
  const known = new Set([...userMacros.map(({ code }) => code), ...model.fields.map(({ name }) => name)])
  const fields = subject === 'people' ? aboutPeople : subject === 'departments' ? aboutDepartments : subject
  withConstants(condition, (constant) => {
    for (const [name, field] of constant.matchAll(placeholder)) {
      if (!known.has(field ?? name)) refuse(`[${name}]无法识别`)
    }
    return constant
  })
  whereOf([withoutPlaceholders(condition)], fields)
}

/** Runs what reads a condition, and tells why it can't be read. */
export function faultIn(read: () => unknown): string | undefined {
  try {
    read()
    return undefined
  } catch (error) {
    if (error instanceof ConditionFault || error instanceof RowsFault || error instanceof Refused) {
      return error.message
    }
    throw error
  }
}

/** What a placeholder stands for is known with the record alone: of its comparison the field can be tried. */
function withoutPlaceholders(condition: Condition): Condition {
  switch (condition.kind) {
    case 'and':
    case 'or':
      return { ...condition, parts: condition.parts.map(withoutPlaceholders) }
    case 'not':
      return { ...condition, part: withoutPlaceholders(condition.part) }
    case 'compare':
    case 'between':
    case 'in': {
      const isOpen = holdsPlaceholder(JSON.stringify(condition))
      return isOpen ? { kind: 'null', field: condition.field } : condition
    }
    default:
      return condition
  }
}

/** The first field that the step requires and the record lacks, as people know it. */
export function missingField(
  db: Db,
  model: DataModel,
  key: string,
  required: { FieldName: string; IsHead?: string; ViewName?: string }[],
): string | undefined {
  const head = db.one(`select * from ${tableOf(model)} where keyid = ?`, key) ?? {}
  for (const { FieldName: name, IsHead, ViewName: body = '' } of required) {
    const isHead = IsHead === '是' || !body
    const field = fieldsOf(model, isHead ? '' : body)?.get(name)
    if (!field) continue
    const rows = isHead
      ? [head]
      : db.all(`select "${name}" from ${bodyTableOf({ name: body })} where headid = ?`, key)
    if (rows.some((row) => isBlank(row[name]))) return field.title
  }
  return undefined
}
