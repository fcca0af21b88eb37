import { computed, reactive } from 'vue'
import { uuid } from '@/lib/format/keys'
import type { Row } from '@/components/host/host'
import { filteredRows, hasBounds, type HeaderFilter } from '../core/filter'
import { identify } from '../core/identity'
import { designedOrder, sortedRows } from '../core/order'
import { followed, rawRows } from '../core/raw-rows'
import type { GridFeature } from '../grid'

type RowFilter = (rows: Row[]) => Row[] | null | undefined

export interface GridRows {
  /** The rows as they were given. */
  readonly gridData: Row[]
  readonly tableData1: Row[]
  /** The rows that filters leave, in their order. */
  readonly tableData: Row[]
  /** The rows of the page. */
  readonly pageData: Row[]
  readonly boundRows: readonly Row[]
  readonly filteredRows: readonly Row[]
  readonly keptRows: readonly Row[]
  /** The same in the order of the screen, on all pages. */
  readonly orderedRows: readonly Row[]
  readonly pageRows: readonly Row[]
  /** The rows of the page in any order: the same list after they were only sorted. */
  readonly summedRows: readonly Row[]
  /** Goes up when edited rows are to be filtered and sorted again. */
  settled: number
  /** Header filters by field. */
  filterdata: Record<string, HeaderFilter | null>
  /** Not empty while a header filter holds a value, and while a script filters the rows. */
  deffilterflag1: string
  deffilterflag: string
  selectChange(filter: HeaderFilter): void
  resetChange(filter: HeaderFilter): void
  clearFilter(): void
  /** Filters by a function; one that gives nothing for an empty list removes the filter. */
  doFilter(filter: unknown): void
  userrowfilter(rows: Row[]): Row[]
}

/**
 * The rows' way from the host to the page. All steps read raw rows: what is watched is the list, not its hundred
 * thousand rows. Writing into a row moves nothing until `settled` goes up.
 */
export const rows: GridFeature<GridRows> = (grid) => {
  let scriptFilter: RowFilter | undefined

  const handOut = (list: () => readonly Row[]) => computed(() => reactive(list() as Row[]))

  return {
    gridData: handOut(() => grid.boundRows),
    tableData1: handOut(() => grid.boundRows),
    tableData: handOut(() => grid.keptRows),
    pageData: handOut(() => grid.pageRows),
    boundRows: computed(() => {
      const { pagetype, innerdata, griddata } = grid.props
      const found = followed((pagetype === 'inner' ? innerdata : griddata) ?? [])
      identify(found)
      return found
    }),
    filteredRows: computed(() => {
      void grid.settled
      // Header filters are about the body's own columns.
      return grid.isPivoted ? followed(grid.pivotData) : filteredRows(grid.boundRows, grid.filterdata)
    }),
    keptRows: computed(() => {
      void grid.settled
      const { localSort, sortlist, shownCols } = grid
      const ordered = localSort ? sortedRows(grid.filteredRows, sortlist, shownCols) : grid.filteredRows
      return grid.deffilterflag && !grid.isPivoted ? rawRows(grid.userrowfilter([...ordered])) : ordered
    }),
    orderedRows: computed(() => {
      const { keptRows, config } = grid
      if (grid.initsort) return keptRows
      return designedOrder(keptRows, config.cols, grid.hasEditCols)
    }),
    pageRows: computed(() => {
      const { config1, page, props, orderedRows: ordered } = grid
      const size = Number(config1.pagesize) || 100
      const shown = props.pagetype === 'inner' ? ordered.slice(size * (page - 1), size * page) : ordered
      return grid.groupedRows(props.userfilterfun ? rawRows(props.userfilterfun([...shown])) : shown)
    }),
    summedRows: computed(() =>
      grid.isPivoted || grid.pageRows.length === grid.filteredRows.length ? grid.filteredRows : grid.pageRows,
    ),
    settled: 0,
    filterdata: {},
    deffilterflag1: '',
    deffilterflag: '',
    selectChange(filter) {
      grid.page = grid.currentPage = 1
      grid.deffilterflag1 = hasBounds(filter) ? uuid() : ''
      grid.filterdata[filter.type] = filter
    },
    resetChange({ type }) {
      grid.deffilterflag1 = ''
      grid.filterdata[type] = null
    },
    clearFilter() {
      grid.filterdata = {}
      grid.deffilterflag1 = ''
    },
    doFilter(filter) {
      if (grid.isPivoted && !grid.commitPivot()) return
      const isFilter = typeof filter === 'function' && ((filter as RowFilter)([]) ?? undefined) !== undefined
      scriptFilter = isFilter ? (filter as RowFilter) : undefined
      grid.deffilterflag = isFilter ? uuid() : ''
    },
    userrowfilter: (list) => scriptFilter?.(list) ?? list,
  }
}
