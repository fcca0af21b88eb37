import type { GridColumn } from '@common/design'
import { textOf } from '@/lib/format/text'
import type { Row } from '@/components/host/host'

const counted = /^(.*\d)\s*(\p{Script=Han}+)$/u
/** One of these holds several of what others count. */
const packs = /^[打箱盒包袋捆扎托筐罗双對对副套]$/

/** A number without the unit that its line or column names: "3箱". One in packs that neither knows is none. */
export function inOwnUnit(entered: unknown, row: Row, { label }: GridColumn): unknown {
  const [, number, unit = ''] = counted.exec(textOf(entered).trim()) ?? []
  if (!unit) return entered
  const isOwn = textOf(label).includes(unit) || Object.values(row).includes(unit)
  return isOwn ? number : packs.test(unit) ? NaN : entered
}
