import { computed, toRaw } from 'vue'
import { uuid } from '@/lib/format/keys'
import { referPairs } from '@/components/host'
import { keyFieldOf } from '@/components/host/bodies'
import type { Row } from '@/components/host/host'
import { filteredRows, hasBounds, type HeaderFilter } from '../core/filter'
import { identify, recognise, recogniseEqual } from '../core/identity'
import { designedOrder, sortedRows } from '../core/order'
import { followed, rawRows } from '../core/raw-rows'
import type { GridFeature } from '../grid'

/*
 * The rows on their way from the host to the screen. Each stage is a list made of the one above it:
 *
 *   props.innerdata, or props.griddata
 *        │  every row gets an identity, the one that it had before if the server has sent it again
 *   boundRows
 *        │  pivot.ts: a pivoted grid makes its rows of them; there a script's filter comes first
 *   pivotedRows
 *        │  the filters in the headers
 *   filteredRows
 *        │  the sorts in the headers, then the filter of a script
 *   keptRows             what is counted, summed for the whole list, changed by 批改, and keeps its ticks on all pages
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
 * The columns go beside them: `config.cols` → `allColumns` (pivot.ts) → `columnTree` → `drawnColumns` (columns.ts), which
 * get their widths and places in the table.
 */

type RowFilter = (rows: Row[]) => Row[] | null | undefined

export interface GridRows {
  /** The rows as they were given. */
  readonly boundRows: readonly Row[]
  /** The field that no two rows of the list share, where the server tells it. */
  identityIn(rows: readonly Row[]): string | undefined
  readonly filteredRows: readonly Row[]
  /** How many rows the filters in the headers hide. */
  readonly hiddenCount: number
  /** The rows that all filters leave. */
  readonly keptRows: readonly Row[]
  readonly orderedRows: readonly Row[]
  readonly pageRows: readonly Row[]
  /** The rows of the page in any order, grouped or not: the same list after they were only sorted. */
  readonly summedRows: readonly Row[]
  /** Rows from elsewhere as they would stand here: filtered and in order. */
  arranged(rows: readonly Row[]): readonly Row[]
  /** Headers or a script keep rows out, or would if there were some. */
  readonly isFiltered: boolean
  /** Goes up when edited rows are to be filtered, sorted and grouped again. */
  rowsVersion: number
  /** Header filters by field. */
  headerFilters: Record<string, HeaderFilter | null>
  /** New with each filter that a header sets, empty once one is reset. */
  headerFilterKey: string
  scriptFilterKey: string
  /** Header filters let these rows pass until one is set anew: the user has just added them, or is led to them. */
  spareRows(rows: readonly Row[]): void
  selectChange(filter: HeaderFilter): void
  resetChange(filter: HeaderFilter): void
  clearFilter(): void
  /** Filters by a function; one that gives nothing for an empty list removes the filter. */
  doFilter(filter: unknown): void
  userrowfilter(rows: Row[]): Row[]
}

