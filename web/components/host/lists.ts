import type { Params } from '@common/operations'
import { parseRecord } from '@common/record-text'
import { isRefused, type OpReply } from '@common/reply'
import { asMarkup } from '@/kit/escape'
import { uuid } from '@/lib/format/keys'
import { alertBox, toast } from '@/lib/messages'
import { failureText, TransportError } from '@/lib/request/failure'
import { accepted, callOperation, Refusal } from '@/lib/request/operation'
import { latestByName } from '@/lib/request/latest-by-name'
import { gridsOf, sourceOf } from './bodies'
import { runCallback } from './callbacks'
import type { Host, HostFeature, Row, RowSource } from './host'
import {
  keptFilter,
  listQuery,
  missingInput,
  nextFilter,
  pageSize,
  referQuery,
  type ListControl,
  type ListLoad,
  type ListState,
} from './list-query'

/** What a data source was filtered with last. The conditions and the search text are kept encoded. */
export interface ListFilter {
  where?: string
  lockwhere?: string
  treewhere?: string
  /** Quick search. */
  cvalue?: string
  /** Page, from 1. */
  start?: number
  sort?: SortEntry[]
  binit?: string | number
  bsearch?: string | number
}

/** What a list is loaded with; everything may be absent. Callers write the conditions and the search text plainly. */
export interface ListOptions extends ListFilter {
  /** Only the page changes. */
  ispaging?: boolean
  /** "1": the reply goes to the caller and is not shown. */
  export?: string
  analyse?: unknown
  hidecols?: string
  repflag?: unknown
  /** "1" from a timer. */
  sys_auto?: string
  /** Callers send more, which counts for nothing. */
  limit?: unknown
}

export interface SortEntry {
  property: string
  direction: 'asc' | 'desc'
}

/** Without a result nothing was loaded: a condition was missing, or a newer load took its place. */
export type ListResult = { bsuc: true; data?: unknown } | { bsuc: false; msg: string } | undefined

export interface Lists {
  /** By data source; by data source and "_lockwhere" (encoded), "_where" or "_treewhere" what the opener asked for. */
  remotefilter: Record<string, ListFilter | string | undefined>
  /** Loads one page of a grid or card. Calls back exactly once, in every ending. */
  loadListData(
    gridName: string,
    options?: ListOptions,
    onLoaded?: (result?: ListResult) => void,
    forPrint?: boolean,
  ): void
  /** Whether the last load of a data source would ask for something else now. */
  hasQueryChanged(dataSource: string): boolean
  toPage(page: number, gridName: string, exportFlag?: string, onLoaded?: (result?: ListResult) => void): void
  autoListFilter(name: string): void
  afterLoadListData(gridName: string): void
}

interface Page {
  data?: Row[] | null
  totalCount?: unknown
  /** Sums over all rows of a list. */
  summary?: Row
}

interface ListKind {
  operation: string
  query(host: ListState, load: ListLoad): Params
  /** Why nothing can be asked now, as the user reads it. */
  obstacle(host: ListState, options: ListOptions): string | undefined
  /** Throws the server's refusal. */
  read(reply: unknown): Page
  tellRefusal(text: string): unknown
}

const faultText = '加载列表数据错误:'

/** A grid or card with what its rows come from. */
interface List extends Pick<ListLoad, 'control' | 'dataSource' | 'source'> {
  kind: ListKind
}

const kinds: Partial<Record<RowSource['type'], ListKind>> = {
  datalist: {
    operation: 'sysrun_getvolistdata',
    query: listQuery,
    obstacle(host) {
      const input = missingInput(host)
      return input && `输入条件[ ${input.title} ]不能为空`
    },
    read(reply) {
      const page = parseRecord<Page & OpReply & { success?: OpReply['bsuc'] }>(reply)
      if (isRefused(page) || isRefused({ bsuc: page.success })) throw new Refusal(page)
      return { ...page, summary: page.summary ?? {} }
    },
    tellRefusal: warn,
  },
  refer: {
    operation: 'sysrun_getreferdata',
    query: referQuery,
    obstacle: (_host, { repflag }) => (repflag ? '参照类型数据，不支持数据分析' : undefined),
    read: (reply) => parseRecord<Page>(accepted(reply as OpReply).result),
    tellRefusal: alertBox,
  },
}

export interface ListRules {
  /** A stale page is shown until a newer one is there; see `latest`. */
  takesStale?: boolean
  /** The server takes no mark of the form from portals. */
  isPortal?: boolean
}

export const lists =
  (rules: ListRules = {}): HostFeature<Lists> =>
  (host) =>
    listsOf(host, rules)

