import type { Condition } from '../../common/condition/parse'
import type { Test } from '../../common/condition/tests'
import { shortened } from '../../common/shortened'
import { whereOf, type Fields } from '../company/where'
import { refuse } from '../core/operation'
import type { HeldValues } from './held-values'
import type { Lookups } from './lookups'

const columns = ['code', 'name', 'other']
const heldFields: Fields = new Map(columns.map((name) => [name, { name, title: name, type: 'text' }]))

/**
 * All that records hold for a value that somebody means: "stock" for "补充库存", or with "%" for a part of it. A code that is
 * written as it is stored means only itself.
 */
export function storedConstants(
  db: Lookups,
  { rows }: HeldValues,
  value: string,
  comparison: '=' | 'like',
): string[] {
  const parts = columns.map((field): Condition => ({ kind: 'compare', field, comparison, value }))
  const where = whereOf([{ kind: 'or', parts }], heldFields)
  const found = db.all<{ code: string }>(
    `select distinct code || '' as code from ${rows.text} where ${where.text}`,
    ...rows.values,
    ...where.values,
  )
  const codes = found.map(({ code }) => code)
  return comparison === '=' && codes.includes(value) ? [value] : codes
}

/** The one that is meant; several are joined by ",". Nothing when the field can't hold it. */
export function storedConstant(db: Lookups, held: HeldValues, text: string): string | undefined {
  const [code, ...others] = storedConstants(db, held, text, '=')
  // Two people may have one name: then only their codes tell them apart.
  if (others.length) refuse(`有多个“${shortened(text)}”，请填写编码`)
  if (code !== undefined || !text.includes(',')) return code
  const codes = text.split(',').map((part) => storedConstant(db, held, part))
  return codes.includes(undefined) ? undefined : codes.join()
}

/** The test by what records hold. Whoever has one of several equal names is meant as well as the others. */
export function storedTest(db: Lookups, held: HeldValues | undefined, test: Test): Condition {
  if (!held) return test
  const { field } = test
  const stored = (value: string) => {
    const codes = storedConstants(db, held, value, '=')
    return codes.length ? codes : [value]
  }
  if (test.kind === 'in') return { ...test, values: test.values.flatMap(stored) }
  if (test.kind !== 'compare' || /^[<>]/.test(test.comparison) || !test.value) return test
  if (test.comparison === 'like') {
    const values = storedConstants(db, held, test.value, 'like')
    return values.length ? { kind: 'or', parts: [test, { kind: 'in', field, values }] } : test
  }
  const part: Condition = { kind: 'in', field, values: stored(test.value) }
  return test.comparison === '=' ? part : { kind: 'not', part }
}
