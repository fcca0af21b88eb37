/*
 * Draws thousands of random conditions, writes them as text and lets readCondition and whereOf
 * turn them into SQL, which an in-memory database then tries on each sample value of the type.
 * What isMet works out in plain JavaScript, without that SQL, has to agree. All draws share one
 * seed, so their order decides the cases, and one draw more or less changes those that follow.
 */
import Database from 'libsql'
import { expect, it } from 'vitest'
import { fixedText } from '../../common/rounding'
import { readCondition, whereOf } from './where'

/** The same numbers in each run. */
let seed = 20_270_131
/**
 * Gives 0 to most - 1. The product stays below 2 ** 53 and is therefore exact, and the seed never
 * becomes 0, because the modulus is a prime that divides neither factor.
 */
const upTo = (most: number) => (seed = (seed * 48_271) % 2_147_483_647) % most
const oneOf = <One>(some: readonly One[]): One => some[upTo(some.length)] as One

/** What a query may give for each type. People read no difference between a missing value and an empty one. */
const values = {
  text: [null, '', 'a', 'A', 'Ä', '上海', '0', 'null', "O'Neil", 'a,b', '007', '7'],
  number: [null, 0, 0.1 + 0.2, 1.5 * 0.35, 2140.51, -1.5, 435, 4.35 * 100, 1e9 + 0.25],
  integer: [null, 0, 1, -3, 10 ** 14],
  date: [null, '', '2026-12-31', '2027-01-01', '2028-02-29'],
  datetime: [null, '', '2026-12-31 23:59:59', '2027-01-01 00:00:00', '2027-01-01 08:05:00'],
  list: [null, '', 'r', 'rr', 'r,g', 'g,rr'],
} as const
type Type = keyof typeof values
type Value = (typeof values)[Type][number]

const types = Object.keys(values) as Type[]
const fields = new Map(
  types.map((type) => [type, { name: type, title: '', type, ...(type === 'number' && { precision: 2 }) }]),
)

/** As somebody reads it in a cell and types it; of several choices and of moments sometimes a part. */
function typedText(type: Type, value: Value): string {
  if (type === 'number' && value !== null) return fixedText(Number(value), 2)
  const text = String(value ?? '')
  if (type === 'list') return oneOf(text.split(','))
  return type === 'datetime' && upTo(2) ? text.slice(0, 10) : text
}

const isEmpty = (value: Value) => value === null || value === ''

function isSame(type: Type, value: Value, text: string): boolean {
  if (isEmpty(value) || !text) return isEmpty(value) && !text
  // Whole choices count: 'r' is among 'r,g' but not in 'rr'.
  if (type === 'list') return String(value).split(',').includes(text)
  // A day alone is met by all its moments: '2026-12-31 23:59:59' starts with '2026-12-31'.
  // typedText may cut a moment at random, so only other types are compared through it.
  return type === 'datetime' ? String(value).startsWith(text) : typedText(type, value) === text
}

function isMet(type: Type, value: Value, comparison: string, texts: string[]): boolean {
  const isAmong = texts.some((text) => isSame(type, value, text))
  if (['=', 'in'].includes(comparison)) return isAmong
  // An empty value does differ from 'a', though a plain SQL comparison with null would not find
  // it.
  if (['!=', 'not in'].includes(comparison)) return !isAmong
  if (isEmpty(value)) return false
  const read = (text: string) => (type === 'number' || type === 'integer' ? Number(text) : text)
  const [text = ''] = texts
  const shown = read(type === 'datetime' ? String(value) : typedText(type, value))
  // A day has all its times.
  const [from, to] = [read(text), read(type === 'datetime' ? text.padEnd(19, ' 23:59:59') : text)]
  // For the day '2026-12-31', from is the bare day and to is '2026-12-31 23:59:59', so that last
  // second meets <= and not >. For other types both ends are the same.
  return { '<': shown < from, '<=': shown <= to, '>': shown > to, '>=': shown >= from }[comparison] ?? false
}

it('finds what cells show, whatever is missing or empty', () => {
  const db = new Database(':memory:')
  for (let step = 0; step < 4000; step++) {
    const type = oneOf(types)
    const isOrdered = type !== 'text' && type !== 'list'
    const comparison = oneOf(['=', '!=', 'in', 'not in', ...(isOrdered ? ['<', '<=', '>', '>='] : [])])
    const count = /in$/.test(comparison) ? 1 + upTo(3) : 1
    const texts = Array.from({ length: count }, () => typedText(type, oneOf<Value>(values[type])))
    // Nothing lies before or behind what is empty.
    if (/[<>]/.test(comparison) && !texts[0]) continue
    const quoted = texts.map((text) => `'${text.replaceAll("'", "''")}'`).join()
    const condition = `${type} ${comparison} ${/in$/.test(comparison) ? `(${quoted})` : quoted}`
    const { text, values: bound } = whereOf([readCondition(condition)], fields)
    for (const value of values[type]) {
      // The value is bound first because its ? stands before the condition in the statement.
      const found = db.prepare(`select 1 from (select ? as "${type}") where ${text}`).all([value, ...bound])
      const message = `${JSON.stringify(value)} meets ${condition}`
      expect(found.length > 0, message).toBe(isMet(type, value, comparison, texts))
    }
  }
  db.close()
})
