import { toRaw } from 'vue'
import type { Row } from '../host'
import type { ReadText } from './row-texts'
import type { OpenCode } from './written'

/** What the page knows of a row beside its values: nothing of it is sent, stored or seen by scripts. */
export interface RowMemory {
  /** The row as it stands in its record now. */
  row: Row
  /** What it held when the form loaded or made it. */
  start?: Row
  /** When somebody has entered what was written into each field last. Defaults are nobody's entry. */
  written?: Map<string, number>
  /** Codes that somebody has entered and whose rows have not come, by field. */
  codes?: Map<string, OpenCode>
  /** The entries that have been looked up, be it that newer ones kept their answers out. */
  answered?: string[]
  /** A script has begun the line by its entries. */
  isNews?: boolean
  /** The number that a copied line began with. */
  copynumber?: unknown
  /** For its files while it names no key yet: all upload controls of a line have the same. */
  filekey?: string
  /** Texts that hold records, and are records while the page shows them. */
  texts?: Map<string, ReadText>
}

const memories = new WeakMap<Row, RowMemory>()

export function memoryOf(shown: Row): RowMemory {
  const row = toRaw(shown)
  const memory = memories.get(row) ?? { row }
  memories.set(row, memory)
  return memory
}

/** The row, or the copy that a script has put in its place since. */
export const rowNow = (row: Row): Row => memoryOf(row).row

/** Scripts put copies in the place of rows: what is known of these goes on with them. */
export function recogniseCopies(rows: ReadonlySet<Row>, before: ReadonlySet<Row>): void {
  const fresh = [...rows].filter((row) => row.sys_zolvaguid && !before.has(row))
  if (!fresh.length) return
  const gone = new Map([...before].filter((row) => !rows.has(row)).map((row) => [row.sys_zolvaguid, row]))
  for (const row of fresh) {
    const former = gone.get(row.sys_zolvaguid)
    // Two copies of one row are two rows.
    if (former && gone.delete(row.sys_zolvaguid)) memories.set(row, Object.assign(memoryOf(former), { row }))
  }
}