function listsOf(host: Host, { takesStale, isPortal }: ListRules): Lists {
  /** By data source: the loads that are to be shown. */
  const loads = latestByName(takesStale)
  /** By grid: the request that it shows its waiting state for. */
  const awaited = new Map<string, Promise<unknown>>()
  /** By data source: the last load that was to be shown, and its query as text. */
  const lastLoads = new Map<string, { list: List; options: ListOptions; query: string }>()

  function show(control: ListControl, dataSource: string, { data, summary, totalCount }: Page): void {
    host.data[dataSource] = data ?? []
    if (summary) host.data[dataSource + '_summary'] = summary
    // The rows are those of every grid of the data source, and so is their number.
    for (const shown of new Set([control, ...gridsOf(host, dataSource)])) {
      shown.totalcount = Number(totalCount ?? 0)
      shown.pagecount = Math.ceil(shown.totalcount / pageSize(shown))
    }
  }

  /** What the name stands for, when there is something to load into it. */
  function findList(gridName: string): List | undefined {
    const hasName = ({ name }: ListControl) => name === gridName
    const control: ListControl | undefined =
      host.gridControls.find(hasName) ?? host.cardControls.find(hasName)
    if (!control) return undefined
    const dataSource = sourceOf(control)
    const source = host.bodyitems[dataSource]
    if (!source) console.error(`表格${gridName}未找到指定数据源`)
    const kind = source && kinds[source.type]
    if (kind) return { control, dataSource, source, kind }
    control.loading = '0'
    return undefined
  }

  function queryOf({ kind, ...list }: List, options: ListOptions, filter: ListFilter): Params {
    const query = kind.query(host, { ...list, filter, options })
    return isPortal ? { ...query, listflag: undefined } : query
  }

  /** Keeps what the list is filtered by; there is no query when the user has to do something first. */
  function prepare(list: List, options: ListOptions, isShown: boolean): Params | undefined {
    const { control, dataSource, kind } = list
    control.datasource = dataSource
    control.guid ||= uuid()
    const filter = nextFilter(keptFilter(host, dataSource), options)
    const query = queryOf(list, options, filter)
    host.remotefilter[dataSource] = filter
    if (isShown) lastLoads.set(dataSource, { list, options, query: JSON.stringify(query) })
    const obstacle = kind.obstacle(host, options)
    if (!obstacle) return query
    loads.tellFault(dataSource, isTimed(options), () => warn(asMarkup(obstacle)))
    return undefined
  }

  /** Shows the answer, unless a newer load of the data source has taken its place. */
  async function loadPage(list: List, query: Params, { ispaging }: ListOptions): Promise<ListResult> {
    const { control, dataSource, kind } = list
    const { name = '' } = control
    const run = loads.start(dataSource)
    // Answers that arrive after the host has gone are nobody's concern.
    const isStale = () => run.isStale() || !host.scope.active
    const request = callOperation<unknown>(kind.operation, query)
    awaited.set(name, request)
    control.loading = '1'
    if (!ispaging) control.resetpage = (control.resetpage ?? 0) + 1
    try {
      const reply = await request
      if (isStale()) return undefined
      const page = kind.read(reply)
      // An empty list would tell the user that there is nothing.
      if (!isPage(page)) throw new TransportError('garbled')
      run.take()
      show(control, dataSource, page)
      return { bsuc: true }
    } catch (error) {
      if (isStale()) return undefined
      throw error
    } finally {
      if (awaited.get(name) === request) control.loading = '0'
    }
  }

  /** Has the server run the query and keep it, for an export, a print or a report. */
  async function runQuery({ kind }: List, query: Params, options: ListOptions): Promise<ListResult> {
    const reply = await callOperation<unknown>(kind.operation, query)
    kind.read(reply)
    return isExport(options) ? { bsuc: true, data: reply } : { bsuc: true }
  }

  async function load(gridName: string, options: ListOptions, isShown: boolean): Promise<ListResult> {
    const list = findList(gridName)
    if (!list) return undefined
    try {
      const query = prepare(list, options, isShown)
      return query && (await (isShown ? loadPage : runQuery)(list, query, options))
    } catch (error) {
      loads.tellFault(list.dataSource, isTimed(options), () => {
        if (error instanceof Refusal) list.kind.tellRefusal(error.message)
        else tellFault(error)
      })
      return { bsuc: false, msg: failureText(error) }
    }
  }

  return {
    remotefilter: {},
    loadListData(gridName, options, onLoaded, forPrint) {
      const given = options ?? {}
      const isShown = !forPrint && !isExport(given)
      void load(gridName, given, isShown).then((result) => {
        runCallback(faultText, () => onLoaded?.(result))
        if (isShown && result?.bsuc) host.afterLoadListData(gridName)
      })
    },
    hasQueryChanged(dataSource) {
      const last = lastLoads.get(dataSource)
      if (!last) return false
      return JSON.stringify(queryOf(last.list, last.options, keptFilter(host, dataSource))) !== last.query
    },
    toPage(page, gridName, exportFlag, onLoaded) {
      const options = { bsearch: '1', binit: '0', start: page, ispaging: true }
      host.loadListData(gridName, { ...options, export: exportFlag, analyse: exportFlag }, onLoaded)
    },
    autoListFilter(name) {
      const parts = name.toLowerCase().split('_')
      const isFrom = (rest: string) => (grid: ListControl) => {
        const dataSource = sourceOf(grid)
        return [dataSource, host.bodyitems[dataSource]?.dscode.toLowerCase()].includes(rest)
      }
      for (let from = 1; from < parts.length; from++) {
        const grid = host.gridControls.find(isFrom(parts.slice(from).join('_')))
        if (grid) return host.loadListData(grid.name, { bsearch: '1', binit: '0', start: 1 })
      }
    },
    afterLoadListData(gridName) {
      void host.afterListLoad?.(gridName)
    },
  }
}

function isPage(page: Page | undefined): page is Page {
  return Array.isArray(page?.data) || page?.data === null || page?.totalCount !== undefined
}

const isTimed = ({ sys_auto }: ListOptions) => sys_auto === '1'

function isExport(options: ListOptions): boolean {
  return Number(options.export) === 1
}

function warn(text: string): void {
  toast.warning(text)
}

function tellFault(error: unknown): void {
  const text = failureText(error)
  console.error(error)
  warn(asMarkup(error instanceof TransportError ? text : faultText + text))
}
