import { isBlank } from '@common/blank'
import { uuid } from '@/lib/format/keys'
import type { Row } from '@/components/host/host'

/** More rows than this get their identities in pieces, while the first ones are on the screen already. */
const pieceLength = 1000
/** Rows for the first screen, and the milliseconds that it gets to be painted. */
const firstLength = 100
const firstPause = 100

/** Gives every row without an identity a new one. Only one key for each piece is made from scratch. */
export function identify(rows: readonly Row[], start = 0): void {
  const end = start + (start || rows.length <= pieceLength ? pieceLength : firstLength)
  let stem: string | undefined
  let number = 0
  for (let index = start; index < end && index < rows.length; index++) {
    const row = rows[index]
    if (!row || row.sys_zolvaguid) continue
    if (stem === undefined) {
      const key = uuid()
      stem = key.slice(0, -8)
      number = Number.parseInt(key.slice(-8), 16)
    }
    row.sys_zolvaguid = stem + (number++ % 0x1_0000_0000).toString(16).padStart(8, '0')
  }
  if (end < rows.length) setTimeout(() => identify(rows, end), start ? 0 : firstPause)
}

/**
 * Gives rows that have been sent again the identities that they had, so that the user finds them as they were, also where
 * one has changed.
 */
export function recognise(rows: readonly Row[], before: readonly Row[], keyFields: readonly string[]): void {
  if (recogniseEqual(rows, before, keyFields)) recogniseChanged(rows, before, keyFields)
}

/** The same for rows from anywhere, of which none stands beside another. Equal ones keep their order. False when none is left. */
export function recogniseEqual(
  rows: readonly Row[],
  before: readonly Row[],
  keyFields: readonly string[],
): boolean {
  if (!before.length || !keyFields.length || !rows.some((row) => !row.sys_zolvaguid)) return false
  const here = new Set(rows.flatMap(({ sys_zolvaguid }) => sys_zolvaguid ?? []))
  const isFree = ({ sys_zolvaguid }: Row) => !sys_zolvaguid || !here.has(sys_zolvaguid)
  const hasKey = (row: Row) => keyFields.some((field) => !isBlank(row[field]))
  const keep = (row: Row | undefined, former: Row | undefined) => {
    if (!row || !former) return false
    if (row.sys_zolvaguid) return row.sys_zolvaguid === former.sys_zolvaguid
    if (!isFree(former) || !hasKey(row) || keyFields.some((field) => row[field] !== former[field]))
      return false
    row.sys_zolvaguid = former.sys_zolvaguid
    return true
  }
  // Most rows of a list that is loaded again are where they were.
  const most = Math.min(rows.length, before.length)
  let start = 0
  while (start < most && keep(rows[start], before[start])) start++
  let end = 0
  while (end < most - start && keep(rows.at(-1 - end), before.at(-1 - end))) end++
  const others = rows.slice(start, rows.length - end)
  // Comparing whole rows takes too long in a long list.
  if (keyFields.length > 1 && others.length > pieceLength) return false
  const textOfKey = (row: Row) => JSON.stringify(keyFields.map((field) => row[field] ?? null))
  const known = new Map<string, unknown[]>()
  for (const row of before.slice(start, before.length - end)) {
    if (!row.sys_zolvaguid || !isFree(row) || !hasKey(row)) continue
    const key = textOfKey(row)
    const same = known.get(key)
    if (same) same.push(row.sys_zolvaguid)
    else known.set(key, [row.sys_zolvaguid])
  }
  if (!known.size) return false
  for (const row of others) if (!row.sys_zolvaguid) row.sys_zolvaguid = known.get(textOfKey(row))?.shift()
  return true
}

/**
 * A row that has changed is known when those beside it are the same and it has kept half of its values, one of which no
 * other row has. The last one isn't: others move up from the next page.
 */
function recogniseChanged(rows: readonly Row[], before: readonly Row[], fields: readonly string[]): void {
  const places = new Map(before.map(({ sys_zolvaguid }, place) => [sys_zolvaguid, place]))
  places.delete(undefined)
  const here = new Set(rows.map(({ sys_zolvaguid }) => sys_zolvaguid))
  const placeOf = (row?: Row) => places.get(row?.sys_zolvaguid) ?? NaN
  const changed = rows.flatMap((row, index) => {
    const place = index && placeOf(rows[index - 1]) + 1
    const former = place + 1 === placeOf(rows[index + 1]) && before[place]
    return former && !row.sys_zolvaguid && !here.has(former.sys_zolvaguid) ? [{ row, former }] : []
  })
  if (!changed.length) return
  const counts = new Map(fields.map((field) => [field, countsOf(rows, field)]))
  const isItsOwn = (value: unknown, field: string) => !!value && counts.get(field)?.get(value) === 1
  for (const { row, former } of changed) {
    const kept = fields.filter((field) => row[field] === former[field])
    if (kept.length * 2 >= fields.length && kept.some((field) => isItsOwn(row[field], field)))
      row.sys_zolvaguid = former.sys_zolvaguid
  }
}

function countsOf(rows: readonly Row[], field: string): Map<unknown, number> {
  const counts = new Map<unknown, number>()
  for (const row of rows) counts.set(row[field], (counts.get(row[field]) ?? 0) + 1)
  return counts
}
