import { isBlank } from './blank'
import { readDate } from './read-date'

/** What a cell of a workbook holds. Sheets know no time zone: the UTC parts of a date are what the cell shows. */
export type CellContent = string | number | boolean | Date | undefined

/** The plain content of a cell as the workbook library gives it: styled texts, links and formulas are records. */
export function cellContent(value: unknown): CellContent {
  if (isBlank(value)) return undefined
  if (value instanceof Date) return Number.isNaN(value.getTime()) ? undefined : value
  if (typeof value !== 'object') return value as string | number | boolean
  const { richText, text, result, error } = value as {
    richText?: { text?: string }[]
    text?: unknown
    result?: unknown
    error?: string
  }
  return Array.isArray(richText)
    ? richText.map((part) => part.text ?? '').join('')
    : cellContent(text ?? result ?? error)
}

/** What a cell shows whose formula has failed, such as a look-up that found nothing. It stands for no value. */
export const isCellError = (content: unknown): boolean =>
  typeof content === 'string' && cellErrors.test(content.trim())

const cellErrors = /^#(?:N\/A|DIV\/0!|(?:REF|VALUE|NUM|NULL|SPILL|CALC|FIELD)!|NAME\?)$/

/** Programs report a file as damaged when a cell holds a longer text. */
export const longestCellText = 32_767

const secondsOfDay = 86_400

/** The date that a day number stands for, in the same form as dates of cells. */
function dateOfDayNumber(days: number): Date {
  return new Date(Date.UTC(1899, 11, 30) + Math.round(days * secondsOfDay) * 1000)
}

export function dayNumberOf(date: Date): number {
  return (date.getTime() - Date.UTC(1899, 11, 30)) / 1000 / secondsOfDay
}

/** "YYYY/MM/DD HH:mm:ss" of a cell's date. Sheets keep a bare time of day on their day 0: that gives "HH:mm:ss". */
export function cellDateText(date: Date): string {
  // Day fractions are not exact: 10:00 may arrive as 09:59:59.999.
  const whole = new Date(Math.round(date.getTime() / 1000) * 1000)
  return whole.toISOString().slice(0, 19).replace('T', ' ').replaceAll('-', '/').replace('1899/12/30 ', '')
}

const endOfYear9999 = dayNumberOf(new Date(Date.UTC(10_000, 0, 1)))

/** The local date that a cell means: a text may say it too, and a number its days, or its digits (20260504). */
export function dateOfCell(cell: CellContent): Date | undefined {
  const days = cell instanceof Date ? dayNumberOf(cell) : cell
  const isDay = typeof days === 'number' && days >= 0 && days < endOfYear9999
  return readDate(isDay ? cellDateText(dateOfDayNumber(days)) : String(days))
}
