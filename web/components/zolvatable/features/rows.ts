import { computed } from 'vue'
import { uuid } from '@/lib/format/keys'
import type { Row } from '@/components/host/host'
import { filteredRows, hasBounds, type HeaderFilter } from '../core/filter'
import { identify } from '../core/identity'
import { designedOrder, sortedRows } from '../core/order'
import { followed, rawRows } from '../core/raw-rows'
import type { GridFeature } from '../grid'

/*
 * The rows on their way from the host to the screen. Each stage is a list made of the one above it:
 *
 *   props.innerdata, or props.griddata
 *        │  every row gets an identity
 *   boundRows
 *        │  pivot.ts: a pivoted grid makes its rows of them; there a script's filter comes first
 *   pivotedRows
 *        │  the filters in the headers
 *   filteredRows
 *        │  the sorts in the headers, then the filter of a script
 *   keptRows             what is counted, and summed for the whole list
 *        │  the order of the design, until the user sorts
 *   orderedRows          what is exported
 *        │  the page is cut out, and passes the filter of the embedding component
 *   pageRows
 *        │  groups.ts: groups in place of their rows
 *   groupedRows
 *        │  tree.ts: what is open below them, and the detail lines of expanded rows
 *   visibleRows          what is drawn
 *        │  tree.ts: without groups and detail lines
 *   cellRows             what the keyboard walks through; `allCellRows` goes on through the other pages
 *
 * A stage that has nothing to do hands its list on. Two more lists are made of the page: `selectableRows`, with the rows
 * below closed ones too, and `summedRows`.
 *
 * All stages hold raw rows: what is watched is the list, not its hundred thousand rows. Writing into a row moves nothing
 * until `rowsVersion` goes up.
 *
 * The columns go beside them: `config.cols` → `allColumns` (pivot.ts) → `columnTree` → `visibleColumns` (columns.ts), which
 * get their widths and places in the table.
 */

type RowFilter = (rows: Row[]) => Row[] | null | undefined

export interface GridRows {
  /** The rows as they were given. */
  readonly boundRows: readonly Row[]
  readonly filteredRows: readonly Row[]
  /** The rows that all filters leave. */
  readonly keptRows: readonly Row[]
  readonly orderedRows: readonly Row[]
  readonly pageRows: readonly Row[]
  /** The rows of the page in any order: the same list after they were only sorted. */
  readonly summedRows: readonly Row[]
  /** Goes up when edited rows are to be filtered, sorted and grouped again. */
  rowsVersion: number
  /** Header filters by field. */
  headerFilters: Record<string, HeaderFilter | null>
  /** New with each filter that a header sets, empty once one is reset. */
  headerFilterKey: string
  scriptFilterKey: string
  selectChange(filter: HeaderFilter): void
  resetChange(filter: HeaderFilter): void
  clearFilter(): void
  /** Filters by a function; one that gives nothing for an empty list removes the filter. */
  doFilter(filter: unknown): void
  userrowfilter(rows: Row[]): Row[]
}

export const rows: GridFeature<GridRows> = (grid) => {
  let scriptFilter: RowFilter | undefined

  return {
    boundRows: computed(() => {
      const { pagetype, innerdata, griddata } = grid.props
      const found = followed((pagetype === 'inner' ? innerdata : griddata) ?? [])
      identify(found)
      return found
    }),
    filteredRows: computed(() => {
      void grid.rowsVersion
      // Header filters are about the body's own columns.
      return grid.isPivoted ? grid.pivotedRows : filteredRows(grid.pivotedRows, grid.headerFilters)
    }),
    keptRows: computed(() => {
      void grid.rowsVersion
      const { localSort, sortlist, columnsByField } = grid
      const sorted = localSort ? sortedRows(grid.filteredRows, sortlist, columnsByField) : grid.filteredRows
      return grid.scriptFilterKey && !grid.isPivoted ? rawRows(grid.userrowfilter([...sorted])) : sorted
    }),
    orderedRows: computed(() => {
      const { keptRows, config } = grid
      if (grid.isUserSorted) return keptRows
      return designedOrder(keptRows, config.cols, grid.hasEditCols)
    }),
    pageRows: computed(() => {
      const { pageSize, localPage, props, orderedRows } = grid
      const end = pageSize * localPage
      const onPage = props.pagetype === 'inner' ? orderedRows.slice(end - pageSize, end) : orderedRows
      return props.userfilterfun ? rawRows(props.userfilterfun([...onPage])) : onPage
    }),
    summedRows: computed(() =>
      grid.isPivoted || grid.groupedRows.length === grid.filteredRows.length
        ? grid.filteredRows
        : grid.groupedRows,
    ),
    rowsVersion: 0,
    headerFilters: {},
    headerFilterKey: '',
    scriptFilterKey: '',
    selectChange(filter) {
      grid.localPage = grid.currentPage = 1
      grid.headerFilterKey = hasBounds(filter) ? uuid() : ''
      grid.headerFilters[filter.type] = filter
    },
    resetChange({ type }) {
      grid.headerFilterKey = ''
      grid.headerFilters[type] = null
    },
    clearFilter() {
      grid.headerFilters = {}
      grid.headerFilterKey = ''
    },
    doFilter(filter) {
      if (grid.isPivoted && !grid.commitPivot()) return
      const isFilter = typeof filter === 'function' && ((filter as RowFilter)([]) ?? undefined) !== undefined
      scriptFilter = isFilter ? (filter as RowFilter) : undefined
      grid.scriptFilterKey = isFilter ? uuid() : ''
    },
    userrowfilter: (list) => scriptFilter?.(list) ?? list,
  }
}
