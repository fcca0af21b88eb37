import { computed, ref, toRaw, watch } from 'vue'
import { pageSize } from '@common/page-size'
import type { Host, Row } from '@/components/host/host'
import { enteredRows, giveUpEntries } from '@/components/host/list-entries'
import { keepPage, keptPage } from '@/components/host/list-page'
import { ageNote } from '@/components/host/load-again'
import { recordId } from '@/components/host/record-id'
import { isLine } from '@/lib/lines'
import { confirm } from '@/lib/messages'
import { countText } from '../core/count-text'
import { refuses } from '../core/settings'
import type { GridFeature } from '../grid'

const longestPage = 100_000

export interface Paging {
  /** The page that is cut out of the rows, where the grid pages by itself. */
  localPage: number
  /** The page that the pager shows. */
  currentPage: number
  pagerdisabled: boolean
  pageSize: number
  /** While all rows are shown on one page: the page size to go back to. */
  formerPageSize?: number
  readonly pagesizes: number[]
  readonly totalCount: number
  readonly pageCount: number
  /** How many rows stand on the pages before this one. */
  readonly rowsBefore: number
  /** The server has more rows of the list than the page that is here. */
  readonly isPartOfList: boolean
  /** Another one tells that other rows have taken the place of these: those of another page, search or header filter. */
  readonly partKey: string
  /** What the user has to know of a page: it alone is filtered, grouped or sorted, or it is an old one. */
  readonly partNote: string
  readonly pageFilterNote: string
  toPage(page: number): void
  /** Before the user has other rows loaded: asks first when something was entered into these, which nobody has stored. */
  leaveRows(goOn: () => void, stay?: () => void): void
  /** To the page with a row, where the grid pages by itself. */
  toPageOf(row: Row): void
  handleSizeChange(size: number): void
  doShowAll(): void
}

