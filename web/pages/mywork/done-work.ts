import { latest } from '@common/latest'
import type { OpReply } from '@common/reply'
import { withBusy } from '@/lib/busy'
import { getDate } from '@/lib/format/dates'
import { confirm, toast } from '@/lib/messages'
import { accepted, callOperation, resultRows } from '@/lib/request/operation'
import type { HostFeature } from '@/components/host'
import type { WorkLists } from './lists'
import type { DoneItem } from './work'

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
  }
  doSearch3(): Promise<void>
  loadMoreData(): Promise<void>
  /** Takes a decision back. */
  getBack(item: DoneItem): Promise<void>
}

export const doneWork: HostFeature<DoneWork, WorkLists> = (host) => {
  const newest = latest()
  let underWay: symbol | undefined

  return {
    pageinfo3: {
      page: 0,
      pagecount: 2,
      pagesize: 50,
      bdate: getDate(new Date()),
      edate: '',
      memo: '',
      arrdata: [],
    },

    async doSearch3() {
      Object.assign(host.pageinfo3, { page: 0, pagecount: 1, arrdata: [] })
      underWay = undefined
      await host.loadMoreData()
    },

    async loadMoreData() {
      const info = host.pageinfo3
      if (underWay || info.page >= info.pagecount) return
      const mine = (underWay = Symbol())
      const { bdate, edate, memo, pagesize } = info
      const page = info.page + 1
      await withBusy('数据加载...', async () => {
        const reply = await newest(
          callOperation<OpReply<DoneItem[]>>('sysrun_jwspdata', { bdate, edate, memo, page, pagesize }),
        )
        if (!reply) return
        const rows = resultRows(reply)
        // Since the last page others may have moved down into this one.
        const known = new Set(info.arrdata.map((item) => JSON.stringify(item)))
        info.arrdata.push(...rows.filter((row) => !known.has(JSON.stringify(row))))
        info.page = page
        info.pagecount = Number((reply.result1 as { pagecount?: unknown } | undefined)?.pagecount) || 0
      })
      if (underWay === mine) underWay = undefined
    },

    async getBack(item) {
      if (!(await confirm('确定要取回吗'))) return
      const isDone = await host.settle('数据加载...', async () =>
        accepted(await callOperation('sysrun_flowgetback', { ver: item.version })),
      )
      if (!isDone) return
      toast.done('取回成功')
      const info = host.pageinfo3
      info.arrdata = info.arrdata.filter((other) => other !== item)
      // What follows moves up: the last page is asked for again, so that none is missed.
      if (info.page && info.page < info.pagecount) info.page--
      await host.loadVeryData()
    },
  }
}
