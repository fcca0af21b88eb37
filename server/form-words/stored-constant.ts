import type { Condition } from '../../common/condition/parse'
import { literal, withoutBrackets } from '../../common/condition/print'
import type { Test } from '../../common/condition/tests'
import { say, typed } from '../../common/sentence'
import { shortened } from '../../common/shortened'
import { whereOf, type Fields } from '../company/where'
import type { Sql } from '../core/database'
import type { Lookups } from '../core/lookups'
import { refuse } from '../core/operation'
import type { HeldColumn, HeldValues } from './held-values'
import { laterNames } from './naming-columns'

const columns = ['code', 'name', 'other'] as const
const heldFields: Fields = new Map(columns.map((name) => [name, { name, title: name, type: 'text' }]))

/** The values whose code, name or other text meets a comparison. */
function heldWhere(
  { rows }: HeldValues,
  within: readonly HeldColumn[],
  comparison: '=' | 'like',
  value: string,
): Sql {
  const parts = within.map((field): Condition => ({ kind: 'compare', field, comparison, value }))
  const where = whereOf([{ kind: 'or', parts }], heldFields)
  return { text: `${rows.text} where ${where.text}`, values: [...rows.values, ...where.values] }
}

const codesIn = (db: Lookups, { text, values }: Sql): string[] =>
  db.list(`select distinct code || '' as code from ${text}`, ...values)

/**
 * All that records hold for a value that somebody means: "stock" for "补充库存". A code that is written as it is stored means
 * only itself, and a name that nobody has any more whoever had it.
 */
function storedConstants(db: Lookups, held: HeldValues, value: string): string[] {
  const codesFor = (text: string) => codesIn(db, heldWhere(held, columns, '=', text))
  const codes = codesFor(value)
  if (codes.length) return codes.includes(value) ? [value] : codes
  return laterNames(db, value).flatMap(codesFor)
}

/** What records hold for a text that is none of the codes: those of the choices which people know by this name. */
export function codesMeant(db: Lookups, held: HeldValues, comparison: '=' | 'like', text: string): string[] {
  const codesBy = (within: readonly HeldColumn[]) => codesIn(db, heldWhere(held, within, comparison, text))
  return codesBy(['code']).length ? [] : codesBy(['name', 'other'])
}

/** Whether a field can hold what somebody means. */
export const holdsValue = (db: Lookups, held: HeldValues, value: string): boolean =>
  storedConstants(db, held, value).length > 0

/** What people call a code today: forms may differ. */
export const namesOf = (db: Lookups, { rows }: HeldValues, code: string): string[] =>
  db.list(`select distinct name from ${rows.text} where code || '' = ?`, ...rows.values, code)

/** Whoever picks a choice to look for reads its name, while its code goes into the pattern. */
function named(db: Lookups, { rows }: HeldValues, code: string): string {
  const name = db.value(
    `select name from ${rows.text} where code || '' = ? limit 1`,
    ...rows.values,
    withoutBrackets(code),
  )
  return name === undefined ? code : literal(name)
}

/** A record may call by its name what conditions know by its code: what it gives is looked for in either. */
export const shownEverywhere = (held: HeldValues): HeldValues => ({
  ...held,
  shown: [...held.shown, ...columns],
})

/** Where a part of a text is looked for: in what forms show, one column after the other. */
function placesOf(db: Lookups, held: HeldValues, pattern: string): Sql[] {
  const places = held.shown.map((column) => heldWhere(held, [column], 'like', pattern))
  if (held.shown[0] !== 'name') return places
  const [, part] = /^%(.*)%$/s.exec(pattern) ?? []
  // Codes tell by their beginnings and ends which of them belong together.
  const shown =
    part === undefined
      ? heldWhere(held, ['name', 'code'], 'like', pattern)
      : heldWhere(held, ['name'], 'like', `%${named(db, held, part)}%`)
  return [shown, ...places.slice(1)]
}

/** Whether any of the values has this part. */
export const holdsPart = (db: Lookups, held: HeldValues, pattern: string): boolean =>
  placesOf(db, held, pattern).some(({ text, values }) => db.has(`select 1 from ${text} limit 1`, ...values))

/** All that records hold for a part of a text. */
function storedLike(db: Lookups, held: HeldValues, pattern: string): string[] {
  for (const place of placesOf(db, held, pattern)) {
    const codes = codesIn(db, place)
    if (codes.length) return codes
  }
  return []
}

/** The one that is meant; several are joined by ",". Nothing when the field can't hold it. */
export function storedConstant(db: Lookups, held: HeldValues, text: string): string | undefined {
  const [code, ...others] = storedConstants(db, held, text)
  // Two people may have one name: then only their codes tell them apart.
  if (others.length) refuse(say`有多个“${typed(shortened(text))}”，请填写编码`)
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
  const part = oneOf(db, held, field, [test.value])
  return test.comparison === '=' ? part : { kind: 'not', part }
}

function oneOf(db: Lookups, held: HeldValues, field: string, texts: string[]): Condition {
  const meant = texts.map((text) => valuesIn(db, held, text))
  if (!held.isMany) return { kind: 'in', field, values: meant.flat(2) }
  const parts = meant.map((all): Condition => ({
    kind: 'and',
    parts: all.map((values) => ({ kind: 'in', field, values })),
  }))
  return { kind: 'or', parts }
}

/**
 * What records hold for a text, of each list one: whoever has one of several equal names is meant as well as the others.
 * Several values, joined by ",", are all meant where a field holds several, and elsewhere one of them.
 */
function valuesIn(db: Lookups, held: HeldValues, text: string): string[][] {
  const whole = storedConstants(db, held, text)
  if (whole.length) return [whole]
  const parts = text.split(',').map((value) => ({ value, codes: storedConstants(db, held, value) }))
  if (held.isMany) return parts.map(({ value, codes }) => (codes.length ? codes : [value]))
  // Where anything may be typed, a text can have a "," of its own.
  const isSeveral = held.isClosed || parts.every(({ codes }) => codes.length)
  return [[text, ...(isSeveral ? parts.flatMap(({ codes }) => codes) : [])]]
}

/** The test for a part of what forms show. */
function partTest(db: Lookups, held: HeldValues, test: Comparing): Condition {
  // What is shown as it is stored needs no list, unless it stands among others.
  if (held.shown.join() === 'code' && !held.isMany) return test
  const { field, value } = test
  const shown = storedLike(db, held, value)
  const coded = codesIn(db, heldWhere(held, ['code'], 'like', value))
  // Flows that were published before may look for a part of a code that no form shows.
  const meant = shown.length ? shown : coded
  const isHidden: Condition = { kind: 'in', field, values: coded.filter((code) => !meant.includes(code)) }
  const isTyped: Condition = { kind: 'and', parts: [test, { kind: 'not', part: isHidden }] }
  return { kind: 'or', parts: [{ kind: 'in', field, values: meant }, isTyped] }
}
