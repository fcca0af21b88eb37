import type { GridColumn } from '@common/design'
import { textOf } from '@/lib/format/text'
import type { Row } from '@/components/host/host'
import { captionsOf } from './captions'

const counted = /^(.*\d)\s*(\p{L}+)$/u
/** One of these holds several of what others count. */
const packs =
  /^(?:[打箱盒包袋捆扎托筐罗双對对副套]|doz(?:en)?|dz|box|case|carton|ctn|crate|pack|pkt|packet|pallet|pair|set|roll|bag|bundle)$/
const measures =
  /^(?:[毫千]?克|公?斤|吨|[毫厘分]?米|公里|毫?升|[mk]?g|t|lb|oz|[mck]?m|in|ft|yd|[mcdh]?l|gal)$/

/** "Boxes" are counted as "box". */
const singular = (unit: string) => unit.toLowerCase().replace(/(?<=x)es$|(?<=..)s$/, '')

/** Whether a number is written with a unit: its line knows more of that than its column. */
export const isCounted = (entered: unknown): boolean => counted.test(textOf(entered).trim())

/**
 * A number without the unit that its line or column names: "3箱", "3 kg". One in packs that neither knows is none, nor is
 * one in another measure or another of the units that lines may have: 500 g are not 500 kg.
 */
export function inOwnUnit(
  entered: unknown,
  row: Row,
  { label }: GridColumn,
  columns: readonly GridColumn[],
  dataSets?: Row,
): unknown {
  const [, number, written = ''] = counted.exec(textOf(entered).trim()) ?? []
  if (!written) return entered
  const unit = singular(written)
  const title = textOf(label)
  const names = [...Object.values(row).map(textOf), ...(title.match(/\p{Script=Han}+|[a-z]+/giu) ?? [])]
  /** The units "Box" and "Box of 6", say, by their first word. */
  const choices = columns.flatMap((column) =>
    captionsOf(column, dataSets).map((choice) => ({
      name: singular(choice.label.split(' ', 1)[0] ?? ''),
      isHeld: textOf(choice.value) === textOf(row[column.field ?? '']),
    })),
  )
  const own = [...names.map(singular), ...choices.flatMap(({ name, isHeld }) => (isHeld ? name : []))]
  if (own.includes(unit) || (/\p{Script=Han}/u.test(unit) && title.includes(unit))) return number
  const others = choices.map(({ name }) => name)
  const isOther =
    packs.test(unit) ||
    others.includes(unit) ||
    (measures.test(unit) && [...own, ...others].some((name) => measures.test(name)))
  return isOther ? NaN : entered
}
