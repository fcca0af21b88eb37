import { computed, nextTick } from 'vue'
import { isOn, type GridColumn } from '@common/design'
import type { SortEntry } from '@/components/host/lists'
import type { GridFeature } from '../grid'

export type SortOrder = 'ascending' | 'descending'

export interface Sorting {
  /** The sorted columns, in the order in which they were first sorted. */
  sortlist: SortEntry[]
  /** For scripts: the last header sort of a grid that sorts by itself. */
  sortinfo: { field: string; sorttype: string }
  /** The user has sorted: the designer's order holds no more. */
  isUserSorted: boolean
  /** The page sorts its rows; otherwise the server does. */
  readonly localSort: boolean
  colSortable(column: GridColumn): boolean
  tableSortChange(sort: { prop: string; order?: SortOrder | null }): void
  clearSort(): void
}

export const sorting: GridFeature<Sorting> = (grid) => {
  /** Lists and references can be sorted by the server; rows of records and of other data sets can't. */
  function isServerList(): boolean {
    const { datasource } = grid.config
    const sets = (grid.listHost?.dsconfig ?? []).filter(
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
    grid.listHost?.loadListData(grid.config.name, { sort, bsearch: '1', start: currentPage })
    await nextTick()
    grid.currentPage = currentPage
  }

  return {
    sortlist: [],
    sortinfo: { field: '', sorttype: '' },
    isUserSorted: false,
    localSort: computed(() => !grid.config.sorttype || grid.config.sorttype === 'inner'),
    colSortable: ({ sortable }) => !isOn(grid.config.disablesortcol) && isOn(sortable),
    tableSortChange({ prop, order }) {
      grid.isUserSorted = true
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
  }
}
