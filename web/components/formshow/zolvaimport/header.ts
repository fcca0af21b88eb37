import { hasLostDigits, isCellError, noResult, type CellContent } from '@common/cell-content'
import type { GridColumn } from '@common/design'
import { columnKind } from '@common/fields/column-kinds'
import { columnLetters } from '@common/sheet-markup'
import { inEveryLanguage } from '@/lib/translation'
import type { Sheet } from '@/lib/workbook'
import { isFileColumn } from '@/components/zolvatable/files/cell-file'
import { labelOf, parentOf } from './columns'

/** What the header of a sheet says about the columns of a grid. */
export interface Header {
  /** How many rows it has. */
  rows: 1 | 2
  /** Where the sheet has the values of each column, in the order of the grid. */
  places: Map<GridColumn, number>
  /** The headings of filled columns that are not imported. */
  lost: string[]
  /** The cells below whose formulas have failed: "C3: #REF!". */
  errors: string[]
  /** The cells below whose formulas have no result: "C3". */
  unsolved: string[]
  /** Those whose numbers are too long for a sheet. */
  cut: string[]
}

/** Finds the columns of a grid in a sheet, whose header has a row more where columns have upper headers. */
export function readHeader(
  { rows: cells, repeated }: Pick<Sheet, 'rows' | 'repeated'>,
  columns: readonly GridColumn[],
  exported: readonly GridColumn[],
): Header {
  const [first = [], second = []] = cells
  // A title that takes both rows stands below none.
  const uppers = first.map((cell, place) => (repeated[1]?.includes(place) ? undefined : cell))
  const all = [...new Set([...exported, ...columns])]
  const single = matched([], first, all)
  const double = matched(uppers, second, all)
  const rows = double.size > single.size ? 2 : 1
  const found = rows === 2 ? double : single

  const isFilled = (place: number) => cells.slice(rows).some((row) => textOf(row[place]))
  const places = new Map(
    columns.flatMap((column) => {
      const place = takesValues(column) ? found.get(column) : undefined
      return place === undefined ? [] : [[column, place]]
    }),
  )
  const known = new Set([...found].flatMap(([column, place]) => (isFileColumn(column) ? [] : place)))
  const cellsWith = (isMeant: (cell: CellContent) => boolean) =>
    [...new Set(places.values())].flatMap((place) =>
      cells.flatMap((row, at) =>
        isMeant(row[place]) ? { name: `${columnLetters(place)}${at + 1}`, text: textOf(row[place]) } : [],
      ),
    )
  const width = cells.reduce((most, { length }) => Math.max(most, length), 0)
  return {
    rows,
    places,
    lost: Array.from({ length: width }, (_, place) => place)
      .filter((place) => !known.has(place) && isFilled(place))
      .map((place) => textOf(cells[rows - 1]?.[place]) || columnLetters(place)),
    errors: cellsWith((cell) => cell !== noResult && isCellError(cell)).map(
      ({ name, text }) => `${name}: ${text}`,
    ),
    unsolved: cellsWith((cell) => cell === noResult).map(({ name }) => name),
    cut: cellsWith(hasLostDigits).map(({ name }) => name),
  }
}

/** Formulas are worked out anew, and a text is no file. */
const takesValues = (column: GridColumn) =>
  column.field && !columnKind(column).isComputed && !isFileColumn(column)

/**
 * The places of columns by upper header and label, in any language. Of several columns with the same header each takes
 * its own; a single heading is for all of them.
 */
function matched(
  parents: readonly CellContent[],
  labels: readonly CellContent[],
  columns: readonly GridColumn[],
): Map<GridColumn, number> {
  const open = new Set(Array.from(labels, textOf).flatMap((label, place) => (label ? place : [])))
  const found = new Map<GridColumn, number>()
  for (const column of columns) {
    const [label, parent] = [inEveryLanguage(labelOf(column)), inEveryLanguage(parentOf(column))]
    const own = [...open].find(
      (place) => label.includes(textOf(labels[place])) && parent.includes(textOf(parents[place])),
    )
    const twin = [...found.keys()].find(
      (other) => labelOf(other) === labelOf(column) && parentOf(other) === parentOf(column),
    )
    const place = own ?? (twin && found.get(twin))
    if (place === undefined) continue
    found.set(column, place)
    open.delete(place)
  }
  return found
}

const textOf = (cell: CellContent) => String(cell ?? '').trim()
