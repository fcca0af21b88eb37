import { computed } from 'vue'
import { latest } from '@common/latest'
import type { OpReply } from '@common/reply'
import { withBusy } from '@/lib/busy'
import { TransportError, failureText } from '@/lib/request/failure'
import { accepted, callOperation } from '@/lib/request/operation'
import type { HostFeature } from '@/components/host'
import { kindOf, workKey, workKinds, workPages, type WorkGroup, type WorkItem } from './work'

/** The tasks that wait for the user, on three pages, and which of them are ticked. */
export interface WorkLists {
  /** "sp" approvals, "tz" notices, "hb" tasks of co-workers. */
  sptype: string
  /** What a form calls them. */
  spflag: string
  arrmain: WorkGroup[]
  arrdetail: WorkItem[]
  searchvalue: string
  /** The page shown: 1 normal, 2 urgent, 3 held, 4 done. */
  curindex: number
  checkall: boolean
  /** The lists have come once. */
  isLoaded: boolean
  /** Why they may be out of date. */
  listFault: string

  detailItem: WorkItem[]
  urgentItem: WorkItem[]
  holdItem: WorkItem[]
  /** The groups of the normal page. */
  mainItem: { group: WorkGroup; items: WorkItem[] }[]
  /** Whichever page they stand on, and whether the search shows them or not. */
  tickedItems: WorkItem[]

  loadVeryData(): Promise<void>
  groupCheck(group: WorkGroup): void
  allCheck(): void
  /**
   * Does what must not happen twice, and tells whether it is done. Without an answer it may be: then the lists are
   * loaded again, and what still waits stays ticked.
   */
  settle(text: string, work: () => Promise<unknown>): Promise<boolean>
}

type WorkReply = OpReply<{ main?: Omit<WorkGroup, 'bck' | 'bexpand'>[]; children?: Omit<WorkItem, 'bck'>[] }>

export const workLists: HostFeature<WorkLists> = (host) => {
  const sptype = kindOf(host.options.query)
  const newest = latest()

  async function load(ticked = new Set<string>()): Promise<void> {
    try {
      const reply = await newest(callOperation<WorkReply>('sysrun_getmywork', { verytype: sptype, all: '0' }))
      if (!reply) return
      Object.assign(host, { isLoaded: true, listFault: '' })
      const { main, children } = accepted(reply).result ?? {}
      if (!main || !children) return
      host.checkall = false
      host.arrmain = main.map((group, place) => ({ ...group, bck: false, bexpand: place === 0 }))
      host.arrdetail = children.map((item) => ({ ...item, bck: ticked.has(workKey(item)) }))
    } catch (error) {
      host.listFault = failureText(error)
      throw error
    }
  }

  const shown = computed(() => {
    const text = host.searchvalue.replaceAll(',', '')
    return host.arrdetail.filter(
      ({ cdescription, ctitle }) => cdescription?.includes(text) || ctitle?.includes(text) || !text,
    )
  })
  const detailItem = computed(() => shown.value.filter(workPages.normal))

  return {
    sptype,
    spflag: workKinds[sptype]?.type ?? '',
    arrmain: [],
    arrdetail: [],
    searchvalue: '',
    curindex: 1,
    checkall: false,
    isLoaded: false,
    listFault: '',

    detailItem,
    urgentItem: computed(() => shown.value.filter(workPages.urgent)),
    holdItem: computed(() =>
      shown.value.filter(workPages.held).sort((a, b) => (Number(b.burgent) || 0) - (Number(a.burgent) || 0)),
    ),
    mainItem: computed(() => {
      const models = new Set(detailItem.value.map(({ cvoucherno }) => cvoucherno))
      return [...models].flatMap((model) => {
        const group = host.arrmain.find(({ cvoucherno }) => cvoucherno === model)
        return group ? { group, items: detailItem.value.filter((item) => item.cvoucherno === model) } : []
      })
    }),
    tickedItems: computed(() => host.arrdetail.filter(({ bck }) => bck)),

    async loadVeryData() {
      await withBusy('数据加载中...', load)
    },

    groupCheck({ cvoucherno, bck }) {
      for (const item of host.detailItem) if (item.cvoucherno === cvoucherno) item.bck = bck
    },

    allCheck() {
      for (const item of host.urgentItem) item.bck = false
      for (const item of host.detailItem) item.bck = host.checkall
    },

    async settle(text, work) {
      const done = await withBusy(text, async () => {
        try {
          await work()
          return true
        } catch (error) {
          if (!(error instanceof TransportError)) throw error
          await load(new Set(host.tickedItems.map(workKey))).catch(console.warn)
          throw new Error(`${failureText(error)}。操作可能已经完成，请先核对列表`, { cause: error })
        }
      })
      return done ?? false
    },
  }
}
