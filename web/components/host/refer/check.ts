import { toRaw } from 'vue'
import { isBlank } from '@common/blank'
import { isOn } from '@common/design'
import { TransportError } from '@/lib/request/failure'
import { tellFailure } from '@/lib/tell-failure'
import type { Row } from '../host'
import { findRow, type Found } from './ask'
import type { ReferCondition } from './before'
import { clearFilled, fillFrom, keyColumn, referPairs, type Keep, type ReferPair } from './fill'
import type { ReferSettings } from './open'

/** A value that the user has entered into a reference field. */
export interface EnteredValue {
  /** The record, the filter values or the row, with the value in its field. */
  target: Row
  field: string
  value: unknown
  /** A field's value without what the user is still typing there, where the two can differ. */
  finishedValue?(field: string): unknown
  /** Whether the user may still write there. */
  isOpen(): boolean
}

/** How the fields stood when the user entered a value. */
export interface EntryStart {
  before: Row
  /** The field's last look-up was lost. */
  wasLost: boolean
  /** False for a field that the user has filled since: that is newer than any answer. */
  isUntouched(pair: ReferPair): boolean
}

export interface TypedValue extends EnteredValue {
  settings: ReferSettings
  /** What the reference fills, when its settings are read in another way than usual. */
  pairs?: ReferPair[]
  condition: ReferCondition
  start: EntryStart
  /** Tells of fields that the target lacks and gives the ones to write. */
  writable(pairs: ReferPair[]): ReferPair[]
  keep?: Keep
  /** Does all anew that follows the typing, when the look-up was lost on its way. */
  again(): Promise<void>
  /** For one of many values: how it is looked up, and how the user reads of a failure. */
  find?: typeof findRow | undefined
  tell?: ((error: unknown) => void) | undefined
}

export interface Checked {
  /**
   * "several": only the user can tell which row is meant, and needs the list for it. "stale": the user has gone on
   * meanwhile, and nothing may follow.
   */
  outcome: 'found' | 'unknown' | 'several' | 'failed' | 'stale'
  written: string[]
}

/** The look-ups of a host, each with the row that it fills. */
const underWay = new WeakMap<object, Map<Promise<unknown>, Row | undefined>>()

type Unchecked = EnteredValue & Pick<TypedValue, 'again'>

/** The typed values that the server has not answered for. */
const lost = new WeakMap<object, Unchecked[]>()

/** For how many typed values of a host the user was sent to their lists before they may be saved. */
const rejected = new WeakMap<object, number>()

const valueIn = ({ target, finishedValue }: EnteredValue, field: string) =>
  finishedValue ? finishedValue(field) : target[field]

const isStale = (typed: EnteredValue) => valueIn(typed, typed.field) !== typed.value || !typed.isOpen()

const lostChecks = (host: object) => (lost.get(toRaw(host)) ?? []).filter((typed) => !isStale(typed))

/** Finishes the reference field that has the keyboard. */
const beingTyped = new WeakMap<object, (() => void) | undefined>()

/** A script may save while the user is still in a field: what stands there is looked up first. */
export function setTypedField(host: object, finish: (() => void) | undefined): void {
  beingTyped.set(toRaw(host), finish)
}

/**
 * Ends when all typed values of a host's record have been looked up: only then is the record whole. Lost look-ups are
 * asked again. False when one is lost once more, which the user has read, or when the user gets the list of a value to
 * pick from.
 */
export async function checksDone(host: object): Promise<boolean> {
  const rejectedBefore = rejected.get(toRaw(host))
  beingTyped.get(toRaw(host))?.()
  await settled(host)
  const repeated = lostChecks(host)
  await Promise.all(repeated.map((typed) => typed.again()))
  await settled(host)
  if (rejected.get(toRaw(host)) !== rejectedBefore) return false
  return lostChecks(host).every((check) => repeated.includes(check))
}

