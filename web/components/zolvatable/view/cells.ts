import { toRaw } from 'vue'
import { isBlank } from '@common/blank'
import { isOn, type GridColumn } from '@common/design'
import { columnKind, holdsData, isColumnKind, type ColumnKindName } from '@common/fields/column-kinds'
import { fieldOf } from '@common/fields/field'
import { shownAs } from '@common/fields/value-kinds'
import { isTickColumn, isTicked } from '../core/cell-text'
import { leafColumns, showsValues, type LeafColumn } from '../core/columns'
import { textOf } from '@/lib/format/text'
import { isFileColumn } from '../files/cell-file'
import { fileCell } from '../files/file-cell'
import type { Row } from '@/components/host/host'
import type { Grid } from '../grid'
import type { Fill, MakeCell } from './body'
import { customCell } from './custom-cell'
import { element, putContent } from './elements'
import { expandCell, treeCell } from './tree-cells'

interface DrawnKind {
  make(grid: Grid, column: GridColumn): MakeCell
  /** Whether its cells may need more room than a line. Without it, texts do that aren't cut off. */
  isTall?: boolean
}

/** How the cells of each kind of column are drawn. */
const drawnKinds: Record<ColumnKindName, DrawnKind> = {
  '': { make: dataCell },
  link: { make: linkCell, isTall: false },
  formula: { make: formulaCell },
  custom: { make: customCell, isTall: true },
  selection: { make: selectionCell, isTall: false },
  index: {
    make: (grid) => (cell) => (row, index) => (cell.textContent = numberOf(grid, row, index)),
    isTall: false,
  },
  expand: { make: expandCell, isTall: true },
}
const unknownKind: DrawnKind = { make: valueCell, isTall: false }

const drawnKind = ({ coltype = '' }: GridColumn) =>
  isColumnKind(coltype) ? drawnKinds[coltype] : unknownKind

/** Counts through over the pages, as messages about lines do. Trees are numbered as they are open. */
const numberOf = (grid: Grid, row: Row, index: number): string =>
  String((grid.linePlace(row)?.number ?? index + 1) + (grid.isTree ? 0 : grid.rowsBefore))

export function cellMaker(grid: Grid, { column }: LeafColumn): MakeCell {
  const make = rowMaker(grid, column)
  if (grid.isTree && column === treeColumn(grid)) return treeCell(grid, make)
  return grid.hasDetails && !columnKind(column).isExpander ? recordCell(grid, make) : make
}

/** Trees branch in the first column that shows something of the row itself, also where others are fixed before it. */
function treeColumn({ columnTree, drawnColumns }: Grid): GridColumn | undefined {
  const drawn = new Set(drawnColumns.map(({ column }) => column))
  return leafColumns(columnTree).find((leaf) => drawn.has(leaf.column) && showsValues(leaf))?.column
}

/** Leaves the lines below expanded rows alone: scripts expect a record. */
function recordCell(grid: Grid, make: MakeCell): MakeCell {
  return (cell) => {
    const fill = make(cell)
    return (row, index) => {
      if (!grid.detailOwner(row)) fill(row, index)
    }
  }
}

/** Nobody follows the values for the sums: a cell that is drawn anew for another one tells. */
function summedCell(grid: Grid, { field = '' }: GridColumn, make: MakeCell): MakeCell {
  return (cell) => {
    const fill = make(cell)
    let filled: Row | undefined
    let value: unknown
    return (row, index) => {
      fill(row, index)
      const isChange = filled === row && !Object.is(row[field], value)
      filled = row
      value = row[field]
      if (isChange) grid.sumsVersion = toRaw(grid).sumsVersion + 1
    }
  }
}

/** A group's row is no record: whatever a column draws of records, there it shows its own values as text. */
export function rowMaker(grid: Grid, column: GridColumn): MakeCell {
  const plain = plainMaker(grid, column)
  const make = column.autosum && holdsData(column) ? summedCell(grid, column, plain) : plain
  if (!grid.isGrouped || !(holdsData(column) || columnKind(column).isLink)) return make
  return (cell) => {
    let wasGroup: boolean | undefined
    let fill: Fill
    return (row, index) => {
      const isGroup = !!grid.membersOf(row)
      if (isGroup !== wasGroup) {
        cell.replaceChildren()
        fill = (isGroup ? valueCell(grid, column) : make)(cell)
        wasGroup = isGroup
      }
      fill(row, index)
    }
  }
}

