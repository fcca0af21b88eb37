import { isOn, type GridColumn } from '../../../../common/design'
import { editorOptions } from '../core/cell-text'
import { isEmpty } from '../core/settings'
import type { ShownColumn } from '../features/columns'
import type { Grid } from '../grid'
import type { Fill } from './body'
import { customCell } from './custom-cell'
import { element, putContent } from './elements'

type MakeCell = (cell: HTMLTableCellElement) => Fill

/** Cells by the kind of their column; what isn't here shows its value. */
const kinds: Record<string, (grid: Grid, column: GridColumn) => MakeCell> = {
  selection: selectionCell,
  index: () => (cell) => (_row, index) => (cell.textContent = String(index + 1)),
  link: linkCell,
  custom: customCell,
}

export function cellMaker(grid: Grid, { column }: ShownColumn): MakeCell {
  const make = kinds[column.coltype ?? '']
  if (make) return make(grid, column)
  if (grid.canedit && column.edittype === 'checkbox') return checkCell(grid, column)
  return valueCell(grid, column)
}

function valueCell(grid: Grid, { field = '', autosum }: GridColumn): MakeCell {
  return (cell) => {
    const text = cell.appendChild(document.createTextNode(''))
    let last: unknown = ''
    let filled: unknown
    return (row) => {
      const value = row[field]
      const shown = grid.shownValue(row, field, value, 0)
      const isChange = filled === row
      filled = row
      if (shown === last) return
      last = shown
      // The stored value is shown as it is; a text of the design may hold markup.
      putContent(cell, text, isEmpty(shown) ? '' : String(shown), shown !== value)
      if (isChange && autosum) grid.sumsChanged++
    }
  }
}

function checkCell(grid: Grid, column: GridColumn): MakeCell {
  const { field = '', label = '' } = column
  const { truelabel, falselabel } = editorOptions(column)
  return (cell) => {
    const box = cell.appendChild(element('input', { type: 'checkbox', ariaLabel: label }))
    let shown: Parameters<Fill>[0]
    box.onchange = () => {
      const value = box.checked ? truelabel : falselabel
      shown[field] = value
      void grid.valuechanged(shown, field, value)
    }
    return (row) => {
      shown = row
      box.checked = row[field] === truelabel
      box.disabled = !grid.canTick(row, column)
    }
  }
}

function selectionCell(grid: Grid): MakeCell {
  return (cell) => {
    const box = cell.appendChild(element('input', { type: 'checkbox', tabIndex: -1 }))
    let shown: Parameters<Fill>[0]
    box.onchange = () => {
      grid.tickRow(shown)
      box.checked = grid.isSelected(shown)
    }
    return (row, index) => {
      shown = row
      box.checked = grid.isSelected(row)
      box.ariaLabel = String(index + 1)
    }
  }
}

function linkCell(grid: Grid, column: GridColumn): MakeCell {
  const { field = '', csstype } = column
  return (cell) => {
    const link = cell.appendChild(
      element('button', { type: 'button', className: `link ${String(csstype || 'primary')}` }),
    )
    let shown: Parameters<Fill>[0]
    link.onclick = () => void grid.linkClick(shown, column)
    return (row) => {
      shown = row
      const value = row[field]
      link.hidden = isEmpty(value)
      link.textContent = isEmpty(value) ? '' : String(grid.shownValue(row, field, value, 0) ?? '')
    }
  }
}

/** Whether a column's cells may need more room than a line of text; numbers and dates hardly do. */
export function isTall(grid: Grid, { coltype, showoverflow, edittype, viewtype }: GridColumn): boolean {
  if (viewtype && viewtype !== 'text') return false
  if (coltype === 'custom') return true
  if (coltype || (grid.canedit && edittype === 'checkbox')) return false
  return !isOn(showoverflow)
}