export const paging: GridFeature<Paging> = (grid) => {
  const isLocal = () => grid.props.pagetype === 'inner'
  const isRemote = () => (grid.props.pagetype ?? 'remote') === 'remote'
  const firstSize = pageSize(grid.config)

  const lastPage = (total: unknown) => Math.max(1, Math.ceil((Number(total) || 0) / grid.pageSize))

  const pageLength = () => (isLocal() ? grid.pageRows : grid.boundRows).length
  const countOfPage = (text: string) => countText(text, pageLength(), grid.totalCount)

  const wanted = ref(1)
  /** Where no host keeps the page. It goes back to the last one when its rows have gone, and stays there. */
  const ownPage = computed({
    get: () =>
      wanted.value > 1 && isLocal() ? Math.min(wanted.value, lastPage(grid.totalCount)) : wanted.value,
    set: (page) => (wanted.value = page),
  })
  watch([wanted, ownPage], () => (wanted.value = ownPage.value))

  const pageOfHost = () => (isRemote() && grid.listHost ? keptPage(grid.listHost, grid.config) : undefined)
  /** A script of the design that turns the pages may load them from anywhere. */
  const isKeptByHost = () => !grid.pageclick1 && pageOfHost() !== undefined

  const toFirstPage = () => (ownPage.value = pageOfHost() ?? 1)
  watch(() => grid.config.resetpage, toFirstPage)
  // Another record or a draft begins on its first page too, and with all its lines.
  const host = () => (grid.isRecordBody ? grid.parent : undefined)
  watch(
    () => host() && recordId(host() as Host),
    () => {
      toFirstPage()
      grid.clearFilter()
    },
  )

  /** The filters in the headers hide so many lines of those that are here. */
  function hiddenLines(): number {
    const { hiddenCount, pivotedRows, filteredRows } = grid
    return hiddenCount && pivotedRows.filter(isLine).length - filteredRows.filter(isLine).length
  }

  const ownSize = ref(firstSize)

  /** The answer for all who ask meanwhile. */
  let leaving: Promise<boolean> | undefined

  const mayLeave = async () =>
    (await grid.listHost?.isListStored(grid.config.name)) ||
    (await confirm('当前数据未保存,确认要离开吗', '离开'))

  /** A grid that pages by itself keeps its rows. */
  function leavePage(goOn: () => void): void {
    if (isRemote()) return grid.leaveRows(goOn)
    grid.commitCell()
    goOn()
  }

  function turnTo(page: number): void {
    const {
      currentPage: before,
      config: { resetpage },
    } = grid
    if (!isKeptByHost()) grid.currentPage = page
    if (!isRemote()) return
    if (grid.pageclick1) {
      grid.pageclick1(page, grid.config, grid)
      return
    }
    if (!grid.listHost) return
    grid.pagerdisabled = true
    grid.listHost.toPage(page, grid.config.name, undefined, (result) => {
      grid.pagerdisabled = false
      // The old rows are still there, unless another load has taken its place.
      const isLatest = grid.currentPage === page && grid.config.resetpage === resetpage
      if (!isLatest || isKeptByHost()) return
      const last = lastPage(grid.config.totalcount)
      if (!result?.bsuc) grid.currentPage = before
      // The list has become shorter since its pages were counted.
      else if (page > last) grid.toPage(last)
    })
  }

  function resize(size: number): void {
    grid.config.pagesize = size
    grid.pageSize = size
    grid.currentPage = 1
    if (grid.pageclick1 && refuses(grid.pageclick1(1, grid.config, grid))) return
    if (isRemote()) grid.listHost?.toPage(1, grid.config.name)
  }

  return {
    localPage: ownPage,
    currentPage: computed({
      get: () => (isKeptByHost() && pageOfHost()) || ownPage.value,
      set(page) {
        if (isKeptByHost() && grid.listHost) keepPage(grid.listHost, grid.config, page)
        else ownPage.value = page
      },
    }),
    pagerdisabled: false,
    // Another grid of the same rows may have got longer pages.
    pageSize: computed({
      get: () => (isRemote() && grid.config.shownpage ? pageSize(grid.config) : ownSize.value),
      set: (size) => (ownSize.value = size),
    }),
    pagesizes: computed(() => {
      const sizes = [1, 2, 3, 4, 5].map((times) => times * firstSize)
      const isOther = isRemote() && !sizes.includes(grid.pageSize)
      return isOther ? [...sizes, grid.pageSize].sort((a, b) => a - b) : sizes
    }),
    totalCount: computed(() => (isLocal() ? grid.keptRows.length : Number(grid.config.totalcount) || 0)),
    pageCount: computed(() => Math.ceil(grid.totalCount / grid.pageSize)),
    rowsBefore: computed(() => {
      const page = isRemote() ? Number(grid.config.shownpage) : isLocal() && grid.localPage
      return page ? (page - 1) * grid.pageSize : 0
    }),
    isPartOfList: computed(() => {
      const total = Math.max(isLocal() ? 0 : grid.totalCount, grid.config.listcount ?? 0)
      return total > grid.boundRows.length
    }),
    partKey: computed(() => JSON.stringify([grid.currentPage, grid.config.narrowing, grid.headerFilterKey])),
    partNote: computed(() => {
      const { isPartOfList, isFiltered, isGrouped, isSortedHere, totalCount, config, boundRows } = grid
      const age = boundRows.length && ageNote([grid.listHost ?? null], config.datasource)
      if (age) return age
      if (isPartOfList && config.listcount)
        return countText('仅显示前 {0} 条，共 {1} 条', boundRows.length, config.listcount)
      if (isPartOfList && isFiltered) return grid.pageFilterNote
      if (isGrouped && totalCount > pageLength()) return countOfPage('仅分组本页的 {0} 条，共 {1} 条')
      if (isPartOfList && isSortedHere) return countOfPage('仅排序本页的 {0} 条，共 {1} 条')
      const hidden = grid.pageRows.length && hiddenLines()
      return hidden ? countText('表头筛选隐藏了 {0} 条', hidden) : ''
    }),
    pageFilterNote: computed(() => countOfPage('仅筛选本页的 {0} 条，共 {1} 条')),
    toPage: (page) => leavePage(() => turnTo(page)),
    leaveRows(goOn, stay) {
      grid.commitCell()
      if (grid.isRecordBody || !enteredRows(grid.boundRows).length) return goOn()
      leaving ??= mayLeave().finally(() => (leaving = undefined))
      void leaving.then((isLeft) => {
        if (!isLeft) return stay?.()
        giveUpEntries(grid.boundRows)
        goOn()
      })
    },
    toPageOf(row) {
      const place = isLocal() ? grid.orderedRows.indexOf(toRaw(row)) : -1
      const page = Math.floor(place / grid.pageSize) + 1
      if (place >= 0 && page !== grid.localPage) grid.toPage(page)
    },
    handleSizeChange: (size) => leavePage(() => resize(size)),
    doShowAll() {
      if (grid.config.pagetype === 'remote') return
      const { formerPageSize } = grid
      grid.formerPageSize = formerPageSize ? undefined : grid.pageSize
      grid.pageSize = formerPageSize ?? longestPage
      grid.toPage(1)
    },
  }
}
