import { hasLostDigits, isCellError, noResult, type CellContent } from '@common/cell-content'
import { countedFor, type CountedIn } from '@common/counted-in'
import type { GridColumn } from '@common/design'
import { columnKind } from '@common/fields/column-kinds'
import { columnLetters } from '@common/sheet-markup'
import { countedBeside, findHead, recordFinder, rowsOf, type ReadRow } from '@common/sheet-table'
import { meantBy } from '@common/titles'
import type { OmittedRows } from '@common/wire/import-remarks'
import { inEveryLanguage } from '@/lib/translation'
import type { Sheet } from '@/lib/workbook'
import { isNumberColumn } from '@/components/zolvatable/core/cell-form'
import { isFileColumn } from '@/components/zolvatable/files/cell-file'
import { labelOf, parentOf } from './columns'

/** What the header of a sheet says about the columns of a grid. */
export interface Header {
  /** The records below it. */
  rows: ReadRow<CellContent>[]
  /** What else stands there. */
  omitted: OmittedRows
  /** Where the sheet has the values of each column, in the order of the grid. */
  places: Map<GridColumn, number>
  /** The numbers that the sheet counts in thousands, say. */
  counted: Map<GridColumn, CountedIn>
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
  sheet: Omit<Sheet, 'name'>,
  columns: readonly GridColumn[],
  exported: readonly GridColumn[],
): Header {
  const all = [...new Set([...exported, ...columns])]
  const read = [...rowsOf(sheet)]
  const head = findHead(read, (labels, uppers) => {
    const [single, double] = [matched([], labels, all), matched(uppers, labels, all)]
    const found = double.size > single.size ? double : single
    const known = new Set(found.values())
    // An upper header tells by itself that these are titles.
    const above = found === double ? [...known].filter((place) => uppers[place]) : []
    return { labels, found, known: known.size + above.length }
  })
  const { number = 0, labels = [], found = new Map<GridColumn, number>() } = head ?? {}
  const finder = recordFinder(labels)
  const rows = read.filter((row) => row.number > number && finder.isRecord(row))

  const places = new Map(
    columns.flatMap((column) => {
      const place = takesValues(column) ? found.get(column) : undefined
      return place === undefined ? [] : [[column, place]]
    }),
  )
  const beside = countedBeside(read, number, finder.omitted)
  const counted = new Map(
    [...places].flatMap(([column, place]) => {
      const own = isNumberColumn(column) && countedFor(`${labels[place] ?? ''}>${labelOf(column)}`, beside)
      return own ? [[column, own]] : []
    }),
  )
  const known = new Set([...found].flatMap(([column, place]) => (isFileColumn(column) ? [] : place)))
  const cellsWith = (isMeant: (cell: CellContent) => boolean) =>
    [...new Set(places.values())].flatMap((place) =>
      rows.flatMap(({ cells, number: row }) =>
        isMeant(cells[place]) ? { name: `${columnLetters(place)}${row}`, text: textOf(cells[place]) } : [],
      ),
    )
  const width = rows.reduce((most, { cells }) => Math.max(most, cells.length), 0)
  return {
    rows,
    places,
    counted,
    omitted: finder.omitted,
    lost: Array.from({ length: width }, (_, place) => place)
      .filter((place) => !known.has(place) && rows.some(({ cells }) => textOf(cells[place])))
      .map((place) => labels[place] || columnLetters(place)),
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
  parents: readonly string[],
  labels: readonly string[],
  columns: readonly GridColumn[],
): Map<GridColumn, number> {
  const titleOf = (parent = '', label = '') => label && `${parent}\n${label}`
  const titlesOf = (column: GridColumn) => {
    const uppers = inEveryLanguage(parentOf(column))
    return inEveryLanguage(labelOf(column)).map((label, language) => titleOf(uppers[language], label))
  }
  const headings = labels.map((label, place) => titleOf(parents[place], label))
  const placeOf = new Map([...meantBy(headings, columns, titlesOf)].map(([place, column]) => [column, place]))
  return new Map(
    columns.flatMap((column) => {
      const twin = [...placeOf.keys()].find(
        (other) => labelOf(other) === labelOf(column) && parentOf(other) === parentOf(column),
      )
      const place = placeOf.get(column) ?? (twin && placeOf.get(twin))
      return place === undefined ? [] : [[column, place]]
    }),
  )
}

const textOf = (cell: CellContent) => String(cell ?? '').trim()
