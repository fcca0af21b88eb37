import { shallowReactive, toRaw } from 'vue'
import { isBlank } from '@common/blank'
import { holdsNumbers } from '@common/fields/source-types'
import { textOf } from '@/lib/format/text'
import { keyFieldOf, sortFieldOf } from '../bodies'
import type { BodyRow, HeadItem, Row, RowSource } from '../host'
import { emptiedIn, inModelTerms } from './field-values'
import { memoryOf } from './row-memory'
import { storedRow } from './row-texts'
import { hasEntry, noteDefaults } from './written'

/** From here on these rows count as unchanged, `but` for some fields. */
export function countUnchanged(rows: readonly Row[], but: readonly string[] = []): void {
  for (const row of rows.map(toRaw)) {
    const memory = memoryOf(row)
    const entered = but.map((field) => [field, memory.start?.[field]] as const)
    memory.start = { ...row, ...Object.fromEntries(entered) }
  }
}

export const startOf = (row: Row): Row => ({ ...memoryOf(row).start })

/** What a new row holds beyond its start: somebody has entered it, or a script has for them. */
export function enteredFields(row: Row): string[] {
  const { start } = memoryOf(row)
  const isEntered = (field: string) => !field.startsWith('sys_') && !isSame(row[field], start?.[field])
  return start ? Object.keys(row).filter(isEntered) : []
}

/** The form itself has written these fields of a new row: they don't make it one to save. */
export function startWith(row: Row, fields: readonly string[]): void {
  const { start } = memoryOf(row)
  if (start) for (const field of fields) start[field] = row[field]
}

/** Rows whose defaults are seen to: new ones while their script is at work, and those that get back what they held. */
export const inTheMaking = shallowReactive(new Set<Row>())

/**
 * New rows start with what the script after adding them puts there: whatever it writes at once, and what it writes later
 * into the rows that it is given. The user may be typing into them by then. The fields `kept` hold more than a start.
 */
export function beginRows<Answer>(
  rows: readonly Row[],
  script: (rows: Row[]) => Answer,
  kept?: readonly string[],
): Answer {
  const answer = script(rows.map((row) => beginningRow(row, kept)))
  countUnchanged(rows, kept)
  if (answer instanceof Promise) {
    const made = rows.map(toRaw)
    const end = () => made.forEach((row) => inTheMaking.delete(row))
    for (const row of made) inTheMaking.add(row)
    answer.then(end, end)
  }
  return answer
}

/** What is written into the row that this gives is no entry. The fields `kept` stay as they are. */
export const beginningRow = (row: Row, kept: readonly string[] = []): Row =>
  new Proxy(row, {
    set(_row, field, value) {
      if (typeof field === 'string' && kept.includes(field)) return true
      // Before the row has it, or it would pass for an entry.
      const { start } = memoryOf(row)
      if (typeof field === 'string' && start) start[field] = value
      return Reflect.set(row, field, value)
    },
  })

/**
 * The first entry into a line was refused, and these fields were written because of it. Whatever follows writes into the
 * row that this gives, and makes no line of it either.
 */
export function withoutEntry(row: Row, written: readonly string[]): Row {
  startWith(row, written)
  return beginningRow(row, ['sys_zolvaflag'])
}

export interface ChangedRow {
  row: BodyRow
  /** Among all rows, from 0. */
  place: number
  /** The row as it is sent. */
  sent: BodyRow
}

type Items = RowSource['items']

const isFlagged = ({ sys_zolvaflag }: BodyRow) => String(sys_zolvaflag) === '1'

/** Scripts may put copies of stored rows in their place. */
function identityBy(keyField: string): (row: BodyRow) => unknown {
  return (row) => (isBlank(row[keyField]) ? toRaw(row) : textOf(row[keyField]))
}

/**
 * The rows that differ from what they were before, whoever has changed them, and those of the keys `unsure`: nobody knows
 * what the server has of them.
 */
