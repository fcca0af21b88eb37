import { computed, onScopeDispose, reactive, watch } from 'vue'
import { latest } from '@common/latest'
import { hasWords, searchWords } from '@common/search-words'
import { workPages, type WorkTotals } from '@common/wire/inbox'
import { asMarkup } from '@/kit/escape'
import { withBusy } from '@/lib/busy'
import { TransportError, failureText } from '@/lib/request/failure'
import { accepted, callOperation } from '@/lib/request/operation'
import { getSaid } from '@/lib/translation'
import { followWaiting } from '@/lib/waiting'
import type { HostFeature } from '@/components/host'
import { doOnce, type Act } from '@/components/host/acts'
import { isRefusal } from '@/components/host/approval/change-state'
import { getSummary, workCodeOf, workKey, workKinds, type WorkGroup, type WorkItem } from './work'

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
  /** The server is looking for what was typed. */
  isSearching: boolean
  /** Why they may be out of date. */
  listFault: string

  detailItem: WorkItem[]
  urgentItem: WorkItem[]
  holdItem: WorkItem[]
  /** The groups of the normal page, and how many tasks each has on the server. */
  mainItem: { group: WorkGroup; items: WorkItem[]; total: number }[]
  /** How many the server has for each page, of which the lists may hold the newest. */
  totals: { groups: number; normal: number; urgent: number; held: number }
  /** Whichever page they stand on, and whether the search shows them or not. */
  tickedItems: WorkItem[]
  /** How many of them the search hides. */
  hiddenTicks: number

  loadVeryData(keepsTicks?: boolean): Promise<void>
  /** Loads them again whenever something has come or gone. Ticks, search and page stay. */
  followNews(): void
  /** Gets more of what waits; ticks stay. */
  loadMoreWork(): Promise<void>
  groupCheck(group: WorkGroup): void
  allCheck(): void
  /**
   * Does what must not happen twice to the tasks, and tells whether it is done. Without an answer it may be, and after a
   * refusal some may be gone: then the lists are loaded again, and what still waits stays ticked.
   */
  settle(text: string, tasks: string, act: Omit<Act, 'done'>): Promise<boolean>
}

/** How many tasks come at once. */
const portion = 1000
/** How long the user has stopped typing before the server is asked, in milliseconds. */
const typingPause = 300

const searchText = (typed: string) => typed.replaceAll(',', '').trim()

export const workLists: HostFeature<WorkLists> = (host) => {
  const sptype = workCodeOf(host.options.query)
  const loads = latest()
  const searches = latest()
  /** What the lists answer. Servers that don't search give no totals: their lists are whole. */
  const answered = reactive({
    text: '',
    most: portion,
    totals: undefined as WorkTotals | undefined,
    kept: new Set<string>(),
  })

  async function load(keepsTicks: boolean, more = 0): Promise<void> {
    const text = searchText(host.searchvalue)
    const most = text === answered.text ? answered.most + more : portion
    const keys = keepsTicks ? host.tickedItems.map((item) => item.bs_flowdetail_autoid).join(',') : ''
    const question = { verytype: sptype, all: '0', memo: text, pagesize: most, keys }
    try {
      const reply = await loads(callOperation('sysrun_getmywork', question))
      if (!reply) return
      Object.assign(host, { isLoaded: true, listFault: '' })
      const { result, result1: totals } = accepted(reply)
      if (!result?.main || !result.children) return
      Object.assign(answered, { text, most, totals })
      const ticked = new Set(keepsTicks ? host.tickedItems.map(workKey) : [])
      answered.kept = ticked
      const before = new Map(keepsTicks ? host.arrmain.map((group) => [group.cvoucherno, group]) : [])
      host.checkall &&= keepsTicks
      host.arrmain = result.main.map((group, place) => {
        const { bck = false, bexpand = false } = before.get(group.cvoucherno) ?? {}
        return { ...group, bck, bexpand: bexpand || place === 0 }
      })
      host.arrdetail = result.children.map((item) => ({
        ...item,
        ctitle: getSaid(item.ctitle),
        cdescription: getSummary(item.cdescription),
        bck: ticked.has(workKey(item)),
      }))
    } catch (error) {
      host.listFault = failureText(error)
      throw error
    }
  }

  async function search(): Promise<void> {
    if (!answered.totals) return
    const run = searches.start()
    host.isSearching = true
    await new Promise((done) => setTimeout(done, typingPause))
    if (run.isStale()) return
    // The page itself says what failed.
    await load(true).catch(console.warn)
    if (!run.isStale()) host.isSearching = false
  }
  watch(() => host.searchvalue, search)

  /** The server's answer may still be on its way: until then the lists show what they have of it. */
  const isAnswered = computed(() => !answered.totals || searchText(host.searchvalue) === answered.text)
  const shown = computed(() => {
    const words = searchWords(host.searchvalue)
    // The server finds words in other languages, too. What was ticked has come with its answer in any case.
    const isFound = (item: WorkItem) =>
      Boolean(answered.totals) && isAnswered.value && !answered.kept.has(workKey(item))
    // The summary is markup.
    const hasAll = ({ cdescription, ctitle }: WorkItem) =>
      words.every((word) => hasWords(ctitle ?? '', [word]) || hasWords(cdescription ?? '', [asMarkup(word)]))
    return host.arrdetail.filter((item) => isFound(item) || hasAll(item))
  })
  const detailItem = computed(() => shown.value.filter(workPages.normal))
  const groupTotals = computed(() => (isAnswered.value ? answered.totals?.groups : undefined))

  return {
    sptype,
    spflag: workKinds[sptype]?.type ?? '',
    arrmain: [],
    arrdetail: [],
    searchvalue: '',
    curindex: 1,
    checkall: false,
    isLoaded: false,
    isSearching: false,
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
        const items = detailItem.value.filter((item) => item.cvoucherno === model)
        return group ? { group, items, total: groupTotals.value?.[model] ?? items.length } : []
      })
    }),
    totals: computed(() => {
      // Nobody knows yet how many the server finds.
      if (!isAnswered.value) return { groups: 0, normal: 0, urgent: 0, held: 0 }
      return {
        groups: host.mainItem.length,
        normal: host.mainItem.reduce((sum, { total }) => sum + total, 0),
        urgent: answered.totals?.urgent ?? host.urgentItem.length,
        held: answered.totals?.held ?? host.holdItem.length,
      }
    }),
    tickedItems: computed(() => host.arrdetail.filter(({ bck }) => bck)),
    hiddenTicks: computed(() => host.tickedItems.length - shown.value.filter(({ bck }) => bck).length),

    async loadVeryData(keepsTicks = false) {
      await withBusy('数据加载中...', () => load(keepsTicks))
    },

    followNews() {
      const refresh = () => void load(true).catch(console.warn)
      host.scope.run(() => onScopeDispose(followWaiting(sptype === 'tz' ? 'notices' : 'tasks', refresh)))
    },

    async loadMoreWork() {
      await withBusy('数据加载中...', () => load(true, portion))
    },

    groupCheck({ cvoucherno, bck }) {
      for (const item of host.detailItem) if (item.cvoucherno === cvoucherno) item.bck = bck
    },

    allCheck() {
      for (const item of host.urgentItem) item.bck = false
      for (const item of host.detailItem) item.bck = host.checkall
    },

    settle(text, tasks, act) {
      const failed = (error: unknown) =>
        (error instanceof TransportError || isRefusal(error)) && load(true).catch(console.warn)
      return doOnce(text, host, tasks, { ...act, done: () => undefined, failed })
    },
  }
}
