import { computed, onBeforeUnmount, ref, watch } from 'vue'
import { isOn, type GridColumn } from '@common/design'
import { holdsData } from '@common/fields/column-kinds'
import type { Row } from '@/components/host/host'
import { textOf } from '@/lib/format/text'
import { getLang } from '@/lib/translation'
import { isTickColumn, isTicked } from '../core/cell-text'
import type { LeafColumn } from '../core/columns'
import type { Grid } from '../grid'

export interface Cursor {
  /** Finds the cell, if it is drawn; the header of the first column as long as the cursor is in no row. */
  element: () => HTMLTableCellElement | null | undefined
  row: Row | undefined
  shown: LeafColumn
  /** The place of the column. */
  place: number
}

let marked = 0

/**
 * The keyboard stays at the table while the cursor goes from cell to cell. Here the cell under the cursor becomes the
 * active one for assistive technology, named by its column and its value. Only this cell has the attributes for it.
 */
export function activeCell(grid: Grid, find: () => Cursor | undefined) {
  const cursor = computed(find)
  const nameId = `name${grid.myguid}`
  const cellId = ref<string>()
  let active: HTMLElement | undefined

  /** What the cell doesn't say itself. */
  const name = computed(() => {
    const { row, shown } = cursor.value ?? {}
    if (!shown) return ''
    if (row && grid.membersOf(row)) return groupValues(grid, row)
    const { column, group } = shown
    const names = [group?.parentlabel, column.label].map((label) => getLang(textOf(label)))
    if (row && isTickBox(grid, column))
      names.push(getLang(isTicked(column, row[column.field ?? '']) ? '是' : '否'))
    return names.filter(Boolean).join(' ')
  })

  function release(): void {
    for (const attribute of ['id', 'aria-labelledby', 'aria-colindex', 'aria-selected', 'aria-expanded'])
      active?.removeAttribute(attribute)
    active = undefined
  }

  watch(
    // The same element may have gone on to another row.
    () => {
      const { element, row, shown, place = 0 } = cursor.value ?? {}
      return [element?.() ?? undefined, shown?.column, row, place] as const
    },
    ([cell, column, row, place]) => {
      release()
      const element = covering(cell)
      active = element
      cellId.value = element && `cell${++marked}`
      if (!element || !column) return
      element.id = `cell${marked}`
      element.ariaColIndex = String(place + 1)
      const saysAll = row && !isTickBox(grid, column) && !grid.membersOf(row)
      element.setAttribute('aria-labelledby', saysAll ? `${nameId} ${element.id}` : nameId)
    },
    { flush: 'post' },
  )
  watch(
    () => {
      const { row } = cursor.value ?? {}
      const isSelected = row && grid.isSelectable ? String(grid.isSelected(row)) : null
      const isOpen = row && grid.membersOf(row) ? String(grid.isExpanded(row)) : null
      return [cellId.value, isSelected, isOpen] as const
    },
    ([, isSelected, isOpen]) => {
      if (!active) return
      active.ariaSelected = isSelected
      active.ariaExpanded = isOpen
    },
    { flush: 'post' },
  )
  onBeforeUnmount(release)

  return { cellId, nameId, name }
}

/** What a group's rows have in common, and their sums, each with the name of its column. */
function groupValues(grid: Grid, row: Row): string {
  const values = grid.drawnColumns.flatMap(({ column }) => {
    const { field = '', label, isgroupcheck, autosum } = column
    if (!holdsData(column) || !(isOn(isgroupcheck) || isOn(autosum))) return []
    return `${getLang(textOf(label))} ${textOf(grid.readableValue(row, column, row[field]))}`
  })
  return values.join(', ')
}

/** Whether cells show a box to tick in place of a text. */
const isTickBox = ({ canedit }: Grid, column: GridColumn) => canedit && isTickColumn(column)

/** The cell that reaches over one which is merged away. */
function covering(cell: HTMLTableCellElement | undefined): HTMLTableCellElement | undefined {
  let seen = cell
  while (seen?.hidden) {
    const above = seen.parentElement?.previousElementSibling
    seen = above instanceof HTMLTableRowElement ? above.cells[seen.cellIndex] : undefined
  }
  return seen
}