export function changedRows(
  items: Items,
  rows: readonly BodyRow[],
  before: readonly BodyRow[],
  unsure: readonly string[] = [],
): ChangedRow[] {
  const keyField = keyFieldOf(items)
  const identityOf = identityBy(keyField)
  const former = new Map(before.map((row) => [identityOf(row), row]))
  const seen = new Set<unknown>()
  const isUnsure = new Set<unknown>(unsure)
  const changed: ChangedRow[] = []
  for (const [place, shown] of rows.entries()) {
    const row = toRaw(shown)
    const identity = identityOf(row)
    // A stored row that stands there twice is a new one the second time.
    const isCopy = seen.has(identity)
    seen.add(identity)
    const start = isCopy ? undefined : (memoryOf(row).start ?? memoryOf(former.get(identity) ?? row).start)
    const mayDiffer = isUnsure.has(identity)
    if (!isFlagged(row) && !mayDiffer && !differs(items, row, start)) continue
    const sent = {
      ...inModelTerms(items, storedRow(row), start),
      ...emptiedIn(items, row, start, mayDiffer ? Object.keys(items) : []),
      sys_zolvaflag: '1',
      ...(isCopy && { [keyField]: null }),
    }
    changed.push({ row, place, sent })
  }
  return changed
}

/** The rows that were there before and are no more. In a tree they may stand below others now. */
export function goneRows(
  items: Items,
  rows: readonly BodyRow[],
  before: readonly BodyRow[],
  childrenField = '',
): BodyRow[] {
  const identityOf = identityBy(keyFieldOf(items))
  const present = new Set<unknown>()
  const note = (list: readonly BodyRow[]): void => {
    for (const row of list) {
      present.add(identityOf(row))
      const children = toRaw(row)[childrenField]
      if (Array.isArray(children)) note(children as BodyRow[])
    }
  }
  note(rows)
  return before.filter((row) => !present.has(identityOf(row)))
}

/** Whether somebody has entered something into a row that stands ready. */
export const isEntered = (items: Items, row: BodyRow): boolean =>
  differs(items, row, memoryOf(row).start, true)

/** A new line that was emptied again is none, unless it was one from the start, as those of a draft. */
export function giveUpEmptied(items: Items, row: BodyRow): void {
  const { start } = memoryOf(row)
  const isNew = start && !isFlagged(start) && isBlank(row[keyFieldOf(items)])
  if (!isNew || differs(items, row, start, true)) return
  noteDefaults(row, Object.keys(items))
  row.sys_zolvaflag = ''
}

function differs(
  items: Items,
  shown: BodyRow,
  start: Row | undefined,
  isPrepared = shown.sys_zolvaflag === '',
): boolean {
  const row = storedRow(shown)
  // Its number alone makes no row.
  const ignored = start && !isPrepared ? '' : sortFieldOf(items)
  const isNothing = (field: string) =>
    isPrepared && (isBlank(row[field]) || (isEmptySum(items[field], row[field]) && !hasEntry(shown, field)))
  for (const field in items) {
    if (field !== ignored && !isSame(row[field], start?.[field]) && !isNothing(field)) return true
  }
  return false
}

/** Nobody sees whether an empty field holds nothing, or an empty text. */
export function isSame(value: unknown, before: unknown): boolean {
  if (isBlank(value) || isBlank(before)) return isBlank(value) === isBlank(before)
  // What is no number is the same, too.
  if (typeof value === 'number' || typeof before === 'number')
    return Object.is(Number(value) + 0, Number(before) + 0)
  return typeof value === 'object' || typeof before === 'object'
    ? JSON.stringify(value) === JSON.stringify(before)
    : textOf(value) === textOf(before)
}

/** What formulas and scripts make of nothing is nothing that somebody has entered. */
const isEmptySum = (item: Items[string] | HeadItem | undefined, value: unknown, before?: unknown): boolean =>
  isBlank(before) && (!value || (holdsNumbers(item) && Number(value) === 0))

export const isHeadChanged = (items: Record<string, HeadItem>, head: Row, before: Row): boolean =>
  Object.keys(items).some(
    (field) => !isSame(head[field], before[field]) && !isEmptySum(items[field], head[field], before[field]),
  )
