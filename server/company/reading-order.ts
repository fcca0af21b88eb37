import { quoteText } from '../core/quote-name'
import { isNumber, type ModelField } from './model'
import { holdsText } from './where'

type Choices = NonNullable<ModelField['choices']>

/**
 * What a column is sorted by, so that its values stand as people read them: choices by their names, texts whatever their
 * case. Indexes are made of the same expressions, or the database would not use them.
 */
export function readingOrder(field: ModelField, column: string): string[] {
  const { choices = [], type } = field
  if (choices.length && (holdsText(field) || isNumber(field))) {
    const code = type === 'list' ? `substr(${column}, 1, instr(${column} || ',', ',') - 1)` : column
    return [rankOf(code, ranksOf(choices, isNumber(field))), column]
  }
  return [isReadByLetters(field) ? `${column} collate nocase` : column]
}

/** Keys and numbers that the server gives are in order as they are stored, and have an index already. */
export const isReadByLetters = (field: ModelField): boolean =>
  holdsText(field) && !field.choices?.length && field.numberLength === undefined && field.name !== 'keyid'

/** A code as SQL, and the place of its name among all. */
type Rank = readonly [code: string, place: number]

/** October stands behind September: "9月", "10月". */
const { compare } = new Intl.Collator('zh-CN', { numeric: true })

/** In the order in which the database compares the codes. */
function ranksOf(choices: Choices, areNumbers: boolean): Rank[] {
  const names = new Map(choices.map(({ code, name }) => [code, name]))
  const sorted = [...new Set(names.values())].sort(compare)
  const places = new Map(sorted.map((name, place) => [name, place]))
  const codes = [...names.keys()].filter((code) =>
    areNumbers ? Number.isFinite(Number(code)) : !code.includes('\0'),
  )
  return codes
    .sort((a, b) => (areNumbers ? Number(a) - Number(b) : Buffer.compare(Buffer.from(a), Buffer.from(b))))
    .map((code) => [
      areNumbers ? String(Number(code)) : quoteText(code),
      places.get(names.get(code) ?? '') ?? 0,
    ])
}

/** Halves the choices again and again: there may be hundreds, and a million rows. */
function rankOf(column: string, ranks: readonly Rank[]): string {
  const half = ranks.length >> 1
  const [code, place] = ranks[half] ?? ['null', 0]
  return half
    ? `iif(${column} < ${code}, ${rankOf(column, ranks.slice(0, half))}, ${rankOf(column, ranks.slice(half))})`
    : `iif(${column} = ${code}, ${place}, null)`
}
