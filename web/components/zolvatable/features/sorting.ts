import { computed, nextTick } from 'vue'
import { isOn, type GridColumn } from '@common/design'
import type { Row } from '@/components/host/host'
import type { SortEntry } from '@/components/host/lists'
import { compareRows, designedOrder } from '../core/order'
import type { GridFeature } from '../grid'

export type SortOrder = 'ascending' | 'descending'

export interface Sorting {
  /** The sorted columns, in the order in which they were first sorted. */
  sortlist: SortEntry[]
  /** The last header sort of a grid that sorts by itself. */
  sortinfo: { field: string; sorttype: string }
  /** "1" once the user has sorted: the designer's order then holds no more. */
  initsort: string
  /** The page sorts its rows; otherwise the server does. */
  readonly localSort: boolean
  colSortable(column: GridColumn): boolean
  tableSortChange(sort: { prop: string; order?: SortOrder | null }): void
  clearSort(): void
  /** Brings a list into the order that the design asks for, unless the user has sorted. */
  sortData(rows: Row[], isEmptyLast?: boolean): void
  table_sort(a: Row, b: Row, column: GridColumn): number
}

export const sorting: GridFeature<Sorting> = (grid) => {
  /** Lists and references can be sorted by the server; rows of records and of other data sets can't. */
  function isServerList(): boolean {
    const { datasource } = grid.config
    const sets = (grid.lists?.dsconfig ?? []).filter(
      ({ DsCode, DataType, bodyitems }) =>
        DsCode === datasource ||
        (DataType === 'datalist' &&
          Array.isArray(bodyitems) &&
          bodyitems.some(({ name }: { name?: string }) => name === datasource)),
    )
    return ['datalist', 'refer'].includes(sets.at(-1)?.DataType ?? '')
  }

  async function sortByServer(): Promise<void> {
    const { currentPage } = grid
    const sort = grid.sortlist.map((entry) => ({ ...entry }))
    grid.lists?.loadListData(grid.config.name, { sort, bsearch: '1', start: currentPage })
    await nextTick()
    grid.currentPage = currentPage
  }

  return {
    sortlist: [],
    sortinfo: { field: '', sorttype: '' },
    initsort: '',
    localSort: computed(() => !grid.config.sorttype || grid.config.sorttype === 'inner'),
    colSortable: ({ sortable }) => !isOn(grid.config.disablesortcol) && isOn(sortable),
    tableSortChange({ prop, order }) {
      grid.initsort = '1'
      const direction = order === 'ascending' ? 'asc' : 'desc'
      const entry = grid.sortlist.find(({ property }) => property === prop)
      if (!order) grid.sortlist = grid.sortlist.filter(({ property }) => property !== prop)
      else if (entry) entry.direction = direction
      else grid.sortlist.push({ property: prop, direction })
      if (grid.localSort) grid.sortinfo = { field: prop, sorttype: direction }
      else if (isServerList()) void sortByServer()
    },
    clearSort() {
      if (!grid.sortlist.length) return
      grid.sortlist = []
      if (!grid.localSort && isServerList()) void sortByServer()
    },
    sortData(rows, isEmptyLast = false) {
      if (grid.initsort) return
      designedOrder([...rows], grid.config.cols, isEmptyLast).forEach((row, place) => (rows[place] = row))
    },
    table_sort: compareRows,
  }
}
