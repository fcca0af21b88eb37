import type { SqlValue } from '../core/database'

/**
 * Lists that a phone reads page by page, newest first. Each row has its place in the whole list, and a later page goes
 * on behind the last one that is shown (`after`): above it, rows may have come and gone.
 */
export interface Order {
  date: string
  /** Parts rows of the same time. */
  key: string
}

export const newestFirst = ({ date, key }: Order): string => `order by ${date} desc, ${key} desc`

export const placeColumn = ({ date, key }: Order): string => `${date} || '|' || ${key} as place`

/** The condition of a later page, with its values. */
export function behind({ date, key }: Order, after: string): { condition: string; values: SqlValue[] } {
  if (!after) return { condition: 'true', values: [] }
  const [time = '', id = ''] = after.split('|')
  return { condition: `(${date}, ${key}) < (?, ?)`, values: [time, Number(id) || 0] }
}

export const pageSize = 20

/** How many rows to pass over. Clients that name no row go by the number of the page. */
export const offsetOf = (page: number | undefined, after: string): number =>
  after ? 0 : (Math.max(page ?? 1, 1) - 1) * pageSize