export const plainMaker = (grid: Grid, column: GridColumn): MakeCell => drawnKind(column).make(grid, column)

function dataCell(grid: Grid, column: GridColumn): MakeCell {
  if (grid.canedit && isTickColumn(column)) return checkCell(grid, column)
  if (grid.canedit && isFileColumn(column)) return fileCell(grid, column)
  return valueCell(grid, column)
}

/** Takes its whole element. A kind that draws more than the value gives it one of its own within the cell. */
export function valueCell(grid: Grid, column: GridColumn): MakeCell {
  const { field = '', isSecret = false } = column
  return (cell) => {
    const text = cell.appendChild(document.createTextNode(''))
    cell.classList.toggle('masked', isSecret)
    let last: unknown = ''
    return (row) => {
      const awaited = grid.awaitedText(row, field)
      const value = awaited ?? row[field]
      const shown = awaited ?? grid.readableValue(row, column, value)
      // No number equals itself, such as scripts make of nothing.
      if (Object.is(shown, last)) return
      last = shown
      // The stored value is shown as it is; a text of the design may hold markup.
      putContent(cell, text, isBlank(shown) ? '' : String(shown), shown !== value)
    }
  }
}

/** Ticks a box as its row says, but not between a click and its change: the click itself has the row filled anew. */
function tickSetter(box: HTMLInputElement): (isChecked: boolean) => void {
  let click: Event | undefined
  box.addEventListener('click', (event) => (click = event))
  box.addEventListener('change', () => (click = undefined), { capture: true })
  return (isChecked) => {
    if (!click?.eventPhase) box.checked = isChecked
  }
}

function checkCell(grid: Grid, column: GridColumn): MakeCell {
  const { field = '', label = '' } = column
  const { truelabel, falselabel } = fieldOf(column).settings
  return (cell) => {
    const box = cell.appendChild(element('input', { type: 'checkbox', ariaLabel: label }))
    const setTick = tickSetter(box)
    let shown: Parameters<Fill>[0]
    box.onchange = () => {
      void grid.write(shown, column, box.checked ? truelabel : falselabel, 'ticked')
    }
    return (row) => {
      shown = row
      setTick(isTicked(column, row[field]))
      box.disabled = !grid.canTick(row, column)
    }
  }
}

function selectionCell(grid: Grid): MakeCell {
  return (cell) => {
    const box = cell.appendChild(element('input', { type: 'checkbox', tabIndex: -1 }))
    const setTick = tickSetter(box)
    let shown: Parameters<Fill>[0]
    let isFromLast = false
    box.addEventListener('click', ({ shiftKey }) => (isFromLast = shiftKey))
    box.onchange = () => {
      grid.tickRow(shown, isFromLast)
      box.checked = grid.isSelected(shown)
    }
    return (row, index) => {
      shown = row
      setTick(grid.isSelected(row))
      box.ariaLabel = numberOf(grid, row, index)
    }
  }
}

function linkCell(grid: Grid, column: GridColumn): MakeCell {
  const { field = '', csstype = 'primary', isSecret = false } = column
  return (cell) => {
    cell.classList.toggle('masked', isSecret)
    const link = cell.appendChild(
      element('button', { type: 'button', className: `link ${textOf(csstype) || 'default'}` }),
    )
    const text = document.createTextNode('')
    let shown: Parameters<Fill>[0]
    link.onclick = () => void grid.linkClick(shown, column)
    return (row) => {
      shown = row
      const value = row[field]
      link.hidden = isBlank(value)
      putContent(link, text, isBlank(value) ? '' : textOf(grid.readableValue(row, column, value)), false)
    }
  }
}

function formulaCell(grid: Grid, column: GridColumn): MakeCell {
  return (cell) => {
    const text = document.createTextNode('')
    return (row) => putContent(cell, text, textOf(grid.cellText(row, column)), false)
  }
}

/** Whether a column's cells may need more room than a line of text; numbers and dates hardly do. */
export function isTall(grid: Grid, column: GridColumn): boolean {
  if (grid.canedit && isFileColumn(column)) return true
  if (shownAs(column) !== 'text' || (grid.canedit && isTickColumn(column))) return false
  return drawnKind(column).isTall ?? !isOn(column.showoverflow)
}
