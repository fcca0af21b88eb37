import { reactive, toRaw } from 'vue'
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

/** Their user lets them go: the next load takes their rows away. */
export function giveUpEntries(rows: unknown): void {
  for (const row of enteredRows(rows)) row.sys_zolvaflag = ''
}

function isStored(row: Row, now: Row): boolean {
  const entered = Object.keys(row).filter((field) => hasEntry(row, field))
  return entered.length > 0 && entered.every((field) => isSame(row[field], now[field]))
}

/**
 * Those of the rows that hold something else than the server gives now. Where no field tells rows apart, it gives a stored
 * one with all its values.
 */
export function unstoredRows(entered: readonly Row[], now: readonly Row[], key = 'keyid'): Row[] {
  const known = byKey(now, key)
  // Queries may count all rows in each of them.
  const isSameIn = (row: Row, other: Row) => (field: string) =>
    field === 'zolva_totalcount' || isSame(row[field], other[field])
  const isAlike = (row: Row) => (other: Row) =>
    isStored(row, other) && Object.keys(other).every(isSameIn(row, other))
  return entered.filter((row) => {
    const found = known ? known.get(textOf(row[key])) : now.find(isAlike(row))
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
  /** Rows with an open cell, in which somebody may be writing. */
  open?: readonly Row[]
}

/** The row goes on with what the server gives now, but for what was entered. */
function updated(row: Row, now: Row): Row {
  const fields = Object.keys(now)
  const isKnown = fields.some((field) => hasEntry(row, field))
  for (const field of isKnown ? fields : []) if (!hasEntry(row, field)) reactive(row)[field] = now[field]
  return row
}

/** What a list shows after a load: rows with entries stay, also when they have moved to another page. */
export function withEntries(
  now: Row[],
  before: unknown,
  { key = 'keyid', isWhole, open = [] }: Loaded,
): Row[] {
  const unstored = new Set(unstoredRows(enteredRows(before), now, key))
  const known = byKey(now, key)
  const keyOf = (row: Row) => textOf(row[key])
  const kept = new Map([...unstored, ...open].map((row) => [keyOf(row), row]))
  if (!kept.size) return now
  const former = (toRaw(before) as Row[]).map(toRaw)
  if (!known || !byKey(former, key)) return unstored.size ? former : now
  const rows = now.map((row) => {
    const entered = kept.get(keyOf(row))
    if (!entered || open.includes(entered)) return entered ?? row
    return updated(entered, row)
  })
  for (const [place, row] of former.entries())
    if (!isWhole && unstored.has(row) && !known.has(keyOf(row))) rows.splice(place, 0, row)
  return rows
}
