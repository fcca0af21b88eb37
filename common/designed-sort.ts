import type { GridColumn, TableDescriptor } from './design'
import { dataField } from './fields/column-kinds'

/** The columns that a grid's rows are sorted by until its user sorts them. */
export const isSortedByDesign = (column: GridColumn) =>
  !!dataField(column) && !!column.sortinfo && column.sortinfo !== 'center'

/** A design that leaves it open means whoever cuts the pages: nobody else has all rows. */
export const sortsItself = ({ sorttype, pagetype }: Partial<TableDescriptor>) =>
  (sorttype || (pagetype === 'remote' ? 'remote' : 'inner')) === 'inner'

/** The order of the design, for whoever else sorts the rows of a grid. */
export function designedSort(
  grid: Partial<TableDescriptor>,
): { property: string; direction: 'asc' | 'desc' }[] {
  if (sortsItself(grid)) return []
  const columns = (grid.cols ?? []).filter(isSortedByDesign)
  return columns.map(({ field = '', sortinfo }) => ({
    property: field,
    direction: sortinfo === 'asc' ? 'asc' : 'desc',
  }))
}
