import { toRaw } from 'vue'
import { isBlank } from '@common/blank'
import { isOn } from '@common/design'
import { followWriter } from '@/kit/fields/hands'
import { TransportError } from '@/lib/request/failure'
import { textOf } from '@/lib/format/text'
import { tellFailure } from '@/lib/tell-failure'
import { tellMistyped } from '@/lib/typing'
import type { Row } from '../host'
import type { Pending } from '../pending'
import {
  beginEntry,
  closeCode,
  enterCode,
  hasEntry,
  isMeantForNext,
  leaveText,
  newMoment,
  openCode,
  type OpenCode,
  type RecordEntry,
} from '../record/written'
import { findRow, wholeRow, type Found } from './ask'
import type { ReferCondition } from './before'
import { clearFilled, fillFrom, keyColumn, type Keep, type ReferPair } from './fill'
import type { ReferSettings } from './open'
import { isReferOption } from './search'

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

/** The same with all that decides what follows from it. */
export interface EnteredReference extends EnteredValue {
  settings: ReferSettings
  pairs: ReferPair[]
  /** Where a typed value is looked up. Without one it stands for itself, and nothing follows. */
  column: string | undefined
  /** It was searched for already, and is the row that was picked, or a free text. */
  isDropDown: boolean
  /** Asks the script that runs before. */
  ask(): Promise<ReferCondition>
  /** When the user has entered the value, if that was before now. */
  since: RecordEntry | undefined
  moment?: number | undefined
  /** Tells of fields that the target lacks and gives the ones to write. */
  writable(pairs: ReferPair[]): ReferPair[]
  keep?: Keep | undefined
  /** Does all anew that follows the entry, when the look-up was lost on its way. */
  again(entry: RecordEntry): Promise<void>
  /** For one of many values: how it is looked up, and how the user reads of a failure. */
  find?: typeof findRow | undefined
  tell?: ((error: unknown) => void) | undefined
}

export interface Checked {
  /**
   * "several": only the user can tell which row is meant, and needs the list for it. "stale": the user has gone on
   * meanwhile, and nothing may follow. "held": nor does anything where the code that stood there was typed again.
   * "refused": a script forbids it. "unasked": there is nothing to look it up by.
   */
  outcome: 'found' | 'held' | 'unknown' | 'several' | 'failed' | 'stale' | 'refused' | 'unasked'
  written: string[]
}

type Unchecked = EnteredValue & { again(): Promise<void> }

const valueIn = ({ target, finishedValue }: EnteredValue, field: string) =>
  finishedValue ? finishedValue(field) : target[field]

/** The user has gone on meanwhile: no late answer may follow the value. */
export const isStale = (typed: EnteredValue) => valueIn(typed, typed.field) !== typed.value || !typed.isOpen()

const targetsOf = (pairs: readonly ReferPair[]) => pairs.map(({ target }) => target)

/**
 * Has those fields written that nothing newer than the entry has come into, and gives the names of all that were. Until a
 * row is found, the record remembers what goes with the code before.
 */
export function letFollow(
  entered: EnteredValue,
  entry: RecordEntry,
  pairs: readonly ReferPair[],
  write: (open: ReferPair[]) => string[],
  isFound = false,
): string[] {
  const { target: record, field, value } = entered
  const hasValue = () => isBlank(valueIn(entered, field)) || valueIn(entered, field) === value
  const follows = pairs.filter(({ target }) => (target === field ? hasValue() : entry.mayWrite(target)))
  const open = follows.filter(({ target }) => !isMeantForNext(record, field, target, isFound))
  const before = { ...record }
  const written = write(open)
  // What stays as it was goes with the found row, too.
  const settled = isFound ? [...written, ...targetsOf(follows)] : written
  entry.wrote(hasValue() ? [...settled, field] : settled)
  const code = openCode(record, field)
  if (isFound) closeCode(record, field, targetsOf(pairs))
  else if (code) {
    for (const name of written)
      if (name !== field && !isBlank(before[name])) code.emptied[name] ??= before[name]
    code.value = valueIn(entered, field)
    code.isText = !isBlank(code.value)
    code.unknownSince ??= entry.moment
    if (!code.isText) delete code.textUntil
  }
  return written
}

