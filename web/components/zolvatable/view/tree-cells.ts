import { isOn, type GridColumn } from '@common/design'
import { getLang } from '@/lib/translation'
import type { Row } from '@/components/host/host'
import { textOf } from '@/lib/format/text'
import type { Grid } from '../grid'
import type { MakeCell } from './body'
import { element } from './elements'
import { templateArea } from './template-areas'

/** The button that shows and hides what is below a row. */
function expandButton(grid: Grid) {
  const button = element('button', { type: 'button', className: 'expander' })
  let shown: Row
  button.onclick = (event) => {
    event.stopPropagation()
    grid.toggleRowExpansion(shown)
  }
  function show(row: Row): void {
    shown = row
    const isOpen = grid.isExpanded(row)
    button.ariaExpanded = String(isOpen)
    button.ariaLabel = [getLang(isOpen ? '收起' : '展开'), ...groupNames(grid, row)].join(' ')
  }
  return { button, show }
}

/** What the rows of a group have in common. */
function groupNames(grid: Grid, row: Row): string[] {
  if (!grid.membersOf(row)) return []
  return grid.config.cols.flatMap((column) =>
    column.field && isOn(column.isgroupcheck)
      ? textOf(grid.readableValue(row, column, row[column.field]))
      : [],
  )
}

/** The first column of a tree: its values stand by the depth of their row, behind a button for the rows below. */
export function treeCell(grid: Grid, make: MakeCell): MakeCell {
  return (cell) => {
    const { button, show } = expandButton(grid)
    const branch = element('div', {})
    const value = element('span', {})
    branch.append(button, value)
    cell.append(branch)
    const fill = make(value)
    return (row, index) => {
      show(row)
      const level = grid.linePlace(row)?.level ?? 0
      // Columns have room for their values: below a group, which shows none here, they need no more.
      const padding = grid.isGrouped ? 0 : level * 18
      branch.style.cssText = `padding-left:${padding}px;--indent:${padding + 20}px`
      branch.className = grid.childrenOf(row).length ? 'branch' : 'branch bare'
      fill(row, index)
    }
  }
}

/** Opens a row to a text of the design; in the line below the row this cell holds the text. */
export function expandCell(grid: Grid, { template }: GridColumn): MakeCell {
  return (cell) => {
    const { button, show } = expandButton(grid)
    const text = element('div', { className: 'details' })
    cell.append(button, text)
    const fill = templateArea(grid, text, textOf(template))
    return (row) => {
      const owner = grid.detailOwner(row)
      button.hidden = !!owner || !!grid.membersOf(row)
      text.hidden = !owner
      if (!button.hidden) show(row)
      fill(owner)
    }
  }
}

/** A cell that a designer wrote as a template. */
export function templateCell(grid: Grid, { template }: GridColumn): MakeCell {
  return (cell) => {
    const fill = templateArea(grid, cell, textOf(template))
    return (row) => fill(grid.membersOf(row) ? undefined : row)
  }
}
