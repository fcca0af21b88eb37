import { isBlank } from '@common/blank'
import { tellFailure } from '@/lib/tell-failure'
import type { Host, Row } from '../host'
import { beginEntry } from '../record/written'
import { askOnce, lookUp, type Found, type LookUp } from './ask'
import { checkLater, forgetLost } from './check'
import { clearFilled, fillFrom, type Keep, type ReferPair } from './fill'
import type { Reference } from './reference-list'

/** A reference whose other fields follow from its value, without anybody having typed that. */
export interface Completed extends Reference {
  /** What it empties when it is empty itself, when its list doesn't know its value, or when several rows have it. */
  empties(isEmpty: boolean, isSeveral: boolean): readonly ReferPair[]
}

export interface Completion {
  keep?: Keep
  /** Whether another record has come meanwhile. */
  isLeft?: (() => boolean) | undefined
  ask?: (question: LookUp) => ReturnType<typeof lookUp>
  /** Whose saves ask again for what the server has not answered. Without it nothing of the record is saved. */
  savedBy?: Host | undefined
  /** Whether the next save takes the record along. */
  isSaved?: () => boolean
  /** What a field's value is looked up by. */
  keyOf?: (value: unknown) => unknown
  /** A further condition, from the form's scripts. */
  conditionOf?: ((reference: Reference) => Promise<string>) | undefined
  /** Hears at once which fields were written: the next moment somebody may type into them. */
  onWritten?: (fields: readonly string[], reference: Reference) => void
  /** All is there that the server has answered for. After a lost look-up it comes again. */
  onEnd?: () => unknown
}

/**
 * Brings a record's other fields in step with its references. Somebody may be typing into it: what was entered since it
 * began stays.
 */
export async function complete(
  record: Row,
  references: readonly Completed[],
  {
    keep,
    isLeft,
    ask: askFirst = askOnce(lookUp),
    savedBy,
    isSaved,
    keyOf = (value) => value,
    conditionOf,
    onWritten,
    onEnd,
  }: Completion,
): Promise<void> {
  const entry = beginEntry(record)
  const opened = savedBy?.record

  function questionOf({ field, column, pairs, refertype }: Reference): LookUp | undefined {
    const value = keyOf(record[field])
    return column && !isBlank(value) ? { refertype, column, value, pairs } : undefined
  }

  /** What was entered since the first time stays then, too. */
  function askLater(rest: readonly Completed[], field: string): void {
    if (!savedBy) return
    const { pending } = savedBy
    const isOpen = () => savedBy.record === opened && !isLeft?.()
    const lost = { target: record, field, value: record[field], isOpen }
    async function again(): Promise<void> {
      if (isSaved?.() === false) return
      forgetLost(pending, lost)
      await fill(rest, askTogether())
    }
    checkLater(pending, { ...lost, again }, [])
  }

  async function fill(some: readonly Completed[], ask: NonNullable<Completion['ask']>): Promise<void> {
    // All at once. Where one fills the field of another, that is asked for anew below.
    if (!conditionOf) for (const question of some.map(questionOf)) if (question) void ask(question)

    for (const [place, reference] of some.entries()) {
      const { field, pairs } = reference
      const question = questionOf(reference)
      const isEmpty = isBlank(record[field])
      if (!entry.mayWrite(field, field) || (!question && !isEmpty)) continue
      const condition = question && (await conditionOf?.(reference))
      const found = question
        ? await ask(condition === undefined ? question : { ...question, condition })
        : null
      if (isLeft?.()) return
      if (!entry.mayWrite(field, field) || isBlank(record[field]) !== isEmpty) continue
      if (found === 'lost') askLater(some.slice(place), field)
      if (typeof found === 'string') continue
      const open = (pairs: readonly ReferPair[]) =>
        pairs.filter(({ target }) => entry.mayWrite(target, field))
      const row = meantRow(found, record, field, open(pairs))
      const written = row
        ? fillFrom(record, open(pairs), row, keep)
        : clearFilled(record, open(reference.empties(isEmpty, Boolean(found))))
      entry.wrote(written, field)
      onWritten?.(written, reference)
    }
    await onEnd?.()
  }
  await fill(references, askFirst)
}

let together: Completion['ask']

/** A save asks for all lines at once: those with the same default share the answer, and its failure is told once. */
function askTogether(): NonNullable<Completion['ask']> {
  if (!together) queueMicrotask(() => (together = undefined))
  return (together ??= askOnce((question) => lookUp(question, tellFailure)))
}

/** Nobody is there to choose among several rows: the one counts that has what the record holds beside the field. */
function meantRow(found: Found, record: Row, field: string, pairs: readonly ReferPair[]): Row | null {
  if (!Array.isArray(found)) return found
  const held = pairs.filter(
    ({ target, column }) =>
      target !== field && !isBlank(record[target]) && found.some((one) => column in one),
  )
  const [row, ...others] = found.filter((one) =>
    held.every(({ target, column }) => String(one[column]) === String(record[target])),
  )
  return row && !others.length ? row : null
}
