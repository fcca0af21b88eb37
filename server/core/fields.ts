import { say } from '../../common/sentence'
import type { FilterValues } from '../../common/wire/filter-values'
import { readDay } from './dates'
import { parseSent, record, refuse, type CallContext, type Field } from './operation'

/** The largest request for rows, in bytes: its conditions are decoded and read in one go. */
export const rowsRequestLimit = 640 * 1024

/** A count or an offset; what is no such number counts as absent. */
export const count: Field<number | undefined> = (value) => {
  const number = Number(value || NaN)
  return Number.isSafeInteger(number) && number >= 0 ? number : undefined
}

/** A day, as the platform writes it, or nothing. */
export const day = (value: string, name: string): string =>
  value && (readDay(value) ?? refuse(say`参数 ${name} 不是有效的日期`))

export interface SortEntry {
  property: string
  direction: 'asc' | 'desc'
}

export const sortEntries: Field<SortEntry[]> = async (value, name) => {
  const parsed = await parseSent(value || '[]')
  return Array.isArray(parsed) && parsed.every(isSortEntry)
    ? parsed
    : refuse(say`参数 ${name} 不是有效的排序`)
}

function isSortEntry(value: unknown): value is SortEntry {
  return (
    typeof value === 'object' && value !== null && 'property' in value && typeof value.property === 'string'
  )
}

/** What callers filter by; nothing from those who send plain fields alone. */
export const filterValues: Field<FilterValues> = async (value, name) => {
  const values = await record(value, name)
  return Object.values(values).every(isFilterValue)
    ? (values as FilterValues)
    : refuse(say`参数 ${name} 不是有效的筛选条件`)
}

function isFilterValue(entry: unknown): boolean {
  const { value, meaning } = (entry ?? {}) as Record<string, unknown>
  return isText(value) && (meaning === undefined || isMeaning(meaning))
}

const isText = (value: unknown) => typeof value === 'string'

function isMeaning(value: unknown): boolean {
  const { kind, values, from, to } = (value ?? {}) as Record<string, unknown>
  if (kind === 'any') return Array.isArray(values) && values.every(isText)
  return kind === 'days' ? isText(from) && isText(to) : kind === 'text'
}

/** A single encoded value among plain ones. */
export function decodeField({ cipher }: CallContext, name: string, value: string): string {
  // The "+" of an encoded text reads as a blank when it was written by hand.
  return value && (cipher.decode(value.replaceAll(' ', '+')) || refuse(say`参数 ${name} 无法解码`))
}
