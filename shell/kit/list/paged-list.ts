import { reactive, watch } from 'vue'
import { latest } from '@common/latest'
import { isConnected } from '@shell/lib/connection'
import { tellFailure } from '@shell/lib/toast'

export interface ListPage<Row> {
  rows: Row[]
  isLast: boolean
  /** What else the reply tells, such as a count. An answer that came too late is not heard. */
  taken?(): void
}

export interface PagedList<Row> {
  rows: Row[]
  isLoading: boolean
  /** There has been a good reply, so an empty list is really empty. */
  isLoaded: boolean
  isLast: boolean
  /** The rows answer an earlier question than the one asked last. */
  isStale: boolean
  /** Why the last load failed; empty after a good one. */
  failure: string
  /** Starts again with page 1. The rows stay until a good reply replaces them. */
  reload(): Promise<void>
  /** Replaces the rows by as many new ones, so that the user keeps their place. */
  refresh(): Promise<void>
  /** Reloads for another filter: until they are replaced, the rows look as old as they are. */
  search(): Promise<void>
  /** Adds the next page, unless one is on its way. */
  loadMore(): Promise<void>
  /** Asks once more for what failed. */
  retry(): Promise<void>
  /** Drops the rows and whatever is under way, as for another user. */
  clear(): void
}

/** A refresh of more rows than these would keep the server busy for a place that hardly anybody scrolls to. */
const mostRefreshed = 500

/**
 * A list that arrives page by page. `load` gets page numbers from 1, and the rows of the pages before: what comes next
 * stands behind the last of them, while the number of a page means other rows as soon as some come or go. It rejects when
 * the server refuses: `accepted` makes a refused reply an error. A list that failed for want of a connection loads again
 * when that is back.
 */
export function pagedList<Row>(
  load: (page: number, before: Row[]) => Promise<ListPage<Row>>,
): PagedList<Row> {
  let page = 0
  let asked = { first: 1, least: 0 }
  /** A reload voids what is under way. */
  const loads = latest()

  /** Loads from the page `first` on, until there are at least so many rows. They show all at once. */
  async function ask(first: number, least = 0): Promise<void> {
    const run = loads.start()
    asked = { first, least }
    list.isLoading = true
    try {
      let rows = first > 1 ? list.rows : []
      let next = first
      let answer: ListPage<Row>
      do {
        answer = await load(next++, rows)
        if (run.isStale()) return
        rows = [...rows, ...answer.rows]
      } while (!answer.isLast && answer.rows.length && rows.length < least)
      Object.assign(list, { rows, isLast: answer.isLast, isLoaded: true, isStale: false, failure: '' })
      page = next - 1
      answer.taken?.()
    } catch (error) {
      if (run.isStale()) return
      list.failure = error instanceof Error ? error.message : String(error)
      // An empty list shows the reason in its own place.
      if (list.rows.length) tellFailure(error)
    } finally {
      if (!run.isStale()) list.isLoading = false
    }
  }

  const initial = () => ({
    rows: [] as Row[],
    isLoading: false,
    isLoaded: false,
    isLast: false,
    isStale: false,
    failure: '',
  })
  const list = reactive({
    ...initial(),
    reload: () => ask(1),
    // Rows that wait for those of another filter are not worth keeping the place in.
    refresh: () => ask(1, list.isStale ? 0 : Math.min(list.rows.length, mostRefreshed)),
    search() {
      list.isStale = list.rows.length > 0
      return ask(1)
    },
    retry: () => ask(asked.first, asked.least),
    async loadMore() {
      if (!list.isLoading && !list.isLast) await ask(page + 1)
    },
    clear() {
      loads.cancel()
      page = 0
      Object.assign(list, initial())
    },
  }) as PagedList<Row>

  watch(isConnected, (isBack) => {
    if (isBack && list.failure) void list.retry()
  })
  return list
}
