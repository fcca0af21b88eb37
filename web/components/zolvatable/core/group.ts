import { uuid } from '@/lib/format/keys'
import type { Row } from '@/components/host/host'
import { sumOf } from './sums'

export function groupSums(members: readonly Row[], summed: readonly string[]): Row {
  return Object.fromEntries(summed.map((field) => [field, sumOf(members, field) ?? 0]))
}

/**
 * One row for each combination of texts, in the order in which they first come, with the rows that it stands for. A group
 * keeps its identity in `known`, so that it stays open while its rows change.
 */
export function buildGroups(
  rows: readonly Row[],
  fields: readonly string[],
  textIn: (row: Row, field: string) => string,
  summed: readonly string[],
  known: Map<string, string>,
): Map<Row, Row[]> {
  const groups = new Map<string, Row[]>()
  for (const row of rows) {
    const key = JSON.stringify(fields.map((field) => textIn(row, field).trim()))
    const members = groups.get(key)
    if (members) members.push(row)
    else groups.set(key, [row])
  }
  return new Map(
    Array.from(groups, ([key, members]) => {
      const guid = known.get(key) ?? uuid()
      known.set(key, guid)
      const first = members[0] ?? {}
      const values = Object.fromEntries(fields.map((field) => [field, first[field]]))
      // Scripts find the rows by this name, unless it is that of a field.
      const forScripts = 'items' in first ? {} : { items: members }
      return [{ ...forScripts, ...values, ...groupSums(members, summed), sys_zolvaguid: guid }, members]
    }),
  )
}
