import type { Condition } from '../../common/condition/parse'
import { shortened } from '../../common/shortened'
import { whereOf, type Fields } from '../company/where'
import type { Db } from '../core/database'
import { refuse } from '../core/operation'
import type { HeldValues } from './held-values'

/**
 * What a record holds for the value that somebody means: "stock" for "补充库存". Several are joined by ",". Nothing when the
 * field can't hold it, or where nobody knows what it holds.
 */
export function storedConstant(db: Db, held: HeldValues | undefined, text: string): string | undefined {
  return held && (codeOf(db, held, text) ?? codesOf(db, held, text))
}

/** Two people may have one name: then only their codes tell them apart. */
function codeOf(db: Db, { rows }: HeldValues, text: string): string | undefined {
  const found = db.all<{ code: string }>(
    `select distinct code || '' as code from ${rows.text} where ? in (code, name, other) order by code = ? desc limit 2`,
    ...rows.values,
    text,
    text,
  )
  const [first, second] = found
  if (first && first.code !== text && second) refuse(`有多个“${shortened(text)}”，请填写编码`)
  return first?.code
}

function codesOf(db: Db, held: HeldValues, text: string): string | undefined {
  const codes = text.includes(',') ? text.split(',').map((part) => codeOf(db, held, part)) : [undefined]
  return codes.includes(undefined) ? undefined : codes.join()
}

const columns = ['code', 'name', 'other']
const heldFields: Fields = new Map(columns.map((name) => [name, { name, title: name, type: 'text' }]))

/** All that a field can hold whose name or code is like this. */
export function constantsLike(db: Db, { rows }: HeldValues, pattern: string): string[] {
  const parts = columns.map((field): Condition => ({
    kind: 'compare',
    field,
    comparison: 'like',
    value: pattern,
  }))
  const where = whereOf([{ kind: 'or', parts }], heldFields)
  return db
    .all<{
      code: string
    }>(
      `select distinct code || '' as code from ${rows.text} where ${where.text}`,
      ...rows.values,
      ...where.values,
    )
    .map(({ code }) => code)
}
