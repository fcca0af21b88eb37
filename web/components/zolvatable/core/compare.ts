import { isBlank } from '@common/blank'
import { dateIn, type TimeUnit } from '@common/read-date'
import { writtenAlike } from '@common/rounding'
import { textOf } from '@/lib/format/text'
import { amountOf } from './amount'
import { dateTexts, endsOf } from './dates'

export type Comparison = '=' | '!=' | '>' | '>=' | '<' | '<='

/** What cells show of a column's values. */
interface Shown {
  /** The decimals of numbers. */
  digits?: number | undefined
  /** The shortest time of dates and times. */
  unit?: TimeUnit | undefined
}

type Ordered = string | number

/** A value that is compared stands for all from the first to the last that cells show like it. */
const answers: Record<Comparison, (own: Ordered, first: Ordered, last: Ordered) => boolean> = {
  '=': (own, first, last) => own >= first && own <= last,
  '!=': (own, first, last) => !(own >= first && own <= last),
  '>': (own, _first, last) => own > last,
  '>=': (own, first) => own >= first,
  '<': (own, first) => own < first,
  '<=': (own, _first, last) => own <= last,
}

/**
 * Whether the values of rows compare so with the one that is wanted. A missing value counts as the empty text; a missing
 * number is like no other, and a missing date or time neither before nor after another, as in lists.
 */
export function comparing(
  kind: string,
  compare: Comparison,
  wanted: unknown,
  { digits, unit }: Shown = {},
): (own: unknown) => boolean {
  const answer = answers[compare]
  if (kind === 'number') {
    const [first, last] = writtenAlike(amountOf(wanted), digits)
    return (own) => !isBlank(own) && !isBlank(wanted) && answer(amountOf(own), first, last)
  }
  const read = dateTexts[kind]
  if (!read) return (own) => answer(textOf(own), textOf(wanted), textOf(wanted))
  const date = unit && dateIn(wanted)
  const [first = '', last = ''] = (date ? endsOf(date, unit) : [wanted, wanted]).map(read)
  const isBefore = compare.startsWith('<')
  return (own) => !(isBefore && isBlank(own)) && answer(read(own), first, last)
}

/** The same for a single value. */
export const doCompare = (kind: string, compare: Comparison, own: unknown, wanted: unknown): boolean =>
  comparing(kind, compare, wanted)(own)
