import { isDash } from '../../common/blank'
import { isPartOfDay, isTwoDates, readDate } from '../../common/read-date'
import { readNumber } from '../../common/read-number'
import { kindOf, type Column } from './columns'
import { isAccount, isWritten, writtenOtherwise, type ColumnOf } from './compared-texts'
import type { Statement } from './names'

/** What a column of texts is read as. */
export interface Reading {
  type: 'number' | 'date'
  /** Words among its values stay, which are left out otherwise, and told. */
  keepsWords: boolean
  /** Sheets keep their days as numbers: "46085" is 2026-03-04. */
  countsDays: boolean
}

/** What a statement does with a column, wherever that is. */
interface Use {
  isCounted?: boolean
  /** Without taking anything out of it before. */
  isSummed?: boolean
  /** With a number. */
  isCompared?: boolean
  /** By "<", or as one of several in "max(debit, credit)". */
  isRanged?: boolean
  /** By "order by", or by "max()". */
  isSorted?: boolean
  /** Its least or greatest value is asked for. */
  isExtreme?: boolean
  /** Beside a day, or where only days are understood. */
  isDay?: boolean
  /** By the signs in it, as in "instr(day, '/')". */
  isTakenApart?: boolean
}

/** Words stand among numbers and dates for a missing one, such as '待定'. */
export const isWord = (text: unknown) =>
  text !== '' && readNumber(text) === undefined && readDate(String(text)) === undefined

/** What stands before a place that only days make sense for: "julianday ( min (". */
const datesAlone = /\b(date|datetime|julianday|strftime|unixepoch) \([^)]*$/i
export const takesDays = (tokens: readonly string[], place: number) =>
  datesAlone.test(tokens.slice(Math.max(0, place - 9), place).join(' '))
/** "20260301" has no sixth to tenth letter that anybody would want. */
const storedParts = /^substr(ing)?\(\),(1,(7|10)|6(,[25])?|9(,2)?)\)/
const percent = /%\s*$/

/**
 * The columns of texts that are read as numbers or days, as a well-kept database would have them. What they hold decides that,
 * and for plain numerals what the statement does with them.
 */
export function readSheets(statement: Statement, columns: ReadonlyMap<Column, string[]>) {
  const uses = usesIn(statement, columns)
  const words = statement.constants.filter((each) => typeof each === 'string' && isWord(each))
  const readings = new Map<Column, Reading>()
  function read(column: Column, use: Use = {}, texts = columns.get(column) ?? []): void {
    const type = use.isTakenApart ? 'text' : meaningOf(texts, use)
    const isCounted = use.isCounted || use.isRanged || use.isExtreme
    const keepsWords = !isCounted || texts.some((text) => words.includes(text))
    if (type === 'text') readings.delete(column)
    else
      readings.set(column, {
        type,
        keepsWords,
        countsDays: type === 'date' && !use.isCounted && texts.some(isCountedDay),
      })
  }
  for (const column of columns.keys()) read(column, uses.get(column))
  // They make one column: a union has texts behind all numbers, and "except" finds none among them.
  for (const { columns: group, isComputed } of statement.united) {
    const types = group.map(([, column]) => kindOf({ ...column, ...readings.get(column) }))
    const texts = group.flatMap(([, column]) => columns.get(column) ?? [])
    for (const [, column] of group.filter(([, column]) => columns.has(column)))
      if (types.includes('date')) read(column, { ...uses.get(column), isDay: true })
      else if (isComputed || types.includes('number'))
        read(column, { ...uses.get(column), isCompared: true }, texts)
  }
  return readings
}

