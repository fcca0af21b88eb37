import { computed, ref, watch } from 'vue'
import type { TableDescriptor } from '@common/design'
import { refuses } from '../core/settings'
import type { GridFeature } from '../grid'

const longestPage = 100_000

export interface Paging {
  /** The page of a grid that pages by itself, and the page that the pager shows. */
  page: number
  currentPage: number
  pagerdisabled: boolean
  /** The descriptor as it was first, with the page size in use. */
  config1: TableDescriptor
  /** The page size while all rows are shown. */
  tablepage?: number
  readonly pagesizes: number[]
  readonly totalCount: number
  readonly pageCount: number
  toPage(page: number): void
  handleSizeChange(size: number): void
  doShowAll(): void
}

export const paging: GridFeature<Paging> = (grid) => {
  const isLocal = () => grid.props.pagetype === 'inner'
  const isRemote = () => (grid.props.pagetype ?? 'remote') === 'remote'
  const firstSize = Number(grid.config.pagesize) || 100

  const pageSize = () => Number(grid.config1.pagesize) || firstSize
  const lastPage = (total: unknown) => Math.max(1, Math.ceil((Number(total) || 0) / pageSize()))

  /** A page number that goes back to the last page when the rows of its own have gone, and stays there. */
  function pageNumber() {
    const asked = ref(1)
    const page = computed({
      get: () =>
        asked.value > 1 && isLocal() ? Math.min(asked.value, lastPage(grid.totalCount)) : asked.value,
      set: (wanted) => (asked.value = wanted),
    })
    watch([asked, page], () => (asked.value = page.value))
    return page
  }

  // Another list, another record or a draft begins on its first page.
  const record = () => (grid.isdbmodel ? grid.parent?.data : undefined)
  watch(
    [() => grid.config.resetpage, record, () => record()?.keyid],
    () => (grid.page = grid.currentPage = 1),
  )

  return {
    page: pageNumber(),
    currentPage: pageNumber(),
    pagerdisabled: false,
    config1: { ...grid.config, pagesize: firstSize },
    pagesizes: [1, 2, 3, 4, 5].map((times) => times * firstSize),
    totalCount: computed(() => {
      if (isLocal()) return grid.keptRows.length
      // Filters of the page narrow the rows that are here alone: there is nothing to page through.
      return grid.deffilterflag || grid.deffilterflag1 ? 1 : Number(grid.config.totalcount) || 0
    }),
    pageCount: computed(() => Math.ceil(grid.totalCount / pageSize())),
    toPage(page) {
      const {
        currentPage: before,
        config: { resetpage },
      } = grid
      grid.commitCell()
      grid.currentPage = page
      if (!isRemote()) {
        grid.page = page
        return
      }
      if (grid.pageclick1) {
        grid.pageclick1(page, grid.config, grid)
        return
      }
      if (!grid.lists) return
      grid.pagerdisabled = true
      grid.mobileSelection = []
      grid.lists.toPage(page, grid.config.name, undefined, (result) => {
        grid.pagerdisabled = false
        // The old rows are still there, unless another load has taken its place.
        const isNewest = grid.currentPage === page && grid.config.resetpage === resetpage
        if (!isNewest) return
        const last = lastPage(grid.config.totalcount)
        if (!result?.bsuc) grid.currentPage = before
        // The list has become shorter since its pages were counted.
        else if (page > last) grid.toPage(last)
      })
    },
    handleSizeChange(size) {
      grid.commitCell()
      grid.config.pagesize = size
      grid.config1.pagesize = size
      grid.page = grid.currentPage = 1
      if (grid.pageclick1 && refuses(grid.pageclick1(1, grid.config, grid))) return
      if (isRemote()) grid.lists?.toPage(1, grid.config.name)
    },
    doShowAll() {
      if (grid.config.pagetype === 'remote') return
      const { tablepage } = grid
      grid.tablepage = tablepage ? undefined : (grid.config1.pagesize ?? firstSize)
      grid.config1.pagesize = tablepage ?? longestPage
      grid.toPage(1)
    },
  }
}
