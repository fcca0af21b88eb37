import type { CSSProperties } from 'vue'
import { isOff, isOn, type GridColumn } from '@common/design'
import {
  columnTree,
  columnWidth,
  isColumnGroup,
  leastWidth,
  type ColumnOrGroup,
  type Width,
} from '@/components/zolvatable/core/columns'
import { headerLook, type HeaderLook } from '@/components/zolvatable/core/header'

/** A header of a grid on the canvas, in a layout of tracks. */
export interface PreviewHeader {
  title: string
  /** Absent for a header over several columns. */
  column?: GridColumn
  look?: HeaderLook
  place: CSSProperties
}

/** Flexible columns share the free room in proportion to their numbers. */
const track = (width: Width) =>
  width.flexible ? `minmax(${leastWidth(width)}px, ${width.pixels}fr)` : `${width.pixels}px`

const sideOf = (entry: ColumnOrGroup) =>
  !isColumnGroup(entry) && (entry.fixed === 'left' || entry.fixed === 'right') ? entry.fixed : ''

/** The headers as the table has them: fixed columns at the edges, those of a group below its own header. */
export function previewHeaders(
  columns: readonly GridColumn[],
  isRecord = false,
): { tracks: string; headers: PreviewHeader[] } {
  const entries = columnTree(columns)
  const lines = entries.some(isColumnGroup) ? '1 / 3' : '1'
  const tracks: string[] = []
  const headers: PreviewHeader[] = []
  const add = (column: GridColumn, gridRow: string, more?: CSSProperties): number => {
    const width = columnWidth(column.width)
    const gridColumn = tracks.push(track(width))
    const look = headerLook(column, {
      isEditable: isOn(column.editable),
      // Rows of a record are checked when it is saved.
      isRequired: isRecord ? column.allownull !== true : isOff(column.allownull),
      isPlain: false,
    })
    headers.push({ title: column.label ?? '', column, look, place: { gridColumn, gridRow, ...more } })
    return leastWidth(width)
  }

  let left = 0
  for (const entry of entries.filter((other) => sideOf(other) === 'left')) {
    left += add(entry, lines, { left: `${left}px` })
  }
  for (const entry of entries.filter((other) => !sideOf(other))) {
    if (!isColumnGroup(entry)) {
      add(entry, lines)
      continue
    }
    const first = tracks.length + 1
    const used = entry.cols.reduce((sum, column) => sum + add(column, '2'), 0)
    // Hidden columns count for the width of their group.
    const rest = Number.parseFloat(String(entry.width)) - used
    if (rest > 0) tracks.push(`${rest}px`)
    headers.push({
      title: entry.parentlabel,
      place: { gridColumn: `${first} / ${tracks.length + 1}`, gridRow: '1' },
    })
  }
  const fixed = entries.filter((other) => sideOf(other) === 'right')
  let right = fixed.reduce((sum, { width }) => sum + columnWidth(width).pixels, 0)
  for (const entry of fixed) {
    right -= columnWidth(entry.width).pixels
    add(entry, lines, { right: `${right}px` })
  }
  return { tracks: tracks.join(' '), headers }
}
