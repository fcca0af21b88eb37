import type { GridColumn } from '@common/design'
import { columnKind } from '@common/fields/column-kinds'
import {
  columnWidth,
  isColumnGroup,
  shareRoom,
  type ColumnGroup,
  type ColumnOrGroup,
  type LeafColumn,
} from './columns'

export type Side = 'left' | 'right' | ''

export interface PlacedColumn extends LeafColumn {
  side: Side
  width: number
  /** Where it stands in the unscrolled table. */
  left: number
  /** Its distance from the edge that it holds to while it is fixed. */
  offset: number
  /** It is the fixed column next to those that scroll. */
  isInner: boolean
}

const sideOf = ({ column: { fixed }, group }: LeafColumn): Side =>
  !group && (fixed === 'left' || fixed === 'right') ? fixed : ''

const sides: readonly Side[] = ['left', '', 'right']

/** From left to right as the table shows them, whatever their design has between the fixed ones. */
export const fromLeft = (entries: readonly ColumnOrGroup[]): ColumnOrGroup[] =>
  sides.flatMap((side) =>
    entries.filter((entry) => (isColumnGroup(entry) ? '' : sideOf({ column: entry })) === side),
  )

/**
 * The columns as the table has them: fixed ones at the edges, and with widths that fill the room. What their figures
 * need goes before the design.
 */
export function placeColumns(
  columns: readonly LeafColumn[],
  room: number,
  least?: ReadonlyMap<GridColumn, number>,
): PlacedColumn[] {
  const ordered = sides.flatMap((side) => columns.filter((column) => sideOf(column) === side))
  const widths = shareRoom(
    ordered.map(({ column }) => ({ ...columnWidth(column.width), least: least?.get(column) ?? 0 })),
    room,
  )
  const whole = widths.reduce((sum, width) => sum + width, 0)
  let end = 0
  return ordered.map((column, place) => {
    const side = sideOf(column)
    const width = widths[place] ?? 0
    const left = end
    end += width
    const neighbour = ordered[side === 'left' ? place + 1 : place - 1]
    const isInner = !!side && !!neighbour && sideOf(neighbour) !== side
    return { ...column, side, width, left, offset: side === 'right' ? whole - end : left, isInner }
  })
}

/** Where a fixed column stands in the scrolled table. */
export function scrolledLeft(
  { side, left, width, offset }: PlacedColumn,
  scrollLeft: number,
  room: number,
): number {
  return side === 'right' ? Math.min(left, scrollLeft + room - offset - width) : scrollLeft + offset
}

export interface HeaderCell {
  /** Absent for a header over several columns. */
  column?: PlacedColumn
  group?: ColumnGroup
  span: number
}

/** The upper header row; the columns of its groups stand in the second one. */
export function headerCells(columns: readonly PlacedColumn[]): HeaderCell[] {
  const cells: HeaderCell[] = []
  for (const column of columns) {
    const last = cells.at(-1)
    if (column.group && last?.group === column.group) last.span++
    else cells.push(column.group ? { group: column.group, span: 1 } : { column, span: 1 })
  }
  return cells
}

export type HeaderMark = 'alarm' | 'editable' | ''

export interface HeaderLook {
  mark: HeaderMark
  star: '' | 'red' | 'accent'
}

/** How a header tells what its cells want. */
export function headerLook(
  column: GridColumn,
  { isEditable, isRequired, isPlain }: { isEditable: boolean; isRequired: boolean; isPlain: boolean },
): HeaderLook {
  const { holds } = columnKind(column)
  if (holds === 'data' && !isPlain) {
    if (column.label?.includes('!')) return { mark: 'alarm', star: '' }
    return { mark: isEditable ? 'editable' : '', star: isRequired ? 'red' : '' }
  }
  if (!isEditable) return { mark: '', star: '' }
  const isAccent = holds !== 'row'
  return { mark: 'editable', star: isRequired ? (isAccent ? 'accent' : 'red') : '' }
}
