import { isBlank } from './blank'
import { isOff, isOn } from './design'

/**
 * One column in a user's layout of a grid. Of a column of the design only what its user has changed stands there: all
 * else follows the design. Layouts that were stored before this was so name every column with all it had.
 */
export interface ColumnRecord {
  /** The column's identity. */
  field: unknown
  key?: unknown
  /** A column that the user has added has all its settings here. */
  useradded?: unknown
  visible?: unknown
  fixed?: unknown
  width?: number | string | undefined
  /**
   * Its place. Where the user has left the order of the design alone, no column has one, and the user's own stand behind it
   * as they do in the layout.
   */
  sortindex?: number
}

/** A column as its design has it. */
export interface DesignedColumn {
  identity: string
  visible?: unknown
  fixed?: unknown
  width?: unknown
}

const textOf = (value: unknown) => (isBlank(value) ? '' : String(value))

/** What a layout changes about a design, whose columns come in their order. */
export function ownChanges<Column extends ColumnRecord>(
  layout: readonly Column[],
  design: readonly DesignedColumn[],
): Column[] {
  const designed = new Map(design.map((column) => [column.identity, column]))
  const ordered = [...layout].sort((a, b) => placeOf(a) - placeOf(b))
  const isMoved = !keepsOrder(ordered, [...designed.keys()])
  return ordered.flatMap((record) => {
    const { sortindex, ...settings } = record
    const place = isMoved && sortindex !== undefined ? { sortindex } : {}
    const column = designed.get(String(record.field))
    if (isOn(record.useradded) || !column) return [{ ...settings, ...place } as Column]
    const { field, key = field, visible, fixed, width } = record
    const changes = {
      ...place,
      // Nobody can show what the design hides.
      ...(isOff(visible) && !isOff(column.visible) && { visible: false }),
      ...(fixed !== undefined && textOf(fixed) !== textOf(column.fixed) && { fixed }),
      ...(!isBlank(width) && textOf(width) !== textOf(column.width) && { width }),
    }
    return Object.keys(changes).length ? [{ field, key, ...changes } as unknown as Column] : []
  })
}

const placeOf = ({ sortindex }: ColumnRecord) => Number(sortindex ?? Number.MAX_VALUE)

/**
 * Whether the columns stand as the design has them, with the user's own ones at the end. Servers can't tell where a column
 * without a key stands, and leave it where it is.
 */
function keepsOrder(ordered: readonly ColumnRecord[], design: readonly string[]): boolean {
  const places = ordered
    .filter(({ sortindex }) => sortindex !== undefined)
    .map(({ field, useradded }) => (isOn(useradded) ? design.length : design.indexOf(String(field))))
  return places.every((place, index) => place >= (places[index - 1] ?? 0))
}
