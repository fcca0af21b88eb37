import { toRaw } from 'vue'
import { isBlank } from '@common/blank'
import { textOf } from '@/lib/format/text'
import type { Row } from './host'
import { isSame } from './record/changes'
import { hasEntry } from './record/written'

/*
 * Scripts store what people enter into the editable columns of lists. Until the server gives the same values, the rows hold
 * something that is nowhere else.
 */

/** The rows of a list into which something was entered. */
export function enteredRows(rows: unknown): Row[] {
  const list: unknown = toRaw(rows)
  return Array.isArray(list) ? (list as Row[]).map(toRaw).filter((row) => row.sys_zolvaflag === '1') : []
}

function isStored(row: Row, now: Row): boolean {
  const entered = Object.keys(row).filter((field) => hasEntry(row, field))
  return entered.length > 0 && entered.every((field) => isSame(row[field], now[field]))
}

/** Those of the rows that hold something else than the server gives now. Where no field tells rows apart, all do. */
export function unstoredRows(entered: readonly Row[], now: readonly Row[], key = 'keyid'): Row[] {
  const known = byKey(now, key)
  return entered.filter((row) => {
    const found = known?.get(textOf(row[key]))
    return !found || !isStored(row, found)
  })
}

function byKey(rows: readonly Row[], key: string): Map<string, Row> | undefined {
  const known = new Map(rows.flatMap((row) => (isBlank(row[key]) ? [] : [[textOf(row[key]), row]])))
  return known.size === rows.length ? known : undefined
}

interface Loaded {
  key?: string | undefined
  /** These are all rows of the list: what isn't among them is no longer in it. */
  isWhole: boolean
}

/** What a list shows after a load that nobody has asked for: rows with entries stay, also when they have moved to another page. */
export function withEntries(now: Row[], before: unknown, { key = 'keyid', isWhole }: Loaded): Row[] {
  const unstored = new Set(unstoredRows(enteredRows(before), now, key))
  if (!unstored.size) return now
  const former = (toRaw(before) as Row[]).map(toRaw)
  const known = byKey(now, key)
  if (!known || !byKey(former, key)) return former
  const kept = new Map([...unstored].map((row) => [textOf(row[key]), row]))
  const rows = now.map((row) => kept.get(textOf(row[key])) ?? row)
  for (const [place, row] of former.entries())
    if (!isWhole && unstored.has(row) && !known.has(textOf(row[key]))) rows.splice(place, 0, row)
  return rows
}
