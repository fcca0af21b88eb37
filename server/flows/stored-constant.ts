import type { Condition } from '../../common/condition/parse'
import { literal } from '../../common/condition/print'
import type { Test } from '../../common/condition/tests'
import { shortened } from '../../common/shortened'
import { whereOf, type Fields } from '../company/where'
import { refuse } from '../core/operation'
import type { HeldColumn, HeldValues } from './held-values'
import type { Lookups } from './lookups'

const columns = ['code', 'name', 'other'] as const
const heldFields: Fields = new Map(columns.map((name) => [name, { name, title: name, type: 'text' }]))

/** What is stored of the values whose code, name or other text meets a comparison. */
function heldWhere(
  db: Lookups,
  { rows }: HeldValues,
  within: readonly HeldColumn[],
  comparison: '=' | 'like',
  value: string,
): string[] {
  const parts = within.map((field): Condition => ({ kind: 'compare', field, comparison, value }))
  const where = whereOf([{ kind: 'or', parts }], heldFields)
  const found = db.all<{ code: string }>(
    `select distinct code || '' as code from ${rows.text} where ${where.text}`,
    ...rows.values,
    ...where.values,
  )
  return found.map(({ code }) => code)
}

/**
 * All that records hold for a value that somebody means: "stock" for "补充库存". A code that is written as it is stored means
 * only itself.
 */
function storedConstants(db: Lookups, held: HeldValues, value: string): string[] {
  const codes = heldWhere(db, held, columns, '=', value)
  return codes.includes(value) ? [value] : codes
}

/** What a record's value stands for in a part of a text: the code for a name where codes are shown. */
export function storedPart(db: Lookups, held: HeldValues | undefined, value: string): string {
  if (held?.shown[0] !== 'code') return value
  const [code = value, ...others] = storedConstants(db, held, value)
  return others.length ? value : code
}

/** Whoever picks a choice to look for reads its name, while its code goes into the pattern. */
function named(db: Lookups, { rows }: HeldValues, pattern: string): string {
  const [, before = '', code = '', after = ''] = /^(%?)(.*?)(%?)$/s.exec(pattern) ?? []
  const known = db.one<{ name: string }>(
    `select name from ${rows.text} where code || '' = ?`,
    ...rows.values,
    code,
  )
  return known ? before + literal(known.name) + after : pattern
}

/** All that records hold for a part of a text, which is looked for in what forms show. */
export function storedLike(db: Lookups, held: HeldValues, pattern: string): string[] {
  const meant = held.shown[0] === 'name' ? named(db, held, pattern) : pattern
  for (const column of held.shown) {
    const codes = heldWhere(db, held, [column], 'like', meant)
    if (codes.length) return codes
  }
  return []
}

/** The one that is meant; several are joined by ",". Nothing when the field can't hold it. */
export function storedConstant(db: Lookups, held: HeldValues, text: string): string | undefined {
  const [code, ...others] = storedConstants(db, held, text)
  // Two people may have one name: then only their codes tell them apart.
  if (others.length) refuse(`有多个“${shortened(text)}”，请填写编码`)
  if (code !== undefined || !text.includes(',')) return code
  const codes = text.split(',').map((part) => storedConstant(db, held, part))
  return codes.includes(undefined) ? undefined : codes.join()
}

type Comparing = Extract<Test, { kind: 'compare' }>

/** The test by what records hold. */
export function storedTest(db: Lookups, held: HeldValues | undefined, test: Test): Condition {
  if (!held) return test
  const { kind, field } = test
  if (kind === 'in') return oneOf(db, held, field, test.values)
  if (kind !== 'compare' || /^[<>]/.test(test.comparison) || !test.value) return test
  if (test.comparison === 'like') return partTest(db, held, test)
  const part = equalTest(db, held, test)
  return test.comparison === '=' ? part : { kind: 'not', part }
}

/** Whoever has one of several equal names is meant as well as the others. */
const oneOf = (db: Lookups, held: HeldValues, field: string, values: string[]): Condition => ({
  kind: 'in',
  field,
  values: values.flatMap((value) => {
    const codes = storedConstants(db, held, value)
    return codes.length ? codes : [value]
  }),
})

/** Several choices are all meant, in whichever order somebody made them. */
function equalTest(db: Lookups, held: HeldValues, { field, value }: Comparing): Condition {
  const isOne = !held.isMany || !value.includes(',') || storedConstants(db, held, value).length
  if (isOne) return oneOf(db, held, field, [value])
  return { kind: 'and', parts: value.split(',').map((each) => oneOf(db, held, field, [each])) }
}

/** The test for a part of what forms show. */
function partTest(db: Lookups, held: HeldValues, test: Comparing): Condition {
  // What is shown as it is stored needs no list.
  if (held.shown.join() === 'code') return test
  const { field, value } = test
  const meant = storedLike(db, held, value)
  // Flows that were published before may look for a part of a code that no form shows.
  if (!meant.length && held.isClosed) return test
  const hidden = heldWhere(db, held, ['code'], 'like', value).filter((code) => !meant.includes(code))
  const isHidden: Condition = { kind: 'in', field, values: hidden }
  const isTyped: Condition = { kind: 'and', parts: [test, { kind: 'not', part: isHidden }] }
  return { kind: 'or', parts: [{ kind: 'in', field, values: meant }, isTyped] }
}
