import { isOn, type GridColumn } from '@common/design'
import { fieldOf } from '@common/fields/field'
import { foldCase } from '@common/fold-case'
import { referPairs } from '@/components/host/refer'
import { isEditable } from '../core/edit-walk'
import { referSettings } from './references'

/** The fields that a reference column fills, its own one among them. */
export function filledBy(column: GridColumn): string[] {
  const { autorefer, referfield, retfield } = referSettings(column)
  const isFilling = fieldOf(column).holds === 'reference' && isOn(autorefer)
  return isFilling ? referPairs(referfield, retfield).map(({ target }) => target) : []
}

const fills = (column: GridColumn, { field = '' }: GridColumn) => filledBy(column).includes(field)

const areMutual = (one: GridColumn, other: GridColumn) =>
  one.field !== other.field && fills(one, other) && fills(other, one)

const listOf = (column: GridColumn) => foldCase(referSettings(column).refertype ?? '')

/**
 * Whether two columns stand for one row of a reference list, as its code and its name do. A customer and a contact may
 * bring each other along, too, but each has a list of its own.
 */
export const areTwins = (one: GridColumn, other: GridColumn): boolean =>
  areMutual(one, other) && listOf(one) === listOf(other)

/** A warehouse comes after the product that brings one along, and a name, which several may have, after its code. */
function comesBefore(one: GridColumn, other: GridColumn): boolean {
  if (!areMutual(one, other)) return one.field !== other.field && fills(one, other)
  // Each of them may list itself first: then neither does.
  return [one, other].every((column) => {
    const fields = filledBy(column)
    return fields.indexOf(one.field ?? '') < fields.indexOf(other.field ?? '')
  })
}

function inReferOrder<Entry extends { column: GridColumn }>(entries: readonly Entry[]): Entry[] {
  const left = [...entries]
  const ordered: Entry[] = []
  while (left.length) {
    const next = left.findIndex(({ column }) => !left.some((other) => comesBefore(other.column, column)))
    ordered.push(...left.splice(Math.max(next, 0), 1))
  }
  return ordered
}

/**
 * The columns of a row in the order in which many values are written at once. What others compute or bring along comes
 * first, then references, and last what was entered beside them: each has the last word over the ones before it.
 */
export function inWritingOrder<Entry extends { column: GridColumn }>(entries: readonly Entry[]): Entry[] {
  const entered = entries.filter(({ column }) => isEditable(column))
  const isReference = ({ column }: Entry) => fieldOf(column).holds === 'reference'
  return [
    ...entries.filter((entry) => !entered.includes(entry)),
    ...inReferOrder(entered.filter(isReference)),
    ...entered.filter((entry) => !isReference(entry)),
  ]
}