/** Whether one of these rows still lacks what a typed value brings along. */
export function hasOpenCheck(host: object, rows: readonly Row[]): boolean {
  const open = [
    ...(underWay.get(toRaw(host))?.values() ?? []),
    ...lostChecks(host).map(({ target }) => target),
  ]
  return open.some((target) => rows.some((row) => toRaw(row) === toRaw(target)))
}

async function settled(host: object): Promise<void> {
  const checks = underWay.get(toRaw(host))
  // The answer to one step may begin the next.
  while (checks?.size) await Promise.allSettled(checks.keys())
}

/** The look-up of a typed value, with all its steps: the host's record isn't saved before it has ended. */
export function partOfCheck<T>(host: object, step: Promise<T>, row?: Row): Promise<T> {
  const checks = underWay.get(toRaw(host)) ?? new Map<Promise<unknown>, Row | undefined>()
  underWay.set(toRaw(host), checks)
  const check = step.finally(() => checks.delete(check))
  checks.set(check, row)
  return check
}

/** To be called before anything is waited for, be it a search, a script or the look-up. */
export function entryStart(host: object, entered: EnteredValue): EntryStart {
  const { target, field } = entered
  const before = Object.fromEntries(Object.keys(target).map((name) => [name, valueIn(entered, name)]))
  const wasLost = lostChecks(host).some((check) => isSameField(check, entered))
  return {
    before,
    wasLost,
    isUntouched(pair) {
      const now = valueIn(entered, pair.target)
      // A lost look-up has left the fields empty.
      return pair.target === field || isBlank(now) || (!wasLost && now === before[pair.target])
    },
  }
}

/** Looks up what the user typed and fills the fields that depend on it. Callers make it `partOfCheck`. */
export async function checkTyped(host: object, typed: TypedValue): Promise<Checked> {
  const { settings, condition, target, field, value, writable, find = findRow, tell = tellFailure } = typed
  const { refertype = '', referfield = '', retfield, keyfield, autocheck } = settings
  const { pairs = referPairs(referfield, retfield) } = typed
  const column = keyfield || keyColumn(pairs, field) || ''
  const { isUntouched } = typed.start
  forgetLost(host, typed)
  let found: Found = null
  try {
    const question = { refertype, column, value, pairs, condition: condition.filter, columns: referfield }
    if (!isBlank(value)) found = await find(question)
  } catch (error) {
    if (isStale(typed)) return { outcome: 'stale', written: [] }
    tell(error)
    if (error instanceof TransportError) checkLater(host, typed, pairs.filter(isUntouched))
    return { outcome: 'failed', written: [] }
  }
  if (isStale(typed)) return { outcome: 'stale', written: [] }
  if (found && !Array.isArray(found)) {
    const written = fillFrom(target, writable(pairs.filter(isUntouched)), found, typed.keep)
    return { outcome: 'found', written }
  }
  const outcome = found ? 'several' : 'unknown'
  const isChecked = isOn(autocheck)
  if (!isBlank(value) && (isChecked || outcome === 'several'))
    rejected.set(toRaw(host), (rejected.get(toRaw(host)) ?? 0) + 1)
  if (isChecked) return { outcome, written: clearFilled(target, pairs) }
  // A free text stays, without what the value before has brought along.
  return { outcome, written: clearFilled(target, pairs.filter(isUntouched), field) }
}

/** Keeps a value whose look-up was lost for the next save. What the value before has brought along goes at once. */
export function checkLater(host: object, typed: Unchecked, pairs: readonly ReferPair[]): void {
  const { target, field, value } = typed
  clearFilled(target, pairs)
  target[field] = value
  forgetLost(host, typed)
  lost.set(toRaw(host), [...lostChecks(host), typed])
}

const isSameField = (one: EnteredValue, other: EnteredValue) =>
  toRaw(one.target) === toRaw(other.target) && one.field === other.field

/** The field needs its lost look-up no more. */
export function forgetLost(host: object, entered: EnteredValue): void {
  lost.set(
    toRaw(host),
    lostChecks(host).filter((check) => !isSameField(check, entered)),
  )
}
