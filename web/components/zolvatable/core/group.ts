import { uuid } from '@/lib/format/keys'
import type { Row } from '@/components/host/host'
import { sumOf } from './sums'
import { textOf } from '@/lib/format/text'

export interface GroupRow extends Row {
  sys_zolvaguid: string
  /** The rows that it stands for. */
  items: Row[]
}

export function groupSums(members: readonly Row[], summed: readonly string[]): Row {
  return Object.fromEntries(summed.map((field) => [field, sumOf(members, field) ?? 0]))
}

/**
 * One row for each combination of values, in the order in which they first come. A group keeps its identity in `known`,
 * so that it stays open while its rows change.
 */
export function buildGroups(
  rows: readonly Row[],
  fields: readonly string[],
  summed: readonly string[],
  known: Map<string, string>,
): GroupRow[] {
  const groups = new Map<string, Row[]>()
  for (const row of rows) {
    const key = JSON.stringify(fields.map((field) => textOf(row[field]).trim()))
    const members = groups.get(key)
    if (members) members.push(row)
    else groups.set(key, [row])
  }
  return Array.from(groups, ([key, items]) => {
    const guid = known.get(key) ?? uuid()
    known.set(key, guid)
    const values = Object.fromEntries(fields.map((field) => [field, items[0]?.[field]]))
    return { ...values, ...groupSums(items, summed), sys_zolvaguid: guid, items }
  })
}