export const rows: GridFeature<GridRows> = (grid) => {
  let scriptFilter: RowFilter | undefined
  let bound: readonly Row[] = []
  let spared = new WeakSet<Row>()

  /** The page that `bound` was, or the record whose lines they were. */
  let boundPage: unknown

  function shownPage(): unknown {
    const { rowHost, isRecordBody, config } = grid
    return isRecordBody ? rowHost?.data.keyid || rowHost?.record : config.shownpage
  }

  /**
   * By which fields rows are known that have been sent again, the surest ones first. Without an identity they are so by the
   * keys of their records, or by what the columns show, which another page may have too.
   */
  function keyFields(list: readonly Row[], isSamePage: boolean): string[][] {
    const identity = grid.identityIn(list)
    if (identity) return [[identity]]
    if (!isSamePage) return []
    // Whoever changes columns leaves the rows as they are.
    const shown = toRaw(grid.config).cols.flatMap(({ field }) => field || [])
    // Lines get their keys with their first save.
    if (grid.isRecordBody) return [[keyFieldOf(grid.rowSource?.items ?? {})], shown]
    if (!list[0] || !('keyid' in list[0])) return [shown]
    const isUnique = new Set(list.map(({ keyid }) => keyid)).size === list.length
    return [isUnique ? ['keyid'] : [...new Set(['keyid', ...shown])]]
  }

  /** They may come again on any page. */
  function picks(): Row[] {
    const { selection, tickedCards } = toRaw(grid)
    return rawRows([...selection, ...tickedCards])
  }

  /** Rows of references may have no key: they are known by what the list has and what the reference takes. */
  function pickFields(list: readonly Row[]): string[] {
    const identity = grid.identityIn(list)
    if (identity) return [identity]
    const { reffield, retfield } = grid.parent?.formpara ?? {}
    const taken = referPairs(reffield, retfield).map(({ column }) => column)
    return [...new Set([...toRaw(grid.config).cols.flatMap(({ field }) => field || []), ...taken])]
  }

  const passHeaders = (list: readonly Row[]) => filteredRows(list, grid.headerFilters, grid.cellWords, spared)

  function sortAndPassScript(list: readonly Row[]): readonly Row[] {
    const { localSort, rowSorts, columnsByField } = grid
    const sorted = localSort ? sortedRows(list, rowSorts, columnsByField) : list
    return grid.scriptFilterKey && !grid.isPivoted ? rawRows(grid.userrowfilter([...sorted])) : sorted
  }

  const inDesignedOrder = (list: readonly Row[]) =>
    grid.isUserSorted || !grid.localSort ? list : designedOrder(list, grid.config.cols, grid.hasEditCols)

  return {
    boundRows: computed(() => {
      const { pagetype, innerdata, griddata } = grid.props
      const found = followed((pagetype === 'inner' ? innerdata : griddata) ?? [])
      const page = shownPage()
      for (const fields of keyFields(found, page === boundPage)) recognise(found, bound, fields)
      if (grid.keepsPicks) recogniseEqual(found, picks(), pickFields(found))
      identify(found)
      bound = found
      boundPage = page
      return found
    }),
    identityIn([first]) {
      const field = grid.rowSource?.identity
      return field && first && field in first ? field : undefined
    },
    filteredRows: computed(() => {
      void grid.rowsVersion
      // Header filters are about the body's own columns.
      return grid.isPivoted ? grid.pivotedRows : passHeaders(grid.pivotedRows)
    }),
    hiddenCount: computed(() => grid.pivotedRows.length - grid.filteredRows.length),
    keptRows: computed(() => {
      void grid.rowsVersion
      return sortAndPassScript(grid.filteredRows)
    }),
    orderedRows: computed(() => inDesignedOrder(grid.keptRows)),
    arranged: (list) => inDesignedOrder(sortAndPassScript(passHeaders(list))),
    pageRows: computed(() => {
      const { pageSize, localPage, props, orderedRows } = grid
      const end = pageSize * localPage
      const onPage = props.pagetype === 'inner' ? orderedRows.slice(end - pageSize, end) : orderedRows
      return props.userfilterfun ? rawRows(props.userfilterfun([...onPage])) : onPage
    }),
    summedRows: computed(() =>
      grid.isPivoted || grid.pageRows.length === grid.filteredRows.length ? grid.filteredRows : grid.pageRows,
    ),
    isFiltered: computed(() => !!grid.scriptFilterKey || Object.values(grid.headerFilters).some(hasBounds)),
    rowsVersion: 0,
    headerFilters: {},
    headerFilterKey: '',
    scriptFilterKey: '',
    spareRows(list) {
      if (!grid.isFiltered) return
      for (const row of list) spared.add(toRaw(row))
      grid.rowsVersion++
    },
    selectChange(filter) {
      // The server's pages stay where they are: the filter narrows the one that is here.
      if (grid.props.pagetype === 'inner') grid.currentPage = 1
      grid.headerFilterKey = hasBounds(filter) ? uuid() : ''
      grid.headerFilters[filter.type] = filter
      spared = new WeakSet()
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
