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
 * Gives rows that have been sent again the identities that they had, so that the user finds them as they were. Equal
 * ones keep their order.
 */
export function recognise(rows: readonly Row[], before: readonly Row[], keyFields: readonly string[]): void {
  if (!before.length || !keyFields.length || !rows.some((row) => !row.sys_zolvaguid)) return
  const here = new Set(rows)
  const isKept = (row: Row | undefined, former: Row | undefined) =>
    row === former ||
    (!!row && !!former && !here.has(former) && keyFields.every((field) => row[field] === former[field]))
  const keep = (row: Row | undefined, former: Row | undefined) => {
    if (!isKept(row, former)) return false
    if (row) row.sys_zolvaguid ||= former?.sys_zolvaguid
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
  if (keyFields.length > 1 && others.length > pieceLength) return
  const textOfKey = (row: Row) => JSON.stringify(keyFields.map((field) => row[field] ?? null))
  const known = new Map<string, unknown[]>()
  for (const row of before.slice(start, before.length - end)) {
    if (here.has(row) || !row.sys_zolvaguid) continue
    const key = textOfKey(row)
    const same = known.get(key)
    if (same) same.push(row.sys_zolvaguid)
    else known.set(key, [row.sys_zolvaguid])
  }
  if (!known.size) return
  for (const row of others) if (!row.sys_zolvaguid) row.sys_zolvaguid = known.get(textOfKey(row))?.shift()
}
