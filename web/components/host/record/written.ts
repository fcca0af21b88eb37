import { toRaw } from 'vue'
import { isBlank } from '@common/blank'
import { textOf } from '@/lib/format/text'
import type { Row } from '../host'
import { memoryOf } from './row-memory'

let count = 0

/** For each field the moment of the entry that it holds. */
export const momentsOf = (record: Row): Map<string, number> => (memoryOf(record).written ??= new Map())

/** Many values that somebody enters at once have the same moment, however late each of them is written. */
export const newMoment = (): number => ++count

/** Entries that were taken back: what is still on its way for them stays out. */
export const takenBack = new Set<number>()

/** What a line has begun with is older than any entry, however late it comes. */
export function noteDefaults(record: Row, fields: readonly string[]): void {
  const written = momentsOf(record)
  for (const field of fields) written.set(field, 0)
}

/** Whether what was written into a field last was an entry, or has followed from one. */
export const hasEntry = (record: Row, field: string): boolean => Boolean(momentsOf(record).get(field))

/** Gives whether something has been entered into a field since now, or has followed there. */
export function entriesSince(record: Row): (field: string) => boolean {
  const written = momentsOf(record)
  const known = new Map(written)
  return (field) => written.get(field) !== known.get(field)
}

/**
 * An entry into a record, with all that follows from it, however late that comes: of two entries the newer one counts.
 * With a `source` something follows from what stands in that field, and is as old as this.
 */
export interface RecordEntry {
  readonly moment: number
  /** False where something newer was written, or something else by a script since the entry began. */
  mayWrite(field: string, source?: string): boolean
  /** To be called as soon as the fields have their values. */
  wrote(fields: readonly string[], source?: string): void
}

interface EntryOptions {
  moment?: number | undefined
  /** A field's value without what is still being typed there. */
  valueIn?: ((field: string) => unknown) | undefined
}

export function beginEntry(
  record: Row,
  { moment = newMoment(), valueIn = (field) => toRaw(record)[field] }: EntryOptions = {},
): RecordEntry {
  const written = momentsOf(record)
  const known = new Map(written)
  const before: Row = {}
  for (const field in toRaw(record)) before[field] = valueIn(field)
  const dateOf = (source?: string) => (source === undefined ? moment : (written.get(source) ?? 0))
  return {
    moment,
    mayWrite(field, source) {
      if (takenBack.has(moment)) return false
      const date = written.get(field)
      if (date !== undefined && date !== known.get(field)) return date < dateOf(source)
      // What follows from a default leaves alone what somebody has entered.
      if (source !== undefined && written.get(source) === 0 && date) return false
      const value = valueIn(field)
      return (date ?? 0) <= moment && (isBlank(value) || value === before[field])
    },
    wrote(fields, source) {
      for (const field of fields) {
        written.set(field, dateOf(source))
        known.set(field, dateOf(source))
        before[field] = valueIn(field)
      }
    },
  }
}

/** A code that somebody has entered, until its list has answered with a row. */
export interface OpenCode {
  /** What the field holds of it. */
  value: unknown
  /** What it was typed over. */
  replaced?: unknown
  /** The record with the code before, and what went with that. */
  readonly former: Row
  readonly emptied: Row
  /** Since then there is no row: whatever somebody has entered is meant for the one that is to come. */
  unknownSince?: number | undefined
  /** It stands there as a free text. */
  isText?: boolean
  /** What was entered until then went with a free text, and is nothing for a row that is found. */
  textUntil?: number
  /** Its row has come, and fills these fields. */
  filled?: readonly string[]
}

export function openCode(record: Row, field: string): OpenCode | undefined {
  const code = memoryOf(record).codes?.get(field)
  return code?.filled ? undefined : code
}

export function closeCode(record: Row, field: string, filled: readonly string[]): void {
  const codes = (memoryOf(record).codes ??= new Map())
  codes.set(field, { value: undefined, former: {}, emptied: {}, filled })
}

/** A record's codes as they are now. Gives what brings them back. */
export function holdCodes(record: Row): () => void {
  const held = Array.from(memoryOf(record).codes ?? [], ([field, code]) => [field, { ...code }] as const)
  return () => void (memoryOf(record).codes = new Map(held))
}

/** Another code takes the place of a free text. */
export function leaveText(code: OpenCode): void {
  if (code.isText) Object.assign(code, { textUntil: newMoment(), isText: false })
}

/** To be called before the record has the code. One that corrects another takes its place. */
export function enterCode(record: Row, field: string, value: unknown): void {
  const raw = toRaw(record)
  const code = openCode(raw, field)
  if (code && textOf(code.value) === textOf(raw[field])) {
    leaveText(code)
    Object.assign(code, { value, replaced: raw[field] })
    return
  }
  const codes = (memoryOf(raw).codes ??= new Map())
  const unknownSince = isBlank(raw[field]) ? 0 : undefined
  codes.set(field, { value, replaced: raw[field], former: { ...raw }, emptied: {}, unknownSince })
}

/** Whether somebody has entered something for the row that is to come. `isFound`: it is here. */
export function isMeantForNext(record: Row, field: string, target: string, isFound: boolean): boolean {
  const { unknownSince = Infinity, textUntil = 0 } = openCode(record, field) ?? {}
  const since = isFound ? Math.max(unknownSince, textUntil) : unknownSince
  const date = momentsOf(record).get(target)
  if (target === field || !date || date < since || isBlank(toRaw(record)[target])) return false
  // What goes with the row of another code was meant for that.
  return ![...(memoryOf(record).codes?.values() ?? [])].some(({ filled }) => filled?.includes(target))
}
