import { isOff, isOn, type GridColumn } from '@common/design'
import { textOf } from '@/lib/format/text'

/** A header over several columns. */
export interface ColumnGroup extends GridColumn {
  parent: true
  parentlabel: string
  cols: GridColumn[]
}

export type DisplayColumn = GridColumn | ColumnGroup

/** A column that holds cells, with its upper header. */
export interface ShownColumn {
  column: GridColumn
  group?: ColumnGroup
}

export function isGroup(column: DisplayColumn): column is ColumnGroup {
  return column.parent === true
}

/** Columns by their place on the screen; without one they stand where the design has them. */
export function inOrder(columns: readonly GridColumn[]): GridColumn[] {
  return columns
    .map((column, index) => ({ column, place: Number(column.colindex ?? index) }))
    .sort((a, b) => a.place - b.place)
    .map(({ column }) => column)
}

/** Columns as they stand on the screen; those with the same upper header gather where its first one stands. */
export function displayColumns(columns: readonly GridColumn[]): DisplayColumn[] {
  const shown = inOrder(columns).filter(({ visible }) => !isOff(visible))
  const groups = new Map<string, ColumnGroup>()
  const entries: DisplayColumn[] = []
  for (const column of shown) {
    const { parentlabel } = column
    const group = parentlabel && groups.get(parentlabel)
    if (group) group.cols.push(column)
    else if (parentlabel) {
      const added = newGroup(parentlabel, column, columns)
      groups.set(parentlabel, added)
      entries.push(added)
    } else entries.push(column)
  }
  return entries
}

function newGroup(parentlabel: string, first: GridColumn, columns: readonly GridColumn[]): ColumnGroup {
  const widths = columns.filter((column) => column.parentlabel === parentlabel).map(({ width }) => width)
  const sum = widths.reduce<number>((total, width) => total + (Number.parseFloat(textOf(width)) || 0), 0)
  return {
    parent: true,
    parentlabel,
    visible: true,
    options: { showfilter: false },
    cols: [first],
    width: widths.some((width) => textOf(width).includes('%')) ? `${sum}%` : sum,
  }
}

/** The columns that hold cells, in order. */
export function leafColumns(entries: readonly DisplayColumn[]): ShownColumn[] {
  return entries.flatMap((entry) =>
    isGroup(entry) ? entry.cols.map((column) => ({ column, group: entry })) : [{ column: entry }],
  )
}

/** By field: whether its column has a setting switched on. */
export function flagsByField(columns: readonly GridColumn[], setting: string): Record<string, boolean> {
  return Object.fromEntries(
    columns.flatMap((column) => (column.field ? [[column.field, isOn(column[setting])]] : [])),
  )
}

const usualWidth = 80

export interface Width {
  pixels: number
  /** Grows with the others like it into the free room. */
  flexible: boolean
}

/** A width without "%" holds; the number of the others is their least width in pixels. */
export function columnWidth(width: unknown): Width {
  const text = textOf(width)
  const pixels = Number.parseFloat(text)
  return { pixels: pixels > 0 ? pixels : usualWidth, flexible: text.includes('%') || !(pixels > 0) }
}

/** Flexible columns share what is left of the room, in proportion to their least widths. */
export function shareRoom(widths: readonly Width[], room: number): number[] {
  const used = widths.reduce((sum, { pixels }) => sum + pixels, 0)
  const least = widths.reduce((sum, { pixels, flexible }) => sum + (flexible ? pixels : 0), 0)
  const free = Math.max(0, Math.floor(room) - used)
  let rest = least && free
  return widths.map(({ pixels, flexible }) => {
    if (!flexible || !rest) return pixels
    const share = Math.min(rest, Math.ceil((free * pixels) / least))
    rest -= share
    return pixels + share
  })
}
