import { isTimeAlone, readDate } from './read-date'
import { mostDigits } from './read-number'
import { shownNumber } from './rounding'

/** What a cell of a workbook holds. Sheets know no time zone: the UTC parts of a date are what the cell shows. */
export type CellContent = string | number | boolean | Date | undefined

/** Stands for the result of a formula that no program has worked out yet: some write files without results. */
export const noResult = '#RESULT?'

/** What a cell shows whose formula has failed, such as a look-up that found nothing. It stands for no value. */
export const isCellError = (content: unknown): boolean =>
  typeof content === 'string' && (content === noResult || cellErrors.test(content.trim()))

const cellErrors = /^#(?:N\/A|DIV\/0!|(?:REF|VALUE|NUM|NULL|SPILL|CALC|FIELD)!|NAME\?)$/

/** Sheets keep 15 digits of a number. A longer one, such as a card's, ends in zeros that nobody has entered. */
export const hasLostDigits = (content: unknown): boolean =>
  typeof content === 'number' && Math.abs(content) >= 10 ** mostDigits

/** Programs report a file as damaged when a cell holds a longer text. */
export const longestCellText = 32_767

const secondsOfDay = 86_400

const dayZero = Date.UTC(1899, 11, 30)
const daysUntil = (date: Date) => (date.getTime() - dayZero) / 1000 / secondsOfDay

/** The date that a day number stands for, in the same form as dates of cells. */
export function dateOfDayNumber(days: number): Date {
  return new Date(dayZero + Math.round(days * secondsOfDay) * 1000)
}

/**
 * Cells for dates take any number for a day: 5.3 for a morning of 1900, and the year 2027 or the month 202705 for days of
 * 1905 and 2454. Where a field can't well mean these, the number that was typed.
 */
export function typedCell(cell: CellContent, pattern = 'yyyy/MM/dd'): CellContent {
  if (!(cell instanceof Date)) return cell
  const number = Number(shownNumber(daysUntil(cell)))
  const isYear = /^y+$/i.test(pattern) && number >= 1900 && number < 2100
  const isMonth = /M$/.test(pattern) && number > 190_000 && number < 210_000
  const isPointed = number > 1 && number < 10_000 && /\.\d\d?$/.test(String(number))
  return isYear || isMonth || isPointed ? number : cell
}

/** Sheets take the days before March 1900 for others. */
export function dayNumberOf(date: Date): number | undefined {
  const days = daysUntil(date)
  return days > 60 ? days : undefined
}

/** "YYYY/MM/DD HH:mm:ss" of a cell's date. Sheets keep a bare time of day on their day 0: that gives "HH:mm:ss". */
export function cellDateText(date: Date): string {
  // Day fractions are not exact: 10:00 may arrive as 09:59:59.999.
  const whole = new Date(Math.round(date.getTime() / 1000) * 1000)
  return whole.toISOString().slice(0, 19).replace('T', ' ').replaceAll('-', '/').replace('1899/12/30 ', '')
}

/** What a cell has to say for a field. */
interface DateField {
  /** The order in which its numbers are written. */
  pattern?: string | undefined
  /** When its column was filled in, if that was last year. */
  writtenOn?: Date | undefined
  hasTime: boolean
}

/** Sheets drop the last zero of a number: 5.2 may have been the 20th of May. Nobody can tell then. */
export const mayLackZero = (cell: CellContent, pattern?: string): boolean =>
  typeof cell === 'number' && /\.\d$/.test(String(cell)) && readDate(`${cell}0`, pattern) !== undefined

/**
 * The local date that a cell means: a text may say it too, and a number as people would type it, such as 20260504 or the
 * year of a field that takes years. Without the format of dates, only a number of five digits counts days (1927 to 2173).
 */
export function dateOfCell(cell: CellContent, { pattern, writtenOn, hasTime }: DateField): Date | undefined {
  const isDay = typeof cell === 'number' && cell >= 10_000 && cell < 100_000
  const isTime = typeof cell === 'number' && cell > 0 && cell < 1 && hasTime
  if (isDay || isTime) return readDate(cellDateText(dateOfDayNumber(cell)))
  if (mayLackZero(cell, pattern)) return undefined
  const text = cell instanceof Date ? cellDateText(cell) : String(cell ?? '')
  // A time alone is one of today, and says nothing of a day.
  return !hasTime && isTimeAlone(text) ? undefined : readDate(text, pattern, writtenOn)
}
