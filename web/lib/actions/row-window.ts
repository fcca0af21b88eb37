import type { ControlDescriptor } from '@common/design'
import { designedSort } from '@common/designed-sort'
import { pageSize } from '@common/page-size'
import type { DataHost } from './host'

/** The rows of a data set that its grids show, where whoever finds the rows pages them. */
export interface RowWindow {
  /** Counted from 0. */
  start: number
  limit: number
  /** As lists are told it. */
  sort?: string
}

/** What is kept of a paged data set, where lists have their filter. */
export interface PageState {
  /** From 1. */
  start?: number
  sort?: { property: string }[] | undefined
  /** The rows of a page. Grids of one data set share them. */
  limit?: number
  /** The next load is that of another page. All others begin at the first one. */
  ispaging?: boolean
  /** Its rows have come with their total number, and were not all. */
  isPaged?: boolean
  /** What the rows are that are here. Those that are all are sorted by their grids. */
  shown?: Pick<PageState, 'start' | 'limit' | 'sort'>
}

type Host = Pick<DataHost, 'gridControls' | 'remotefilter' | 'dataRules'>

export function gridsOn({ gridControls, dataRules }: Host, code: string) {
  const source = dataRules?.sourceOf?.(code) ?? code
  return gridControls.filter(({ datasource }) => datasource === source)
}

const pagedGrid = (host: Host, code: string) =>
  host.remotefilter && gridsOn(host, code).find(({ pagetype }) => pagetype === 'remote')

const stateOf = (host: Host, code: string) => (host.remotefilter?.[code] ?? {}) as PageState

/** The window of the load that begins now; nothing where no grid pages the data set. */
export function nextWindow(host: Host, code: string, isTimed: boolean): RowWindow | undefined {
  const grid = pagedGrid(host, code)
  if (!grid) return undefined
  const { ispaging, ...state } = stateOf(host, code)
  if (!ispaging && !isTimed) toFirstPage(host, code)
  else if (ispaging) keep(host, code, state)
  const { start = 1, limit = pageSize(grid) } = stateOf(host, code)
  const sort = sortText(host, code)
  return { start: limit * (start - 1), limit, ...(sort && { sort }) }
}

/** As the user has sorted the rows, or the design. */
function sortText(host: Host, code: string): string | undefined {
  const { sort = designedSort(pagedGrid(host, code) ?? {}) } = stateOf(host, code)
  return sort.length ? JSON.stringify(sort) : undefined
}

/** Pagers show the page that is here, whichever was asked for. */
export function tellPage({ start, limit }: PageState, pagers: Iterable<ControlDescriptor>): void {
  if (start) for (const pager of pagers) Object.assign(pager, { shownpage: start, pagesize: limit })
}

/** A load has ended, maybe without an answer: the kept page and order are those of the rows that are here. */
export function keepShown(
  host: Host,
  code: string,
  pagers = gridsOn(host, code).filter(({ pagetype }) => pagetype === 'remote'),
): void {
  const state = stateOf(host, code)
  if (!state.shown) return
  keep(host, code, { ...state, ...state.shown })
  tellPage(state.shown, pagers)
}

/** The same for who would take a window for something else: only those get one who have shown that they page. */
export function provenWindow(host: Host, code: string, isTimed: boolean): RowWindow | undefined {
  return stateOf(host, code).isPaged ? nextWindow(host, code, isTimed) : undefined
}

/** Shows the number of all rows, which stands in the first one, and tells whether the grids need other rows than these. */
export function needsOtherRows(
  host: Host,
  code: string,
  window: RowWindow | undefined,
  data: unknown,
): boolean {
  const rows = Array.isArray(data) ? (data as ({ zolva_totalcount?: unknown } | null)[]) : []
  if (window?.start && !rows.length) {
    goBack(host, code)
    return true
  }
  const total = rows.length ? (rows[0]?.zolva_totalcount ?? '') : 0
  if (total === '') return false
  const isPart = Number(total) > rows.length
  if (window) {
    const state = stateOf(host, code)
    // Somebody has sorted the rows that were here, and these are not all.
    if (isPart && window.sort !== sortText(host, code)) {
      keep(host, code, { ...state, ispaging: true })
      return true
    }
    const { start, limit } = window
    // What a script adds to the rows sorts them only where all are here.
    const sort = state.sort?.filter(({ property }) => rows.some((row) => row && property in row))
    const shown = { start: start / limit + 1, limit, ...(isPart && { sort }) }
    keep(host, code, { ...state, shown })
    keepShown(host, code)
  }
  for (const grid of gridsOn(host, code)) {
    // Who brings all rows at once leaves nothing to page through.
    grid.totalcount = isPart || rows.length <= pageSize(grid) ? Number(total) : 0
  }
  if (!isPart || window || !pagedGrid(host, code)) return false
  keep(host, code, { ...stateOf(host, code), isPaged: true })
  return true
}

/** The rows were taken away: the first page of none is shown. */
export function showNone(host: Host, code: string): void {
  const limit = stateOf(host, code).shown?.limit
  needsOtherRows(host, code, limit ? { start: 0, limit } : undefined, [])
}

/** The rows have become fewer. Behind the shown page nobody has counted them. */
function goBack(host: Host, code: string): void {
  const { start = 1, ...state } = stateOf(host, code)
  const isShown = gridsOn(host, code).some(({ shownpage }) => shownpage === start)
  if (isShown && start > 1) keep(host, code, { ...state, start: start - 1, ispaging: true })
  else toFirstPage(host, code)
}

function toFirstPage(host: Host, code: string): void {
  const { start = 1, ...state } = stateOf(host, code)
  if (start === 1) return
  keep(host, code, state)
  for (const grid of gridsOn(host, code)) grid.resetpage = Number(grid.resetpage ?? 0) + 1
}

function keep({ remotefilter }: Host, code: string, state: PageState): void {
  if (remotefilter) remotefilter[code] = state
}
