import { say } from '@common/sentence'
import { rowsIn } from '@/components/host/data-set-at'
import { measured } from '@/lib/format/numbers'
import { textOf } from '@/lib/format/text'
import { getLang } from '@/lib/translation'

export type Row = Readonly<Record<string, unknown>>

/** The rows of a data set. */
export function rowList(rows: unknown): Row[] {
  return rowsIn(rows).filter((row) => typeof row === 'object' && row !== null)
}

/** The rows whose values are parts of a whole, and a note that names those below 0, which are none. */
export function partsOfWhole(rows: Row[], name: string, value: string): { parts: Row[]; note: string } {
  const isBelow = (row: Row) => Number(measured(row[value])) < 0
  const below = rows.filter(isBelow).map((row) => textOf(row[name]))
  if (!below.length) return { parts: rows, note: '' }
  const names = below.slice(0, 5).join('、') + (below.length > 5 ? '…' : '')
  return { parts: rows.filter((row) => !isBelow(row)), note: getLang(say`图中没有小于 0 的项：${names}`) }
}

/** The values of a field as texts, in order of first appearance. */
export function distinct(rows: readonly Row[], field: unknown): string[] {
  const name = textOf(field)
  return [...new Set(rows.map((row) => textOf(row[name])))]
}

/** The rows by the value of a field, in order of first appearance. */
export function grouped(rows: readonly Row[], field: unknown): Map<string, Row[]> {
  const name = textOf(field)
  const groups = new Map<string, Row[]>()
  for (const row of rows) {
    const value = textOf(row[name])
    const group = groups.get(value)
    if (group) group.push(row)
    else groups.set(value, [row])
  }
  return groups
}

/**
 * The places of an axis that names rows by a field, and for each series its rows at them. A name stands there as often as a
 * series has rows for it: two people may have one name.
 */
export function placed(
  series: readonly (readonly Row[])[],
  field: unknown,
  names: readonly string[],
): { categories: string[]; points: (Row | undefined)[][] } {
  const named = series.map((rows) => grouped(rows, field))
  const places = names.flatMap((name) => {
    const most = named.reduce((count, rows) => Math.max(count, rows.get(name)?.length ?? 0), 0)
    return Array.from({ length: most }, (_, at) => ({ name, at }))
  })
  return {
    categories: places.map(({ name }) => name),
    points: named.map((rows) => places.map(({ name, at }) => rows.get(name)?.[at])),
  }
}