interface Filling {
  field: string
  pairs: readonly ReferPair[]
  /** Those that may be written. */
  open: readonly ReferPair[]
  keyfield?: string | undefined
  keep?: Keep | undefined
  /** It was picked for the text that somebody had typed. */
  isForTyped?: boolean
}

/** Whether a row is the one that the record had before the code was entered, whatever somebody has changed beside it. */
const isFormer = ({ former }: OpenCode, row: Row, { field, pairs, keyfield }: Omit<Filling, 'open'>) =>
  [keyColumn(pairs, field), keyfield || keyColumn(pairs, field)].every((column = '') => {
    const held = textOf(former[pairs.find((pair) => pair.column === column)?.target ?? '']).trim()
    return held && held === textOf(row[column]).trim()
  })

/** Fills a record from the row that its code stands for. The one of the code before finds all as it was. */
function fillFound(record: Row, row: Row, filling: Filling): string[] {
  const { field, open, keep } = filling
  const code = openCode(record, field)
  if (!code || !isFormer(code, row, filling)) return fillFrom(record, open, row, keep)
  const back = Object.keys(code.emptied).filter(
    (name) =>
      (isBlank(record[name]) || !hasEntry(record, name)) &&
      open.some(({ target }) => target === name.split('$')[0]),
  )
  for (const name of back) record[name] = code.emptied[name]
  const own = open.filter(({ target }) => target === field)
  return [...fillFrom(record, own, row, keep), ...back]
}

/** The row of the code that a refused text was typed over, as far as the record has it. */
export function replacedRow(record: Row, field: string, pairs: readonly ReferPair[]): Row | undefined {
  const code = openCode(record, field)
  if (!code || isBlank(code.replaced) || !isBlank(record[field])) return undefined
  return Object.fromEntries(pairs.map(({ target, column }) => [column, code.former[target]]))
}

/** Fills a record from a row that was picked: all anew, or what a typed one would have brought in place of an unknown code. */
export function fillPicked(record: Row, row: Row, filling: Omit<Filling, 'open'>): string[] {
  const { field, pairs } = filling
  if (isBlank(record[field])) enterCode(record, field, '')
  const code = openCode(record, field)
  const isCorrected = code?.unknownSince !== undefined && textOf(code.value) === textOf(record[field])
  if (!isCorrected) closeCode(record, field, [])
  else if (!filling.isForTyped) leaveText(code)
  const isMeant = ({ target }: ReferPair) => isMeantForNext(record, field, target, true)
  const kept = pairs.filter(isMeant)
  const written = fillFound(record, row, { ...filling, open: pairs.filter((pair) => !kept.includes(pair)) })
  closeCode(record, field, targetsOf(pairs))
  return [...written, ...targetsOf(kept)]
}

/**
 * Fills the fields that depend on what was typed or picked, or empties them. Callers do it in `pending.during`, and tell
 * whom it concerns what was written.
 */
