import { toRaw } from 'vue'
import type { Row } from '@/components/host/host'

/** Finds rows in a list that may have been sent anew since: each as the list has it now, or nothing. */
export function finderIn(rows: readonly Row[]): (row: Row) => Row | undefined {
  const here = new Set(rows)
  let byIdentity: Map<unknown, Row> | undefined
  return (wanted) => {
    const row = toRaw(wanted)
    if (here.has(row)) return row
    byIdentity ??= new Map(rows.map((one) => [one.sys_zolvaguid, one]))
    return row.sys_zolvaguid ? byIdentity.get(row.sys_zolvaguid) : undefined
  }
}