function usesIn(statement: Statement, columns: ReadonlyMap<Column, string[]>): Map<Column, Use> {
  const { tokens, columnsAt, useAt } = statement
  const uses = new Map<Column, Use>()
  const dated = new Set(
    [...columns].filter(([, texts]) => texts.some(isWrittenDay)).map(([column]) => column),
  )
  const holdsDay = ([, column]: ColumnOf) => kindOf(column) === 'date' || dated.has(column)
  const add = (column: Column, use: Use) => {
    const known = uses.get(column) ?? {}
    for (const [key, value] of Object.entries(use)) if (value) known[key as keyof Use] = true
    uses.set(column, known)
  }
  for (const at of tokens.keys()) {
    const named = columnsAt(at).filter(([, column]) => columns.has(column))
    if (!named.length) continue
    const { made, isCounted, isOrder, places, compared: constants } = useAt(at)
    const isSorted = /^(order|(max|min)\(\))$/.test(made)
    const beside = [tokens[tokens[at - 1] === '.' ? at - 3 : at - 1], tokens[at + 1]]
    const isChoice = made !== 'order' && beside.includes(',')
    const after = tokens.slice(at + 1, at + 12).join('')
    const others = places.filter((place) => place !== at).flatMap(columnsAt)
    for (const [, column] of named) {
      const texts = columns.get(column) ?? []
      /** "3.00" beside "3". */
      const isOtherwise = ([, other]: ColumnOf) =>
        writtenOtherwise(texts, columns.get(other) ?? [], (text) => readNumber(text) ?? text).length > 0
      const isTakenApart = texts.some((text) => percent.test(text))
        ? /^(cast|replace|r?trim|substr)\(\)$/.test(made) || /^(\+0(?!\.)|when')/i.test(after)
        : dated.has(column)
          ? takesSignsOfDay(made, after)
          : /^(not)?like'.*[(,¥￥]/i.test(after)
      add(column, {
        isCounted,
        isSummed: isCounted && !/^(replace|[lr]?trim)\(\)$/.test(made),
        isCompared:
          constants.some((each) => typeof each === 'number') ||
          others.some(isOtherwise) ||
          /^(when\d|as(big)?(int|dec|num|real|float|double))/i.test(after),
        isRanged: isOrder && (!isSorted || isChoice),
        isSorted,
        isExtreme: isSorted && made !== 'order',
        isDay:
          (takesDays(tokens, at) && !beside.includes('||')) ||
          storedParts.test(made + after) ||
          constants.some(isWrittenDay) ||
          others.some(holdsDay),
        isTakenApart,
      })
    }
  }
  return uses
}

export const isWrittenDay = (constant: unknown): constant is string =>
  typeof constant === 'string' && readNumber(constant) === undefined && isDay(constant)

/** From 1954 to 2064. */
const isCountedDay = (text: string) => /^[2-5]\d{4}$/.test(text)

const isDay = (text: string) => readDate(text) !== undefined && !isPartOfDay(text)

/** Places of the year, month and day in stored days. */
const storedPlaces = /^,(1,(4|7|10)|6(,[25])?|9(,2)?|-2|-5(,2)?)\)/

/** Whether a statement looks for signs that only stand in what people write, or for their places there. */
function takesSignsOfDay(made: string, after: string): boolean {
  return (
    /^(instr|length)\(\)$/.test(made) ||
    (/^substr(ing)?\(\)$/.test(made) && !storedPlaces.test(after.replace(/^,'[^']*'\)/, ''))) ||
    // What becomes of "2026/03/01" otherwise than by "replace(day, '/', '-')".
    (made === 'replace()' && /^,'[/年月]','(?!-')/.test(after)) ||
    /^(not)?like'%.*[/年月]/i.test(after)
  )
}

/** What the texts of a column are: amounts, whole days, or texts and codes. */
function meaningOf(all: readonly string[], use: Use): Reading['type'] | 'text' {
  const isAsked = use.isCounted || use.isCompared
  const texts = all.filter(isWritten)
  if (!texts.length) return use.isDay ? 'date' : isAsked ? 'number' : 'text'
  // "3栋" is a name unless somebody counts with it.
  const numbers = texts.filter(
    (text) => readNumber(text) !== undefined && (isAsked || !/[%\p{L}]/u.test(text)),
  )
  // "10-01-05" is a code unless somebody takes it for a day.
  const days = texts.filter((text) =>
    use.isDay
      ? isDay(text) || isTwoDates(text) || (!use.isCounted && isCountedDay(text))
      : isDay(text) && /\d{4}/.test(text),
  )
  const areMost = ({ length }: string[]) => length > texts.length / 2
  if (areMost(days) && !texts.some(isAccount) && (use.isDay || numbers.length < texts.length)) return 'date'
  if (!use.isSummed && !(use.isCounted ? numbers.length : areMost(numbers))) return 'text'
  if (texts.some((text) => /^0\d|^\d+(\.\d+){2}/.test(text))) return 'text'
  // Nobody writes codes like "1,234.50", "¥20" and "-5". "(1)" is the first of several, unless it stands among others.
  const bracketed = numbers.filter((text) => /^\(/.test(text)).length
  const isAmount =
    numbers.some((text) => /[^\d.+()\s]/.test(text)) || (bracketed && bracketed < numbers.length)
  if (use.isCounted || isAmount) return 'number'
  if (areCodes(texts, use.isCompared && use.isRanged)) return 'text'
  const isOrdered = use.isRanged || (use.isSorted && !areInOrder(numbers))
  return isAsked || isOrdered || all.some(isDash) ? 'number' : 'text'
}

/** Whether numbers have the same order letter by letter, while 1000 comes before "999". */
const areInOrder = (texts: string[]) =>
  texts.sort().every((text, at) => Number(texts[at - 1] ?? text) <= Number(text))

/** Accounts have others below them, as 1002 has 100201 and 1002.10. The item 1.10 is another one than 1.1. */
function areCodes(texts: readonly string[], isRanged = false): boolean {
  const known = new Set(texts)
  const numbers = new Set(texts.map(Number))
  const parents = new Set(texts.map((text) => text.slice(0, 4)))
  const areAccounts = texts.every((text) => /^[1-9]\d{3}(\.\d+|((?!00)\d\d)*)$/.test(text))
  return (numbers.size < known.size && !isRanged) || (areAccounts && parents.size < known.size)
}
