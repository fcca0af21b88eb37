import type { GridColumn } from '../design'
import { writtenDates } from '../written'
import { columnKind } from './column-kinds'

/** What a column shows its values as, whatever they are stored as. */
export interface ValueKind {
  /** What designers choose it by. */
  name: string
  /** How dates and times are written where the design has no pattern of its own. */
  pattern?: string
}

export const valueKinds = {
  text: { name: '文本' },
  date: { name: '短日期', pattern: writtenDates.date },
  datetime: { name: '长日期', pattern: writtenDates.datetime },
  number: { name: '数字' },
  time: { name: '时间', pattern: 'HH:mm:ss' },
} satisfies Record<string, ValueKind>

export type ValueKindName = keyof typeof valueKinds

/** Columns that name no kind, or one that nobody knows here, show texts. */
export function shownAs({ coltype, viewtype }: GridColumn): ValueKindName {
  const { shows } = columnKind({ coltype })
  if (shows) return shows
  return Object.hasOwn(valueKinds, String(viewtype)) ? (viewtype as ValueKindName) : 'text'
}

export const valueKind = (column: GridColumn): ValueKind => valueKinds[shownAs(column)]

export const showsNumbers = (column: GridColumn): boolean => shownAs(column) === 'number'

/** Dates, times of day, or both. */
export const showsTimes = (column: GridColumn): boolean => !!valueKind(column).pattern
