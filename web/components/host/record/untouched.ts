import { toRaw } from 'vue'
import { isBlank } from '@common/blank'
import type { Row } from '../host'

interface Untouched {
  /** False for a field that has got another value since. */
  has(field: string): boolean
  /** These fields were not entered: the form itself has written them. */
  add(fields: readonly string[]): void
}

/** Keeps what people enter from answers that come late: these may fill what nobody has touched since they were asked for. */
export function untouchedFrom(record: Row): Untouched {
  const before = { ...record }
  const later = entriesFromNow(record)
  return {
    // Inputs turn what is missing into an empty text.
    has: (field) => record[field] === before[field] || (isBlank(record[field]) && isBlank(before[field])),
    add(fields) {
      for (const field of fields) before[field] = record[field]
      later.addBrought(fields)
    },
  }
}

interface Entry {
  /** When it was made, counted over all records. */
  at: number
  /** When somebody has entered what was written into the field itself last. */
  writtenAt?: number | undefined
  /** Set where nobody has written into the field itself: what has followed there from an entry into another one. */
  brought?: { value: unknown }
}

/** The last one into each field of a record. */
const entries = new WeakMap<Row, Map<string, Entry>>()
let count = 0

const entryInto = (record: Row, field: string) => entries.get(toRaw(record))?.get(field)

function note(record: Row, field: string, entry: Entry): void {
  const own = entries.get(toRaw(record)) ?? new Map<string, Entry>()
  entries.set(toRaw(record), own.set(field, { writtenAt: own.get(field)?.writtenAt, ...entry }))
}

/** Many values that somebody enters at once have the same moment, however late each of them is written. */
export const newMoment = (): number => ++count

/** Somebody has entered something into a field, be it the value that was there. */
export function noteEntry(record: Row, field: string, moment?: number): void {
  const at = newMoment()
  note(record, field, { at, writtenAt: moment ?? at })
}

/** Whether somebody has written into the field of a record itself since a moment. */
export const isWrittenSince = (record: Row, field: string, moment: number): boolean =>
  (entryInto(record, field)?.writtenAt ?? 0) > moment

interface LaterEntries {
  /** Whether somebody has written into the field itself since. */
  isWritten(field: string): boolean
  /** Whether somebody has entered something there since, or what follows from a later entry has come. */
  has(field: string): boolean
  /** Whether a field still has what has followed from an earlier entry, however late that came. */
  isBroughtEarlier(field: string): boolean
  /** What follows from the entries until now was written there: it is as old as they are, however late it comes. */
  addBrought(fields: readonly string[]): void
}

/** `repeated` names a field whose last entry is asked about once more: that has not become newer by it. */
export function entriesFromNow(record: Row, repeated = ''): LaterEntries {
  // A moment of its own: of two texts that wait for their rows the later one counts.
  const at = entryInto(record, repeated)?.at ?? newMoment()
  return {
    has: (field) => (entryInto(record, field)?.at ?? 0) > at,
    isWritten: (field) => isWrittenSince(record, field, at),
    isBroughtEarlier(field) {
      const entry = entryInto(record, field)
      return !!entry?.brought && entry.brought.value === record[field] && entry.at < at
    },
    addBrought(fields) {
      for (const field of fields) {
        const { writtenAt = 0 } = entryInto(record, field) ?? {}
        note(record, field, { at, writtenAt: Math.min(writtenAt, at), brought: { value: record[field] } })
      }
    },
  }
}
