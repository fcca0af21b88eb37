import { isDash, isEmptyText } from '../../common/blank'
import { isPartOfDay, isTwoDates, readDate } from '../../common/read-date'
import { readNumber } from '../../common/read-number'

/** What a statement does with a column, wherever that is. */
export interface Use {
  isCounted?: boolean
  /** With a number. */
  isCompared?: boolean
  /** By "<", or as one of several in "max(debit, credit)". */
  isRanged?: boolean
  /** With a text in quotes, as in "account < '2'". */
  isQuoted?: boolean
  /** By "order by", or by "max()". */
  isSorted?: boolean
  /** Beside a day, or where only days are understood. */
  isDay?: boolean
  /** By the signs in it, as in "instr(day, '/')". */
  isTakenApart?: boolean
}

export const isWritten = (text: string) => !isEmptyText(text) && !isDash(text)

/** Words stand among numbers and dates for a missing one, such as '待定'. */
export const isWord = (text: string) =>
  isWritten(text) && readNumber(text) === undefined && readDate(text) === undefined

/** Accounts have dots as days may have, and would be in years that nobody counts: "2221.01.05". */
export const isAccount = (text: string) => /^(?!19|20)\d{4}(\.\d|$)/.test(text)

export const isWrittenDay = (constant: unknown): constant is string =>
  typeof constant === 'string' && readNumber(constant) === undefined && isDay(constant)

/** From 1954 to 2064. */
export const isCountedDay = (text: string) => /^[2-5]\d{4}$/.test(text)

/** Banks write days as "20260105". */
export const areStampedDays = (texts: readonly string[]) => {
  const written = texts.filter(isWritten)
  return written.length > 0 && written.every((text) => /^(19|20)\d{6}$/.test(text.trim()))
}

const isDay = (text: string) => readDate(text) !== undefined && !isPartOfDay(text)

/** What the texts of a column are: amounts, whole days, or texts and codes. */
export function meaningOf(all: readonly string[], use: Use): 'number' | 'date' | 'text' {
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
  if (!use.isCounted && !areMost(numbers)) return 'text'
  // Nobody writes codes like "1,234.50", "¥20" and "-5". "(1)" may be the first of several.
  if (numbers.some((text) => /[^\d.+()\sE]/.test(text))) return 'number'
  // Programs write 100000 as "1e5" or "1E+05". "1E5" is a part's code.
  if (texts.some((text) => /^0\d|^\d+(\.\d+){2}|^\d+E\d+$/.test(text))) return 'text'
  if (use.isCounted) return 'number'
  if (areCodes(texts, use)) return 'text'
  const isOrdered = use.isRanged || (use.isSorted && !areInOrder(numbers))
  return isAsked || isOrdered || all.some(isDash) ? 'number' : 'text'
}

/** Whether numbers have the same order letter by letter, while 1000 comes before "999". */
const areInOrder = (texts: string[]) =>
  texts.sort().every((text, at) => Number(texts[at - 1] ?? text) <= Number(text))

/** Accounts have four digits, and two more on each level below. */
export const areAccounts = (texts: readonly string[]): boolean =>
  texts.every((text) => /^[1-9]\d{3}(\.\d+|((?!00)\d\d)*)$/.test(text))

/** Phones, cards and barcodes have more digits than whole amounts. */
export const areLong = (texts: readonly string[]): boolean => texts.every((text) => /^\d{8,}$/.test(text))

/** Accounts have others below them, as 1002 has 100201 and 1002.10. The item 1.10 is another one than 1.1. */
function areCodes(texts: readonly string[], { isCompared, isRanged, isQuoted }: Use): boolean {
  const known = new Set(texts)
  const numbers = new Set(texts.map(Number))
  const parents = new Set(texts.map((text) => text.slice(0, 4)))
  // Whole amounts come in all lengths, and nobody puts them in quotes.
  const areRead = !isCompared && (isQuoted || (known.size > 4 && texts.some((text) => text.length > 5)))
  return (
    areLong(texts) ||
    (numbers.size < known.size && !(isCompared && isRanged)) ||
    (areAccounts(texts) && (areRead || parents.size < known.size))
  )
}
