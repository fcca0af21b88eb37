import { readNumber } from '../../common/read-number'
import { momentsIn } from '../company/where'
import { kindOf, type Column } from './columns'
import { writtenOtherwise, type ColumnOf } from './compared-texts'
import { areStampedDays, isCountedDay, isWord, isWritten, isWrittenDay, meaningOf, type Use } from './meaning'
import type { Statement } from './names'

/** What a column of texts is read as. */
export interface Reading {
  type: 'number' | 'date'
  /** Words among its values stay, which are left out otherwise, and told. */
  keepsWords: boolean
  /** Sheets keep their days as numbers: "46085" is 2026-03-04. */
  countsDays: boolean
}

/** What stands before a place that only days make sense for: "julianday ( min (". */
const datesAlone = /\b(date|datetime|julianday|strftime|unixepoch) \([^)]*$/i
export const takesDays = (tokens: readonly string[], place: number) =>
  datesAlone.test(tokens.slice(Math.max(0, place - 9), place).join(' '))
/** "20260301" has no sixth to tenth letter that anybody would want. */
const storedParts = /^substr(ing)?\(\),(1,(7|10)|6(,[25])?|9(,2)?)\)/
const percent = /%\s*$/
/** Places of no year, month or day in stored days: whoever asks for them has seen "2026/3/1". */
const otherParts =
  /^(length\(\)|substr(ing)?\(\)(,'[^']*'\))?,(?!'|(1,(4|7|10)|6(,[25])?|9(,2)?|-2|-5(,2)?)\)))/
/** As in "instr(day, '/')", but not in "replace(day, '/', '-')". */
const signsOfDay = /^(,'[/年月日]'(?!,'-')|(not)?like'%.*[/年月])/i

/** A day, a month or a year, also as the beginning of days: "2026-02%". */
const namesDays = (constant: unknown) =>
  typeof constant === 'string' &&
  readNumber(constant) === undefined &&
  momentsIn(constant.replaceAll('%', '')) !== undefined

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
    if (type === 'text') readings.delete(column)
    else
      readings.set(column, {
        type,
        keepsWords: texts.some((text) => words.includes(text)),
        countsDays: type === 'date' && texts.some(isCountedDay),
      })
  }
  for (const column of columns.keys()) read(column, uses.get(column))
  // They make one column: a union has texts behind all numbers, and "except" finds none among them.
  for (const group of statement.united) {
    const types = group.map(([, column]) => kindOf({ ...column, ...readings.get(column) }))
    const texts = group.flatMap(([, column]) => columns.get(column) ?? [])
    for (const [, column] of group.filter(([, column]) => columns.has(column)))
      if (types.includes('date')) read(column, { ...uses.get(column), isDay: true })
      else if (types.includes('number')) read(column, { ...uses.get(column), isCompared: true }, texts)
  }
  return readings
}

/** The places around a column in "r.paid - b.due - 1". */
function beyondMinus(tokens: readonly string[], at: number): number[] {
  const before = tokens[at - 1] === '.' ? at - 3 : at - 1
  return [
    ...(tokens[before] === '-' ? [before - 1] : []),
    ...(tokens[at + 1] === '-' ? [tokens[at + 3] === '.' ? at + 4 : at + 2] : []),
  ]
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
    const after = tokens.slice(at + 1, at + 12).join('')
    const others = places.filter((place) => place !== at).flatMap(columnsAt)
    const subtracted = beyondMinus(tokens, at).flatMap(columnsAt)
    for (const [, column] of named) {
      const texts = columns.get(column) ?? []
      /** "3.00" beside "3". */
      const isOtherwise = ([, other]: ColumnOf) =>
        writtenOtherwise(texts, columns.get(other) ?? [], (text) => readNumber(text) ?? text).length > 0
      const isTakenApart =
        texts.filter((text) => percent.test(text)).length * 2 > texts.filter(isWritten).length
          ? /^(cast|replace|r?trim|substr)\(\)$/.test(made) || /^(\+0(?!\.)|when')/i.test(after)
          : dated.has(column)
            ? signsOfDay.test(after) || otherParts.test(made + after)
            : /^(not)?like'.*[(,¥￥]/i.test(after)
      add(column, {
        isCounted,
        isCompared:
          constants.some((each) => typeof each === 'number') ||
          others.some(isOtherwise) ||
          /^when\d/i.test(after) ||
          (/^(cast|integer)\(\)$/.test(made) && !/^as(text|(var)?char)/i.test(after)),
        isRanged: isOrder && made !== 'order',
        isQuoted: places.some((place) => tokens[place]?.startsWith("'")),
        isSorted,
        isDay:
          takesDays(tokens, at) ||
          storedParts.test(made + after) ||
          constants.some(namesDays) ||
          others.some(holdsDay) ||
          subtracted.some(
            (each) => holdsDay(each) || [texts, columns.get(each[1]) ?? []].every(areStampedDays),
          ),
        isTakenApart,
      })
    }
  }
  return uses
}
