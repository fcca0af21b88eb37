import { computed, nextTick, reactive, ref, watch } from 'vue'
import { isOn, type GridColumn } from '@common/design'
import { isSortedByDesign, sortsItself } from '@common/designed-sort'
import { sourceOf } from '@/components/host/bodies'
import { keepSort, keptPage, keptSort } from '@/components/host/list-page'
import type { SortEntry } from '@/components/host/lists'
import type { Host } from '@/components/host/host'
import type { GridFeature } from '../grid'

export type SortOrder = 'ascending' | 'descending'

interface HeaderSort {
  prop: string
  order?: SortOrder | null
}

export interface Sorting {
  /** The sorted columns, in the order in which they were first sorted, as the headers show them. */
  sortlist: SortEntry[]
  /** By what the rows stand in order. They stay as they are while somebody sorts their groups. */
  readonly rowSorts: SortEntry[]
  /** By what the groups do, which else stand in the order in which their rows come. */
  readonly groupSorts: readonly SortEntry[]
  /** For scripts: the last header sort of a grid that sorts by itself. */
  sortinfo: { field: string; sorttype: string }
  /** The user has sorted: the designer's order holds no more. */
  isUserSorted: boolean
  /** The grid sorts the rows that it has; otherwise the server sorts the whole list. */
  readonly localSort: boolean
  /** The rows that are here stand in an order of their own, whoever asked for it. */
  readonly isSortedHere: boolean
  colSortable(column: GridColumn): boolean
  tableSortChange(sort: HeaderSort): void
  clearSort(): void
  /** A sort goes with its column: nothing would show it, and nobody could reset it. */
  keepSorts(isShown: (field: string) => boolean): void
}

export const sorting: GridFeature<Sorting> = (grid) => {
  /** Lists and references are sorted by the server, and so are the pages of other data sets; lines of records can't be. */
  function isSortedByServer(): boolean {
    const type = grid.listHost?.bodyitems[sourceOf(grid.config)]?.type
    return type ? type !== 'datamodel' : !grid.isRecordBody && grid.isPartOfList
  }

  const isLeftToGrid = () =>
    sortsItself({ sorttype: grid.config.sorttype, pagetype: grid.props.pagetype ?? 'remote' })

  /** All that show the rows of a list or query have them in one order: its host keeps it. */
  function sharingHost(): Host | undefined {
    const { listHost, config, isRecordBody } = grid
    const isLine = isRecordBody || listHost?.bodyitems[sourceOf(config)]?.type === 'datamodel'
    return isLeftToGrid() || isLine || !config.datasource ? undefined : (listHost ?? undefined)
  }

  const ownSort = ref<SortEntry[]>()
  /** Scripts may write into the list of a grid that nobody has sorted. */
  const unsorted = reactive<SortEntry[]>([])
  /** Nothing until the user sorts. */
  const sort = computed({
    get() {
      const host = sharingHost()
      return host ? keptSort(host, grid.config) : ownSort.value
    },
    set(entries) {
      const host = sharingHost()
      if (host) keepSort(host, grid.config, entries)
      else ownSort.value = entries
    },
  })

  /** Nothing until the user sorts the groups. */
  const groupSort = ref<SortEntry[]>()
  watch(
    () => grid.isGrouped,
    () => (groupSort.value = undefined),
    { flush: 'sync' },
  )

  /** Rows that came in an order can't go back to that of their query by themselves. */
  function needsServer(): boolean {
    const host = sharingHost()
    return !grid.localSort || (!grid.rowSorts.length && !!host && keptPage(host, grid.config) !== undefined)
  }

  async function sortByServer(): Promise<void> {
    const { currentPage } = grid
    const sort = grid.rowSorts.map((entry) => ({ ...entry }))
    grid.listHost?.loadListData(grid.config.name, { sort, bsearch: '1', start: currentPage })
    if (grid.props.pagetype !== 'inner') return
    // With each load a grid that pages by itself goes to its first page.
    await nextTick()
    grid.currentPage = currentPage
  }

  function sortBy({ prop, order }: HeaderSort): void {
    const direction = order === 'ascending' ? 'asc' : 'desc'
    if (grid.localSort) grid.sortinfo = { field: prop, sorttype: direction }
    if (!order) return grid.keepSorts((field) => field !== prop)
    const entries = new Map(grid.sortlist.map((entry) => [entry.property, entry]))
    entries.set(prop, { property: prop, direction })
    grid.sortlist = [...entries.values()]
    if (!grid.isGrouped && needsServer()) void sortByServer()
  }

  return {
    sortlist: computed({
      get: () => groupSort.value ?? grid.rowSorts,
      set: (entries) => ((grid.isGrouped ? groupSort : sort).value = entries),
    }),
    rowSorts: computed(() => sort.value ?? unsorted),
    groupSorts: computed(() => groupSort.value ?? []),
    sortinfo: { field: '', sorttype: '' },
    isUserSorted: computed({
      get: () => sort.value !== undefined,
      set: (isSorted) => (sort.value = isSorted ? grid.rowSorts : undefined),
    }),
    localSort: computed(() => isLeftToGrid() || !isSortedByServer()),
    isSortedHere: computed(() => {
      const { localSort, isUserSorted, rowSorts, config } = grid
      return localSort && (isUserSorted ? rowSorts : config.cols.filter(isSortedByDesign)).length > 0
    }),
    colSortable: ({ sortable }) => !isOn(grid.config.disablesortcol) && isOn(sortable),
    tableSortChange(sort) {
      // One that pages by itself gets the same rows again.
      const keepsRows = grid.localSort || grid.isGrouped || grid.props.pagetype === 'inner'
      if (keepsRows) sortBy(sort)
      else grid.leaveRows(() => sortBy(sort))
    },
    clearSort: () => grid.keepSorts(() => false),
    keepSorts(isShown) {
      const kept = (entries: SortEntry[]) => entries.filter(({ property }) => isShown(property))
      groupSort.value &&= kept(groupSort.value)
      const { rowSorts } = grid
      const left = kept(rowSorts)
      if (left.length === rowSorts.length) return
      sort.value = left
      if (needsServer()) void sortByServer()
    },
  }
}
