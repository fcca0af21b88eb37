import { toRaw } from 'vue'
import { columnsByField, isOff, isOn, type GridColumn } from '@common/design'
import { columnKind, holdsData } from '@common/fields/column-kinds'
import { textOf } from '@/lib/format/text'

/** A header over several columns. */
export interface ColumnGroup extends GridColumn {
  parent: true
  parentlabel: string
  cols: GridColumn[]
}

export type ColumnOrGroup = GridColumn | ColumnGroup

/** A column that holds cells, with its upper header. */
export interface LeafColumn {
  column: GridColumn
  group?: ColumnGroup
}

export function isColumnGroup(column: ColumnOrGroup): column is ColumnGroup {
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
export function columnTree(columns: readonly GridColumn[]): ColumnOrGroup[] {
  const shown = inOrder(columns).filter(({ visible }) => !isOff(visible))
  const groups = new Map<string, ColumnGroup>()
  const entries: ColumnOrGroup[] = []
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

/** Whether both are one column. Those of pivoted values are made anew whenever something about them changes. */
export function isSameColumn(one: GridColumn | undefined, other: GridColumn | undefined): boolean {
  return toRaw(one) === toRaw(other) || (!!one?.measure && one.field === other?.field)
}

/** The columns that hold cells, in order. */
export function leafColumns(entries: readonly ColumnOrGroup[]): LeafColumn[] {
  return entries.flatMap((entry) =>
    isColumnGroup(entry) ? entry.cols.map((column) => ({ column, group: entry })) : [{ column: entry }],
  )
}

/** Columns that show something of the row itself: the others are its tick box, its number and its details. */
export const showsValues = ({ column }: LeafColumn) =>
  holdsData(column) ? !!column.field : columnKind(column).holds !== 'row'

/** By field: whether its column has a setting switched on. */
export function flagsByField(columns: readonly GridColumn[], setting: string): Record<string, boolean> {
  const fields = Object.entries(columnsByField(columns))
  return Object.fromEntries(fields.map(([field, column]) => [field, isOn(column[setting])]))
}

const defaultWidth = 80

export interface Width {
  pixels: number
  /** Grows with the others like it into the free room. */
  flexible: boolean
  /** What it needs in any case. */
  least?: number
}

/** A width without "%" holds; the number of the others is their weight, and the pixels that they want at least. */
export function columnWidth(width: unknown): Width {
  const text = textOf(width)
  const pixels = Number.parseFloat(text)
  return { pixels: pixels > 0 ? pixels : defaultWidth, flexible: text.includes('%') || !(pixels > 0) }
}

/** What a column gets without free room: a flexible one enough to be read, however small its number is. */
export function leastWidth({ pixels, flexible, least = 0 }: Width): number {
  return Math.max(pixels, flexible ? defaultWidth : 0, least)
}

/** Flexible columns share what the others leave, in proportion to their numbers. */
export function shareRoom(widths: readonly Width[], room: number): number[] {
  const sum = (some: readonly Width[], of: (width: Width) => number) =>
    some.reduce((total, width) => total + of(width), 0)
  let sharing = widths.filter(({ flexible }) => flexible)
  let free = Math.floor(room) - sum(widths, (width) => (width.flexible ? 0 : leastWidth(width)))
  for (;;) {
    const weight = sum(sharing, ({ pixels }) => pixels)
    const wide = sharing.filter((width) => (free * width.pixels) / weight >= leastWidth(width))
    if (wide.length === sharing.length) break
    free -= sum(sharing, (width) => (wide.includes(width) ? 0 : leastWidth(width)))
    sharing = wide
  }
  let weight = sum(sharing, ({ pixels }) => pixels)
  return widths.map((width) => {
    if (!sharing.includes(width)) return leastWidth(width)
    const share = Math.round((free * width.pixels) / weight)
    free -= share
    weight -= width.pixels
    return share
  })
}
