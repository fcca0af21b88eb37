/*
 * Tells where the value of a grid cell comes from when its user can't type it: the reference
 * fields that fill it, then the fields named in the formulas that write to it. An empty list means
 * that neither fills it, which differs from undefined.
 */
import { isOff, type GridColumn, type TableDescriptor } from '@common/design'
import { fieldOf } from '@common/fields/field'
import { bodyOf, shownGrid } from '../bodies'
import type { FormHost } from '../host'
import { bodyReferences } from '../refer/reference-list'

/** The fields that a reference or a formula fills another one from; undefined for one that the user can type into. */
export function cellSources(host: FormHost, grid: TableDescriptor, field: string): string[] | undefined {
  const handle = shownGrid(host, grid)
  // The grid on screen decides first; the column's own setting counts only when there is no such
  // grid or it gives no answer.
  const isShown = (column: GridColumn) => handle?.isInRowForm(column) ?? !isOff(column.visible)
  const takesText = (column: GridColumn) => fieldOf(column).isOpen && isShown(column)
  if (grid.cols.some((column) => column.field === field && takesText(column))) return undefined

  const { items = {} } = host.bodyitems[bodyOf(host, grid) ?? ''] ?? {}
  const references = bodyReferences(items, grid.cols)
    .filter(({ pairs }) => pairs.some(({ target }) => target === field))
    .map((reference) => reference.field)
  // A formula "{qty}*{price}" with the targetfield "amount" makes qty and price sources of amount.
  // A column without a formula yields none.
  const formulas = grid.cols
    .filter((column) => (column.targetfield || column.field) === field)
    .flatMap(({ formula }) => Array.from(String(formula).matchAll(/\{([^{}]+)\}/g), ([, name = '']) => name))
  return [...new Set([...references, ...formulas])].filter((name) => name !== field)
}
