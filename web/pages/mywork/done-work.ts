import { onScopeDispose } from 'vue'
import { latest } from '@common/latest'
import type { DoneItem, DoneReply } from '@common/wire/inbox'
import { today } from '@/kit/today'
import { withBusy } from '@/lib/busy'
import { getDate } from '@/lib/format/dates'
import { confirm, toast } from '@/lib/messages'
import { failureText } from '@/lib/request/failure'
import { callOperation, resultRows } from '@/lib/request/operation'
import { tellLists } from '@/lib/stored-records'
import { getSaid } from '@/lib/translation'
import { followWaiting } from '@/lib/waiting'
import type { HostFeature } from '@/components/host'
import type { WorkLists } from './lists'
import { getSummary } from './work'

/** What the user has decided, page by page. */
export interface DoneWork {
  pageinfo3: {
    /** The last page that has come. */
    page: number
    pagecount: number
    pagesize: number
    bdate: string
    edate: string
    memo: string
    arrdata: DoneItem[]
    /** Why the last search has brought nothing. */
    fault: string
  }
  doSearch3(by?: 'enter' | 'emptying'): Promise<void>
  loadMoreData(): Promise<void>
  /** Loads what the last search has found again whenever something has been decided. */
  followDecisions(): void
  /** Takes a decision back. */
  getBack(item: DoneItem): Promise<void>
}

export const doneWork: HostFeature<DoneWork, WorkLists> = (host) => {
  const newest = latest()
  const refreshes = latest()
  let underWay: symbol | undefined
  /** What the pages answer, whatever has been typed since. */
  let asked = { bdate: '', edate: '', memo: '' }

  const ask = (page: number) =>
    callOperation(host.sptype === 'tz' ? 'sysrun_tzdata' : 'sysrun_jwspdata', {
      ...asked,
      page,
      pagesize: host.pageinfo3.pagesize,
    })
  const rowsOf = (reply: DoneReply) =>
    resultRows(reply).map((row) => ({ ...row, title: getSaid(row.title), des: getSummary(row.des) }))
  const pagesOf = ({ result1 }: DoneReply) => Number(result1?.pagecount) || 0

  /** Replaces the pages that are there by as many new ones. */
  async function refresh(): Promise<void> {
    const run = refreshes.start()
    const info = host.pageinfo3
    const { page } = info
    const rows: DoneItem[] = []
    let pagecount = page
    for (let next = 1; next <= Math.min(page, pagecount); next++) {
      const reply = await ask(next)
      if (run.isStale()) return
      rows.push(...rowsOf(reply))
      pagecount = pagesOf(reply)
    }
    // Another page has come meanwhile.
    if (info.page !== page) return refresh()
    if (page) Object.assign(info, { arrdata: rows, pagecount })
  }

  async function loadPage(page: number): Promise<void> {
    const info = host.pageinfo3
    try {
      const reply = await newest(ask(page))
      if (!reply) return
      const rows = rowsOf(reply)
      // Since the last page others may have moved down into this one.
      const known = new Set(info.arrdata.map((item) => JSON.stringify(item)))
      info.arrdata.push(...rows.filter((row) => !known.has(JSON.stringify(row))))
      info.page = page
      info.pagecount = pagesOf(reply)
    } catch (error) {
      if (page === 1) info.fault = failureText(error)
      throw error
    }
  }

  async function loadNext(run: (load: () => Promise<void>) => Promise<unknown>): Promise<void> {
    const info = host.pageinfo3
    if (underWay || info.page >= info.pagecount) return
    const mine = (underWay = Symbol())
    const page = info.page + 1
    if (page === 1) asked = { bdate: info.bdate, edate: info.edate, memo: info.memo }
    info.fault = ''
    await run(() => loadPage(page))
    if (underWay === mine) underWay = undefined
  }

  const masked = (load: () => Promise<void>) => withBusy('数据加载...', load)
  /** Whoever has emptied the box types on, and reads in the list what failed. */
  const unmasked = (load: () => Promise<void>) => load().catch(console.warn)

  return {
    pageinfo3: {
      page: 0,
      pagecount: 2,
      pagesize: 50,
      bdate: getDate(today()),
      edate: '',
      memo: '',
      arrdata: [],
      fault: '',
    },

    async doSearch3(by) {
      Object.assign(host.pageinfo3, { page: 0, pagecount: 1, arrdata: [] })
      underWay = undefined
      refreshes.cancel()
      await loadNext(by === 'emptying' ? unmasked : masked)
    },

    followDecisions() {
      const load = () => void refresh().catch(console.warn)
      host.scope.run(() => onScopeDispose(followWaiting('tasks', load)))
    },

    loadMoreData: () => loadNext(masked),

    async getBack(item) {
      if (!(await confirm('确定要取回吗', '取回'))) return
      const isDone = await host.settle('数据加载...', item.version, {
        name: '取回',
        send: () => callOperation('sysrun_flowgetback', { ver: item.version }),
      })
      if (!isDone) return
      tellLists(item.cvoucherno)
      toast.done('取回成功')
      const info = host.pageinfo3
      info.arrdata = info.arrdata.filter((other) => other !== item)
      // What follows moves up: the last page is asked for again, so that none is missed.
      if (info.page && info.page < info.pagecount) info.page--
      await host.loadVeryData(true)
    },
  }
}
