import { computed, nextTick, watch } from 'vue'
import { isOn, type GridColumn } from '@common/design'
import { sourceOf } from '@/components/host/bodies'
import type { ListFilter, SortEntry } from '@/components/host/lists'
import { designedSort } from '../core/order'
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
  const list = () => grid.listHost?.bodyitems[sourceOf(grid.config)]

  /** Lists and references are sorted by the server, and so are the pages of other data sets; lines of records can't be. */
  function isSortedByServer(): boolean {
    const type = list()?.type
    return type ? type !== 'datamodel' : !grid.isRecordBody && grid.isPartOfList
  }

  /** A design that leaves it open means whoever cuts the pages: nobody else has all rows. */
  function isLeftToGrid(): boolean {
    const { config, props } = grid
    return (config.sorttype || ((props.pagetype ?? 'remote') === 'remote' ? 'remote' : 'inner')) === 'inner'
  }

  async function sortByServer(): Promise<void> {
    const { currentPage } = grid
    const sort = grid.sortlist.map((entry) => ({ ...entry }))
    grid.listHost?.loadListData(grid.config.name, { sort, bsearch: '1', start: currentPage })
    await nextTick()
    grid.currentPage = currentPage
  }

  /** Has the server sort the rows as their design says, until the user sorts. */
  function askDesignedOrder(): void {
    const { listHost, config } = grid
    const items = list()?.items
    const sort = designedSort(config.cols).filter(({ property }) => !items || property in items)
    if (!listHost || grid.isUserSorted || isLeftToGrid() || !isSortedByServer() || !sort.length) return
    const source = items ? sourceOf(config) : config.datasource
    const asked = listHost.remotefilter[source] as ListFilter | undefined
    if (asked?.sort) return
    // The first load of a list takes it along. What was asked for before has to come again.
    if (asked || !items) listHost.loadListData(config.name, { sort, bsearch: '1', start: 1 })
    else listHost.remotefilter[source] = { sort }
  }

  if (!grid.props.bdev) {
    // A page may be drawn before its lists are known, and loads them at once then.
    watch(list, (found) => found && askDesignedOrder(), { immediate: true, flush: 'sync' })
    // Other data sets show only by their rows that there are more.
    watch(
      () => !list() && grid.isPartOfList,
      (isPart) => isPart && askDesignedOrder(),
      { immediate: true },
    )
  }

  return {
    sortlist: [],
    sortinfo: { field: '', sorttype: '' },
    isUserSorted: false,
    localSort: computed(() => isLeftToGrid() || !isSortedByServer()),
    isSortedHere: computed(() => {
      const { localSort, isUserSorted, sortlist, config } = grid
      return localSort && (isUserSorted ? sortlist : designedSort(config.cols)).length > 0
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