export async function followReference(pending: Pending, given: EnteredReference): Promise<Checked> {
  const option = isReferOption(given.value) ? given.value : undefined
  const entered = option ? { ...given, value: option.value } : given
  const { settings, pairs, column, target, field, value, writable, keep, again } = entered
  const { find = findRow, tell = tellFailure } = entered
  const { refertype = '', referfield = '', autocheck } = settings
  const asked = entered.ask()
  // What the script has written at once is not the user's.
  const entry =
    entered.since ?? beginEntry(target, { moment: entered.moment, valueIn: entered.finishedValue })
  const follow = (write: (open: ReferPair[]) => string[], isFound?: boolean) =>
    letFollow(entered, entry, pairs, write, isFound)
  const { refused, filter } = await asked
  if (refused) return { outcome: 'refused', written: follow((open) => clearFilled(target, open)) }
  if (entered.isDropDown) {
    const row = option && (await wholeRow(refertype, option.data, pairs))
    if (isStale(entered)) return { outcome: 'stale', written: [] }
    forgetLost(pending, entered)
    const write = (open: ReferPair[]) =>
      row ? fillFrom(target, open, row, keep) : clearFilled(target, open, isBlank(value) ? undefined : field)
    return { outcome: 'found', written: follow(write, !!row) }
  }
  if (column === undefined) return { outcome: 'unasked', written: [] }
  const code = openCode(target, field)
  forgetLost(pending, entered)
  let found: Found = null
  try {
    const question = { refertype, column, value, pairs, condition: filter, columns: referfield }
    if (!isBlank(value)) found = await find(question)
  } catch (error) {
    if (isStale(entered)) return { outcome: 'stale', written: [] }
    tell(error)
    const isLost = error instanceof TransportError
    const written = follow((open) =>
      isLost
        ? checkLater(pending, { ...entered, again: () => again(entry) }, open)
        : clearFilled(target, open, field),
    )
    return { outcome: 'failed', written }
  }
  const row = found && !Array.isArray(found) ? found : undefined
  if (isStale(entered)) {
    // What was entered until now went with the row that this code has.
    if (code && row) code.unknownSince = code.unknownSince === undefined ? undefined : newMoment()
    else if (code) {
      code.unknownSince ??= entry.moment
      if (!found && !isOn(autocheck)) code.textUntil = newMoment()
    }
    return { outcome: 'stale', written: [] }
  }
  if (row) {
    const filling = { field, pairs, keyfield: column, keep }
    const isNews = !code || code.unknownSince !== undefined || !isFormer(code, row, filling)
    const written = follow((open) => fillFound(target, row, { ...filling, open: writable(open) }), true)
    return { outcome: isNews ? 'found' : 'held', written }
  }
  const outcome = found ? 'several' : 'unknown'
  const isChecked = isOn(autocheck)
  if (!isBlank(value) && (isChecked || outcome === 'several')) pending.rejections++
  // A free text stays, without what the value before has brought along.
  const written = follow((open) => clearFilled(target, open, isChecked ? undefined : field))
  return { outcome, written }
}

/**
 * Keeps a value whose look-up was lost for the next save. What the value before has brought along goes at once: gives the
 * names of these fields.
 */
export function checkLater(pending: Pending, typed: Unchecked, pairs: readonly ReferPair[]): string[] {
  const { target, field, value } = typed
  const cleared = clearFilled(target, pairs, field)
  target[field] = value
  keepLost(pending, typed)
  return cleared
}

function keepLost(pending: Pending, typed: Unchecked, isDropped = false): void {
  const { target, field, again } = typed
  forgetLost(pending, typed)
  pending.lost.push({ target, field, again, isStale: () => isStale(typed), isDropped })
}

/** So long hands rest between two fields while somebody enters from paper, without a look at the screen. */
const handsRest = 700

const openDialogs = () =>
  [...document.querySelectorAll('[role=dialog]')].filter((dialog) => dialog.getClientRects().length).length

/**
 * To be called when a text was typed: opens its list later, if that doesn't know the text or only the user can tell the
 * row. Nobody has asked for it, so whoever goes on, writes elsewhere or opens something is told instead: a list would take
 * the next lines, or lie over a question. A save that was clicked meanwhile doesn't go on.
 */
export function beginOffer(
  pending: Pending,
  text: string,
  openList: () => Promise<void>,
): () => Promise<void> {
  const isWritingOn = followWriter()
  const dialogs = openDialogs()
  const hasGoneOn = () => isWritingOn() || openDialogs() > dialogs
  const rested = Date.now() + handsRest
  return () =>
    pending.during(async () => {
      if (!hasGoneOn()) await new Promise((later) => setTimeout(later, rested - Date.now()))
      await (hasGoneOn() ? tellMistyped(text, 'choice') : openList())
      await pending.stopClicked()
    })
}

/** The answer came while the user was typing on. They may yet go back to the text that it was for. */
export function keepDropped(pending: Pending, typed: Unchecked): void {
  if (typed.isOpen()) keepLost(pending, typed, true)
}

/** For a field that the user leaves: if it has the text of a dropped answer again, that is looked up anew. */
export async function askDropped(pending: Pending, left: Field): Promise<void> {
  const entry = pending.lost.find((one) => one.isDropped && !one.isStale() && isSameField(one, left))
  await entry?.again()
}

type Field = Pick<EnteredValue, 'target' | 'field'>

const isSameField = (one: Field, other: Field) =>
  toRaw(one.target) === toRaw(other.target) && one.field === other.field

/** The field needs its lost look-up no more. */
export function forgetLost(pending: Pending, entered: EnteredValue): void {
  pending.lost = pending.lost.filter((entry) => !entry.isStale() && !isSameField(entry, entered))
}
