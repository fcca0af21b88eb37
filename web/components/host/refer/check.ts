import { toRaw } from 'vue'
import { isBlank } from '@common/blank'
import { isOn } from '@common/design'
import { TransportError } from '@/lib/request/failure'
import { tellFailure } from '@/lib/tell-failure'
import type { Row } from '../host'
import { findRow } from './ask'
import type { ReferCondition } from './before'
import { clearFilled, fillFrom, keyColumn, referPairs, type ReferPair } from './fill'
import type { ReferSettings } from './open'

export interface TypedValue {
  settings: ReferSettings
  condition: ReferCondition
  /** The record, the filter values or the row, with the typed value in its field. */
  target: Row
  field: string
  value: unknown
  /** Whether the user may still write there. */
  isOpen(): boolean
  /** Tells of fields that the target lacks and gives the ones to write. */
  writable(pairs: ReferPair[]): ReferPair[]
  /** Does all anew that follows the typing, when the look-up was lost on its way. */
  again(): Promise<void>
}

export interface Checked {
  /** "late": the user has gone on meanwhile, and nothing may follow. */
  outcome: 'found' | 'unknown' | 'failed' | 'late'
  written: string[]
}

const underWay = new WeakMap<object, Set<Promise<unknown>>>()

type Unchecked = Pick<TypedValue, 'target' | 'field' | 'value' | 'isOpen' | 'again'>

/** The typed values that the server has not answered for. */
const lost = new WeakMap<object, Unchecked[]>()

const isLate = ({ target, field, value, isOpen }: Unchecked) => target[field] !== value || !isOpen()

const lostChecks = (host: object) => (lost.get(toRaw(host)) ?? []).filter((typed) => !isLate(typed))

/**
 * Ends when all typed values of a host's record have been looked up: only then is the record whole. Lost look-ups are
 * asked again; false when one is lost once more, which the user has read.
 */
export async function checksDone(host: object): Promise<boolean> {
  await settled(host)
  const repeated = lostChecks(host)
  await Promise.all(repeated.map((typed) => typed.again()))
  await settled(host)
  return lostChecks(host).every((check) => repeated.includes(check))
}

async function settled(host: object): Promise<void> {
  const checks = underWay.get(toRaw(host))
  // The answer to one step may begin the next.
  while (checks?.size) await Promise.allSettled(checks)
}

/** A step of looking up a typed value: the host's record isn't saved before it has ended. */
export function partOfCheck<T>(host: object, step: Promise<T>): Promise<T> {
  const checks = underWay.get(toRaw(host)) ?? new Set()
  underWay.set(toRaw(host), checks)
  const check = step.finally(() => checks.delete(check))
  checks.add(check)
  return check
}

/** Looks up what the user typed and fills the fields that depend on it. */
export function checkTyped(host: object, typed: TypedValue): Promise<Checked> {
  return partOfCheck(host, resolve(host, typed))
}

async function resolve(host: object, typed: TypedValue): Promise<Checked> {
  const { settings, condition, target, field, value, writable } = typed
  const { refertype = '', referfield = '', retfield, keyfield, autocheck } = settings
  const pairs = referPairs(referfield, retfield)
  const column = keyfield || keyColumn(pairs, field) || ''
  // A lost look-up has left these fields empty.
  const before: Row = takeLost(host, typed) ? { [field]: value } : { ...target }
  // What the user has typed into the other fields meanwhile is newer than the answer.
  const isUntouched = (pair: ReferPair) =>
    isBlank(target[pair.target]) || target[pair.target] === before[pair.target]
  let row: Row | null = null
  try {
    if (!isBlank(value))
      row = await findRow({ refertype, column, value, condition: condition.filter, columns: referfield })
  } catch (error) {
    if (isLate(typed)) return { outcome: 'late', written: [] }
    tellFailure(error)
    if (error instanceof TransportError) checkLater(host, typed, pairs.filter(isUntouched))
    return { outcome: 'failed', written: [] }
  }
  if (isLate(typed)) return { outcome: 'late', written: [] }
  if (row) return { outcome: 'found', written: fillFrom(target, writable(pairs.filter(isUntouched)), row) }
  return { outcome: 'unknown', written: isOn(autocheck) ? clearFilled(target, pairs) : [] }
}

/** Keeps a value whose look-up was lost for the next save. What the value before has brought along goes at once. */
export function checkLater(host: object, typed: Unchecked, pairs: readonly ReferPair[]): void {
  const { target, field, value } = typed
  clearFilled(target, pairs)
  target[field] = value
  takeLost(host, typed)
  lost.set(toRaw(host), [...lostChecks(host), typed])
}

function takeLost(host: object, { target, field }: Unchecked): Unchecked | undefined {
  const checks = lostChecks(host)
  const found = checks.find((typed) => toRaw(typed.target) === toRaw(target) && typed.field === field)
  lost.set(
    toRaw(host),
    checks.filter((check) => check !== found),
  )
  return found
}
