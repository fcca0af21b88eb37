import { computed, nextTick } from 'vue'
import { isOn, type GridColumn } from '@common/design'
import { isSortedByDesign, sortsItself } from '@common/designed-sort'
import { sourceOf } from '@/components/host/bodies'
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
  /** The grid sorts the rows that it has; otherwise the server sorts the whole list. */
  readonly localSort: boolean
  /** The rows that are here stand in an order of their own, whoever asked for it. */
  readonly isSortedHere: boolean
  colSortable(column: GridColumn): boolean
  tableSortChange(sort: { prop: string; order?: SortOrder | null }): void
  clearSort(): void
}

export const sorting: GridFeature<Sorting> = (grid) => {
  /** Lists and references are sorted by the server, and so are the pages of other data sets; lines of records can't be. */
  function isSortedByServer(): boolean {
    const type = grid.listHost?.bodyitems[sourceOf(grid.config)]?.type
    return type ? type !== 'datamodel' : !grid.isRecordBody && grid.isPartOfList
  }

  const isLeftToGrid = () =>
    sortsItself({ sorttype: grid.config.sorttype, pagetype: grid.props.pagetype ?? 'remote' })

  async function sortByServer(): Promise<void> {
    const { currentPage } = grid
    const sort = grid.sortlist.map((entry) => ({ ...entry }))
    grid.listHost?.loadListData(grid.config.name, { sort, bsearch: '1', start: currentPage })
    if (grid.props.pagetype !== 'inner') return
    // With each load a grid that pages by itself goes to its first page.
    await nextTick()
    grid.currentPage = currentPage
  }

  return {
    sortlist: [],
    sortinfo: { field: '', sorttype: '' },
    isUserSorted: false,
    localSort: computed(() => isLeftToGrid() || !isSortedByServer()),
    isSortedHere: computed(() => {
      const { localSort, isUserSorted, sortlist, config } = grid
      return localSort && (isUserSorted ? sortlist : config.cols.filter(isSortedByDesign)).length > 0
    }),
    colSortable: ({ sortable }) => !isOn(grid.config.disablesortcol) && isOn(sortable),
    tableSortChange({ prop, order }) {
      grid.isUserSorted = true
      const direction = order === 'ascending' ? 'asc' : 'desc'
      const entry = grid.sortlist.find(({ property }) => property === prop)
      if (!order) grid.sortlist = grid.sortlist.filter(({ property }) => property !== prop)
      else if (entry) entry.direction = direction
      else grid.sortlist.push({ property: prop, direction })
      if (grid.localSort) grid.sortinfo = { field: prop, sorttype: direction }
      else void sortByServer()
    },
    clearSort() {
      if (!grid.sortlist.length) return
      grid.sortlist = []
      if (!grid.localSort) void sortByServer()
    },
  }
}
