import { isBlank } from '@common/blank'
import { isOn, type ControlDescriptor } from '@common/design'
import { fieldOf } from '@common/fields/field'
import { holdsNumbers } from '@common/fields/source-types'
import { mostDigits, readNumber } from '@common/read-number'
import { storedNumber } from '@common/rounding'
import type { RowFromClient } from '@common/wire/record'
import { getDateTime } from '@/lib/format/dates'
import { textOf } from '@/lib/format/text'
import { readValue } from '@/lib/read-value'
import type { BodyItem, FormHost, HeadItem, Host, Row } from '../host'
import { headInputsOf } from '../parts'
import type { Keep } from '../refer'

type Items = Record<string, Pick<HeadItem | BodyItem, 'dbtype' | 'precision'>>

/** For number fields: scripts add their values up, and would join texts. */
export function asNumber(value: unknown): unknown {
  const isExact = typeof value === 'string' && value.replace(/\D/g, '').length <= mostDigits
  return isExact ? (readNumber(value) ?? value) : value
}

/** A row whose number fields hold numbers, whatever it was written by. */
export function withNumbers<Kept extends Row>(items: Items, row: Kept): Kept {
  const texts = Object.keys(items).filter(
    (field) => typeof row[field] === 'string' && holdsNumbers(items[field]),
  )
  return texts.length
    ? { ...row, ...Object.fromEntries(texts.map((field) => [field, asNumber(row[field])])) }
    : row
}

/**
 * A record's head or one of its rows in the terms of its model, as it is sent: scripts write dates, which JSON would move
 * to universal time, and sums with the traces of binary arithmetic. What is as it was `before` is nobody's entry, and stays.
 */
export function inModelTerms<Kept extends Row>(items: Items, row: Kept, before?: Row): Kept {
  const changes = Object.keys(items).flatMap((field) => {
    const value = modelValue(items[field], row[field])
    const isUntouched = typeof value === 'number' && row[field] === before?.[field]
    return isUntouched || value === row[field] ? [] : [[field, value] as const]
  })
  return changes.length ? { ...row, ...Object.fromEntries(changes) } : row
}

function modelValue(item: Items[string] | undefined, value: unknown): unknown {
  // Fields without a time take the day of it.
  if (value instanceof Date) return getDateTime(value).replace(' 00:00:00', '')
  return typeof value === 'number' && holdsNumbers(item) ? storedNumber(value, item?.precision) : value
}

/**
 * Number boxes empty a field by `undefined`, and scripts by `delete`. The server keeps what is absent, so these say `null`:
 * the fields that were there before, if only as emptied ones of a draft, or may have been stored since.
 */
export function emptiedIn(
  items: Items,
  row: Row,
  before: Row | undefined,
  unsure: readonly string[] = [],
): RowFromClient {
  const emptied = Object.keys(items).filter(
    (field) => row[field] === undefined && (before?.[field] !== undefined || unsure.includes(field)),
  )
  return Object.fromEntries(emptied.map((field) => [field, null]))
}

export const emptiedFields = ({
  data,
  headitems,
  headbefore,
  unanswered,
}: Pick<FormHost, 'data' | 'headitems' | 'headbefore' | 'unanswered'>): RowFromClient =>
  emptiedIn(headitems, data, headbefore, unanswered.fields)

/** What a box or a switch stands for when it is ticked and when it is not. Lists are asked in texts. */
export function tickEndsOf({ isfilter, options = {} }: ControlDescriptor): { on: unknown; off: unknown } {
  const { trueval, falseval } = options
  const [on, off] = isOn(isfilter) ? ['1', '0'] : [true, false]
  return { on: isBlank(trueval) ? on : trueval, off: isBlank(falseval) ? off : falseval }
}

/**
 * For values that reach fields in other ways than through their own controls. `onLimited` hears what was given and what a
 * field has kept of it.
 */
export function keepIn(
  items: Items,
  controls: readonly ControlDescriptor[],
  onLimited?: (given: string, kept: string) => void,
): Keep {
  return (field, given) => {
    const limits = controls
      .filter((control) => control.field === field)
      .map((control) => fieldOf(control).limits)
      .find(Boolean)
    const { value, fault } = limits ? readValue(given, limits) : { value: given }
    if (fault === 'limited') onLimited?.(textOf(given), textOf(value))
    const kept = fault === 'unread' ? given : value
    return holdsNumbers(items[field]) ? asNumber(kept) : kept
  }
}

/** The same for the fields of a form's head, or for its filters. */
export function headKeep(host: Host, isFilter = false, onLimited?: Parameters<typeof keepIn>[2]): Keep {
  const controls = headInputsOf(host).filter(({ isfilter }) => isOn(isfilter) === isFilter)
  return keepIn(isFilter ? {} : host.headitems, controls, onLimited)
}
