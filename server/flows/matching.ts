import { ConditionFault, parseCondition } from '../../common/condition/parse'
import type { Db, SqlValue } from '../core/database'
import { refuse, Refused } from '../core/operation'
import { readCondition, whereOf } from '../lists/where'
import { bodyTableOf, tableOf, type DataModel, type ModelField } from '../records/model'
import type { RecordCondition } from './conditions'

type FieldMap = ReadonlyMap<string, ModelField>

function fieldsOf(model: DataModel, body: string): FieldMap | undefined {
  const owner = body ? model.bodies?.find(({ name }) => name === body) : model
  return owner && new Map(owner.fields.map((field) => [field.name, field]))
}

/** Why a condition can't be used, if so. */
export function checkText(model: DataModel, body: string, text: string): string | undefined {
  const fields = fieldsOf(model, body)
  if (!fields) return `没有表体[${body}]`
  try {
    whereOf([parseCondition(text)], fields)
    return undefined
  } catch (error) {
    if (error instanceof ConditionFault || error instanceof Refused) return error.message
    throw error
  }
}

export function recordMeets(db: Db, model: DataModel, key: string, condition: RecordCondition): boolean {
  const meets = ({ body, text }: RecordCondition['parts'][number]): boolean => {
    const fields = fieldsOf(model, body)
    if (!fields) return false
    const where = whereOf([readCondition(text)], fields)
    const from = body
      ? `${bodyTableOf({ name: body })} where headid = ?`
      : `${tableOf(model)} where keyid = ?`
    return db.one(`select 1 from ${from} and ${where.text} limit 1`, key, ...where.values) !== undefined
  }
  const { mode, parts } = condition
  return !parts.length || (mode === 'one' ? parts.some(meets) : parts.every(meets))
}

const personFields: FieldMap = new Map(
  ['copercode', 'copername', 'cdepcode', 'ccorpcode', 'cposition'].map((name) => [
    name,
    { name, title: name, type: 'text' },
  ]),
)

/** The people whom a condition describes; "{field}" and "@@macro" in its values stand for what `values` holds. */
export function peopleWho(db: Db, text: string, values: ReadonlyMap<string, SqlValue>): string[] {
  const filled = text.replace(/'(?:[^']|'')*'/g, (constant) =>
    constant.replace(/\{(\w+)\}|@@\w+/g, (name, field?: string) => {
      if (!values.has(field ?? name)) refuse(`流程条件中的[${name}]无法识别`)
      return String(values.get(field ?? name) ?? '').replaceAll("'", "''")
    }),
  )
  const where = whereOf([readCondition(filled)], personFields)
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
