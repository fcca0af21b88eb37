import { readDate } from '../../common/read-date'
import { readNumber } from '../../common/read-number'
import type { Column } from './columns'
import {
  areInOrder,
  hasCodes,
  hasItems,
  hasPercents,
  meaningOf,
  meetNumbers,
  type ColumnOf,
} from './compared-texts'
import type { Statement, Use } from './names'

/** What a statement takes the texts of a column for. */
export interface Taken {
  type: 'number' | 'date'
  /** It asks for words that stand among them. */
  hasWords: boolean
  /** It counts with them. Numbers that are only compared or put in order may be codes, and "1002.10" is another one than "1002.1". */
  isCounted: boolean
}

/** Words stand among numbers and dates for a missing one, such as '待定'. */
export const isWord = (text: unknown) =>
  text !== '' && readNumber(text) === undefined && readDate(String(text)) === undefined

const datesAlone = /^(date|datetime|julianday|strftime)\(\)$/
const numberTypes = /^(real|num|dec|int|float|double)/i

const hasNumber = ({ constants }: Use) => constants.some((each) => typeof each === 'number')

/**
 * The columns of texts that a statement takes for numbers or dates: it counts with them, compares them with some, or puts them in
 * an order that texts don't have. Codes and texts that it takes apart itself stay as they are written.
 */
export function takenTexts({ tokens, comparisons, columnsAt, compared, canOrder, useAt }: Statement) {
  const taken = new Map<Column, Taken>()
  const apart = new Set<Column>()
  /** Where columns are compared or ordered as numbers. */
  const numbers = new Set<number>()
  const isText = ([, { type }]: ColumnOf) => type === 'text'

  function take([, column]: ColumnOf, type: Taken['type'], isCounted = false, asksForWords = false): void {
    const known = taken.get(column)
    const hasWords = asksForWords || !!known?.hasWords
    taken.set(column, { type, hasWords, isCounted: isCounted || !!known?.isCounted })
  }

  /** Whether a statement makes numbers of a column there, and counts with them. */
  function countsAt(at: number, { counted }: Use): 'counted' | 'cast' | undefined {
    if (counted) return 'counted'
    if (comparisons.useOf(at, true) !== 'cast()') return undefined
    const type = tokens[tokens.findIndex((each, place) => place > at && /^as$/i.test(each)) + 1] ?? ''
    return numberTypes.test(type) ? 'cast' : undefined
  }

  /** Whether a column is compared or ordered there by the numbers in it, and SQL would do so by its letters. */
  function comparesNumbers(column: ColumnOf, at: number, use: Use): boolean {
    const { constants, start, end, isEnd, isOrder, words } = use
    const areNumbers = constants.every((each) => isWord(each) || readNumber(each) !== undefined)
    if (!areNumbers || words.some((word) => /^(like|glob)$/.test(word))) return false
    if (!isOrder && start === end) return false
    const others = use.places.filter((place) => place !== at).flatMap(columnsAt)
    if (meetNumbers(column, others)) return true
    if (isEnd) return !hasCodes(column, constants)
    return isOrder ? !areInOrder(column, constants) : hasNumber(use) && !hasItems(column)
  }

  const takesSign = (at: number, { made }: Use) =>
    /^(replace|r?trim|substr)\(\)$/.test(made) || tokens.slice(at + 1, at + 3).join('') === '+0'

  for (const at of tokens.keys()) {
    const texts = columnsAt(at).filter(isText)
    if (!texts.length) continue
    const use = useAt(at)
    const counts = countsAt(at, use)
    const isCase = /^case$/i.test(tokens[tokens[at - 1] === '.' ? at - 3 : at - 1] ?? '')
    const wanted = datesAlone.test(use.made) ? 'date' : counts || hasNumber(use) ? 'number' : undefined
    for (const column of texts) {
      const type = meaningOf(column, wanted)
      // "case rate when '13%'" and "replace(rate, '%', '') / 100" mean what is written.
      const isPercent = (counts === 'cast' || takesSign(at, use)) && hasPercents(column)
      if (isCase || isPercent) apart.add(column[1])
      if (type === 'date') {
        if (takesApart(column, use, tokens.slice(at + 1, at + 6).join(''))) apart.add(column[1])
        else if (use.made || use.start < use.end) take(column, type)
      } else if (type && counts) take(column, type, counts === 'counted')
      else if (type && comparesNumbers(column, at, use)) {
        take(column, type)
        if (use.made !== 'order' || canOrder(at)) numbers.add(at)
      }
      const known = taken.get(column[1])
      if (known && use.constants.some(isWord)) take(column, known.type, false, true)
    }
  }
  for (const columns of compared)
    for (const column of columns.filter(isText)) {
      const type = meaningOf(column)
      if (type && (type === 'date' || meetNumbers(column, columns))) take(column, type, true)
    }
  for (const column of apart) taken.delete(column)
  return { taken, numbers }
}

/** Whether a statement looks for the signs between year, month and day, or for their places in the text. */
function takesApart([{ rows = [] }, { name }]: ColumnOf, { made, words }: Use, after: string): boolean {
  const isPlaced = rows.every((row) => /^(\d{4}\D|$)/.test(String(row[name] ?? '')))
  return (
    /^(instr|length)\(\)$/.test(made) ||
    (/^substr(ing)?\(\)$/.test(made) && !(isPlaced && /^,(1,(4|7|10)|6,[25]|9(,2)?)\)/.test(after))) ||
    // What becomes of "2026/03/01" otherwise than by "replace(day, '/', '-')".
    (made === 'replace()' && /^,'\/','(?!-')/.test(after)) ||
    (words.includes('like') && words.some((each) => /^'%.*\//.test(each)))
  )
}
