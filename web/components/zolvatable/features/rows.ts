import { isOn } from '../../../../common/design'
import { computed, reactive, toRaw } from 'vue'
import { uuid } from '../../../lib/format/keys'
import type { Row } from '../../host/host'
import { filteredRows, type HeaderFilter } from '../core/filter'
import { identify } from '../core/identity'
import { designedOrder, sortedRows } from '../core/order'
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
      return filteredRows(grid.boundRows, grid.filterdata)
    }),
    keptRows: computed(() => {
      void grid.settled
      const { localSort, sortlist, config } = grid
      const ordered = localSort ? sortedRows(grid.filteredRows, sortlist, config.cols) : grid.filteredRows
      return grid.deffilterflag && !isOn(grid.config.bpivot)
        ? rawRows(grid.userrowfilter([...ordered]))
        : ordered
    }),
    pageRows: computed(() => {
      const { config, config1, page, props } = grid
      const ordered = grid.initsort
        ? grid.keptRows
        : designedOrder(
            grid.keptRows,
            config.cols,
            config.cols.some(({ editable }) => isOn(editable)),
          )
      const size = Number(config1.pagesize) || 100
      const shown = props.pagetype === 'inner' ? ordered.slice(size * (page - 1), size * page) : ordered
      return props.userfilterfun ? rawRows(props.userfilterfun([...shown])) : shown
    }),
    summedRows: computed(() =>
      grid.pageRows.length === grid.filteredRows.length ? grid.filteredRows : grid.pageRows,
    ),
    settled: 0,
    filterdata: {},
    deffilterflag1: '',
    deffilterflag: '',
    selectChange(filter) {
      const { type, value, value1, value2, arrsel } = filter
      grid.page = grid.currentPage = 1
      grid.deffilterflag1 = [value, value1, value2, arrsel?.length].some((set) => set || set === 0)
        ? uuid()
        : ''
      grid.filterdata[type] = filter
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
      const isFilter = typeof filter === 'function' && ((filter as RowFilter)([]) ?? undefined) !== undefined
      scriptFilter = isFilter ? (filter as RowFilter) : undefined
      grid.deffilterflag = isFilter ? uuid() : ''
    },
    userrowfilter: (list) => scriptFilter?.(list) ?? list,
  }
}

const rawRows = (list: readonly Row[]) => list.map((row) => toRaw(row))

/** The raw rows of a list; whoever works with them is told when rows come, go or change places. */
function followed(list: readonly Row[]): Row[] {
  // Looks at one row alone, and so watches the list without making every row reactive.
  list.some(() => true)
  return rawRows(toRaw(list))
}
