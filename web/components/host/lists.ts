import { onScopeDispose, toRaw, watch } from 'vue'
import { asText } from '@common/heard'
import type { Params } from '@common/operations'
import { pageSize } from '@common/page-size'
import { say } from '@common/sentence'
import type { Waiting } from '@common/wire/waiting'
import { asMarkup } from '@/kit/escape'
import { isTimed } from '@/lib/actions/data-sets'
import { keepShown, tellPage, type PageState } from '@/lib/actions/row-window'
import { answered, untilAnswered } from '@/lib/data-facts'
import { decode } from '@/lib/encoding'
import { uuid } from '@/lib/format/keys'
import { alertBox, toast } from '@/lib/messages'
import { TransportError } from '@/lib/request/failure'
import { callOperation, Refusal } from '@/lib/request/operation'
import { followWaiting } from '@/lib/waiting'
import { gridNamed, gridsOf, shows, sourceOf } from './bodies'
import { runCallback } from './callbacks'
import { isQueryStored, pageLoader } from './data-set-pages'
import { isFilterOf } from './filter-keys'
import type { Host, HostFeature, Row, RowSource } from './host'
import {
  listLoader,
  listOperation,
  referOperation,
  textOfPage,
  type ListOperation,
  type ListPage,
} from './list-loader'
import { enteredRows, unstoredRows, withEntries } from './list-entries'
import { holdsEntries, keptPage, leaveRows, tableOf } from './list-page'
import {
  decidingNames,
  firstOrder,
  keptFilter,
  listQuery,
  missingInput,
  narrowingText,
  nextFilter,
  pagesItself,
  queryText,
  referQuery,
  type ListControl,
  type ListLoad,
} from './list-query'
import { waitingLists } from './load/data-sets'
import { partsOn } from './parts'
import { sumsName } from './record-names'

/** What a data source was filtered with last. The conditions and the search text are kept encoded. */
export interface ListFilter extends Pick<PageState, 'shown'> {
  where?: string
  lockwhere?: string
  treewhere?: string
  /** Quick search. */
  cvalue?: string
  /** Page, from 1. */
  start?: number
  sort?: SortEntry[] | undefined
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
  /** By a key or button, which need no second answer to what is being asked. */
  isPressed?: boolean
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
  /** Loads the shown page again, without a word: filter, order and selection stay. */
  refreshList(gridName: string): void
  /** Refreshes a list whenever something of this kind has come or gone that waits for the user. */
  followWaiting(kind: keyof Waiting, gridName: string): void
  /**
   * Loads the first rows of a list that no grid or card shows, or all, once for all who draw it. It goes by its own name
   * then. One that waits for a filter or a script goes on waiting.
   */
  drawList(list: string, isWhole?: boolean): void
  /**
   * Whether the server has all that was entered into the rows of a list, which is stored by scripts. Gives no for one that
   * doesn't answer soon.
   */
  isListStored(gridName: string): Promise<boolean>
  /** What the rows of a data source were last narrowed by, in words; its grid may filter them further. */
  narrowedBy(dataSource: string): string
  /** Whether the last load of a data source would ask for something else now, or could ask at last. */
  hasQueryChanged(dataSource: string): boolean
  /** Loads the first page again of all lists whose query has changed. */
  reloadChangedLists(): void
  /** An export or analysis may name the fields that it is to have, joined by ",". */
  toPage(
    page: number,
    gridName: string,
    exportFlag?: string,
    onLoaded?: (result?: ListResult) => void,
    hidecols?: string,
  ): void
  /** Loads the lists that a filter's field names. */
  autoListFilter(name: string): void
  /** The same when the filter has changed by the way: lists that would find nothing else stay, and nobody is told what is missing. */
  followFilter(name: string, options?: Pick<ListOptions, 'sys_auto'>): void
  afterLoadListData(gridName: string): void
}

/** What one kind of list is asked, and how its refusals are told. */
interface ListKind {
  operation: ListOperation
  query(host: Host, load: ListLoad): Params
  /** Why nothing can be asked now, as the user reads it. */
  obstacle(host: Host, options: ListOptions): string | undefined
  tellRefusal(text: string): unknown
}

/** No page draws any number of rows. */
export const mostDrawn = 10_000

const firstPage = { bsearch: '1', binit: '0', start: 1 } as const

const faultText = '加载列表数据错误:'

interface LastLoad {
  list: List
  options: ListOptions
  asked: Params
  /** The values of the filters by then. */
  filters: Row
  unfollow(): void
}

/** A grid or card with what its rows come from. */
interface List extends Pick<ListLoad, 'control' | 'dataSource' | 'source'> {
  kind: ListKind
}

const listKinds: Partial<Record<RowSource['type'], ListKind>> = {
  datalist: {
    operation: listOperation,
    query: listQuery,
    obstacle(host) {
      const input = missingInput(host)
      return input && asText(say`输入条件[ ${input.title ?? ''} ]不能为空`)
    },
    tellRefusal: (text) => toast.warning(text),
  },
  refer: {
    operation: referOperation,
    query: referQuery,
    obstacle: (_host, { repflag }) => (repflag ? '参照类型数据，不支持数据分析' : undefined),
    tellRefusal: alertBox,
  },
}

export interface ListRules {
  /** The server takes no mark of the form from portals. */
  isPortal?: boolean
}

export const lists =
  (rules: ListRules = {}): HostFeature<Lists> =>
  (host) =>
    listsOf(host, rules)

function listsOf(host: Host, { isPortal }: ListRules): Lists {
  const loader = listLoader(host)
  /** What stands for the grids of the lists that have none. */
  const drawn = new Map<string, ListControl>()
  /** By data source: the last load that was to be shown. */
  const lastLoads = new Map<string, LastLoad>()
  /** By data source: the last load that a required filter without a value holds up. */
  const heldUp = new Map<string, Pick<ListLoad, 'control' | 'options'>>()
  /** By data source: the order of the design, as long as nobody sorts the list. */
  const firstOrders = new Map<string, SortEntry[]>()

  const controlNamed = (name: string): ListControl | undefined =>
    gridNamed(host, name) ?? host.cardControls.find((card) => card.name === name)

  /** Grids and cards of one data source have the same rows, and so the same page and number of all rows. */
  function viewersOf({ control, dataSource }: Pick<List, 'control' | 'dataSource'>): Set<ListControl> {
    const cards = host.cardControls.filter((card) => shows(card, dataSource))
    return new Set<ListControl>([control, ...gridsOf(host, dataSource), ...cards])
  }

  function show(
    { control, dataSource }: List,
    query: Params,
    page: ListPage,
    sort: SortEntry[] | undefined,
  ): void {
    const { data, summary, totalCount } = page
    host.data[dataSource] = answered(data ?? [], totalCount)
    if (summary) host.data[sumsName(host, dataSource)] = summary
    const [start, limit] = [Number(query.start), Number(query.limit)]
    const shownPage = pagesItself(control) ? {} : { start: start / limit + 1, limit }
    host.remotefilter[dataSource] = { ...keptFilter(host, dataSource), shown: { sort, ...shownPage } }
    tellPage(shownPage, pagersOf({ control, dataSource }))
    for (const shown of viewersOf({ control, dataSource })) {
      shown.totalcount = Number(totalCount ?? 0)
      shown.narrowing = narrowingText(query)
      // One that pages by itself shows the page of another one as if that were all.
      const isPart = pagesItself(shown) && shown.totalcount > (data?.length ?? 0)
      shown.listcount = isPart ? shown.totalcount : 0
      shown.pagecount = Math.ceil(shown.totalcount / pageSize(shown))
    }
  }

  /** Rows that were found for another question would pass for the answer to this one. */
  function showNone(list: List, query: Params, sort: SortEntry[] | undefined): void {
    show(list, { ...query, start: 0 }, { data: untilAnswered([]), totalCount: 0, summary: {} }, sort)
  }

  const pagersOf = (list: Pick<List, 'control' | 'dataSource'>) =>
    [...viewersOf(list)].filter((viewer) => !pagesItself(viewer))

  /** The rows of a control, when there is something to load into it. */
  function listOf(control: ListControl): List | undefined {
    const dataSource = sourceOf(control)
    const source = host.bodyitems[dataSource]
    if (!source) console.error(`表格${control.name ?? ''}未找到指定数据源`)
    const kind = source && listKinds[source.type]
    if (kind) return { control, dataSource, source, kind }
    control.loading = '0'
    return undefined
  }

  function queryOf({ kind, ...list }: List, options: ListOptions, filter: ListFilter): Params {
    const sort = filter.sort ?? firstOrders.get(list.dataSource) ?? firstOrder(list).sort
    const query = kind.query(host, { ...list, filter: { ...filter, sort }, options })
    return isPortal ? { ...query, listflag: undefined } : query
  }

  /**
   * Keeps what the list is filtered by, but not for a copy that an export or a print makes of it. There is no query when
   * the user has to do something first.
   */
  function prepare(list: List, options: ListOptions, isShown: boolean): Params | undefined {
    const { control, dataSource, kind } = list
    control.datasource = dataSource
    control.guid ||= uuid()
    const asked = pagesItself(control) ? { ...options, start: 1 } : options
    const filter = nextFilter(keptFilter(host, dataSource), asked)
    const query = queryOf(list, options, filter)
    const last = lastLoads.get(dataSource)
    const isAsked = loader.isOpen(dataSource) && last && questionText(query) === questionText(last.asked)
    if (options.isPressed && isAsked) return undefined
    if (isShown) {
      host.remotefilter[dataSource] = filter
      const { sort } = firstOrder(list)
      if (sort && !firstOrders.has(dataSource)) firstOrders.set(dataSource, sort)
    }
    const obstacle = kind.obstacle(host, options)
    if (obstacle) {
      if (isShown) keepShown(host, dataSource, pagersOf(list))
      if (isShown && missingInput(host)) holdUp(control, options)
      if (!isTimed(options)) toast.warning(asMarkup(obstacle))
      return undefined
    }
    if (!isShown) return query
    heldUp.delete(dataSource)
    // Pages that went by different names would overlap, and leave out other rows.
    if (last && options.ispaging) query.columnwords = last.asked.columnwords
    last?.unfollow()
    const filters = { ...host.form.filterdata }
    lastLoads.set(dataSource, { list, options, asked: query, filters, unfollow: followNames(list, query) })
    return query
  }

  /** Data sets may bring the names that decide a list's order after its rows: then it begins anew. */
  function followNames(list: List, query: Params): () => void {
    const count = () => decidingNames(host, list, query)
    const before = count()
    const follow = () =>
      watch(count, (now) => {
        if (now > before) host.loadListData(list.control.name ?? '', { sys_auto: '1', start: 1 })
      })
    return host.scope.run(follow) ?? (() => undefined)
  }

  async function loadPage(list: List, query: Params, options: ListOptions): Promise<ListResult> {
    const { control, dataSource, kind } = list
    // Readers are not held up by a refresh that they haven't asked for.
    if (!isTimed(options)) control.loading = '1'
    if (!options.ispaging) control.resetpage = (control.resetpage ?? 0) + 1
    const { sort } = keptFilter(host, dataSource)
    const isPassedOver = (page: ListPage) => pageInstead(query, page) !== undefined
    const request = { operation: kind.operation, query, dataSource, control, isTimed: isTimed(options) }
    const page = await loader.load({ ...request, isPassedOver }).catch((error: unknown) => {
      if (loader.dropsOther(dataSource)) showNone(list, query, sort)
      if (!loader.isOpen(dataSource)) keepShown(host, dataSource, pagersOf(list))
      throw error
    })
    if (!page) return undefined
    const start = pageInstead(query, page)
    if (start) return load(control, { ...options, start, ispaging: true }, true)
    const { data, totalCount } = page
    const isWhole = Number(totalCount ?? 0) <= (data?.length ?? 0)
    const known = { key: list.source.identity, isWhole, open: openRows(dataSource) }
    const rows = withEntries(data ?? [], host.data[dataSource], known)
    show(list, query, { ...page, data: rows }, sort)
    // The page and the order that their user waits for stay kept.
    if (!loader.isOpen(dataSource)) keepShown(host, dataSource, pagersOf(list))
    return { bsuc: true }
  }

  /** Has the server run the query and keep it, for an export, a print or a report. */
  async function runQuery({ kind }: List, query: Params, options: ListOptions): Promise<ListResult> {
    const { name, read } = kind.operation
    const reply = await callOperation(name, query)
    read(reply)
    return isExport(options) ? { bsuc: true, data: reply } : { bsuc: true }
  }

  async function load(control: ListControl, options: ListOptions, isShown: boolean): Promise<ListResult> {
    const list = listOf(control)
    if (!list) return undefined
    try {
      const query = prepare(list, options, isShown)
      return query && (await (isShown ? loadPage : runQuery)(list, query, options))
    } catch (error) {
      const { dataSource, kind } = list
      const msg = loader.tellFault({ dataSource, isTimed: isTimed(options) }, error, (text) => {
        if (error instanceof Refusal) kind.tellRefusal(text)
        else tellFault(text, error)
      })
      return { bsuc: false, msg }
    }
  }

  /** One control for each list that a filter is for; those of one list show the same rows. */
  function filteredLists(key: string): ListControl[] {
    const controls: ListControl[] = [...host.gridControls, ...host.cardControls, ...drawn.values()]
    const found = controls.filter((control) => isFilterOf(host, key, sourceOf(control)))
    return [...new Map(found.reverse().map((control) => [sourceOf(control), control])).values()]
  }

  /** Those of a list in which a cell is open. */
  const openRows = (source: string): Row[] =>
    gridsOf(host, source).flatMap(({ name }) => {
      const cell = host.tbrefs[name]?.editedCell
      return cell ? [toRaw(cell.row)] : []
    })

  /** Whether somebody enters something into the rows that are here, and a load would bring others or turn their order. */
  function takesEntries(control: ListControl, options: ListOptions): boolean {
    const dataSource = sourceOf(control)
    const last = lastLoads.get(dataSource)
    if (isTimed(options) || !last || !holdsEntries(host, dataSource, host.data[dataSource])) return false
    const query = queryOf(last.list, options, nextFilter(keptFilter(host, dataSource), options))
    const isOtherPage = !pagesItself(control) && textOfPage(query) !== textOfPage(last.asked)
    return narrowingText(query) !== narrowingText(last.asked) || isOtherPage
  }

  /** Other rows come into these lists: whoever has entered something into theirs is asked first, and may keep the filter before. */
  function leaveLists(lists: readonly ListControl[], filter: string, goOn: () => void): void {
    const leave = lists.reduceRight((next, list) => {
      const source = sourceOf(list)
      const stay = () => (host.form.filterdata[filter] = lastLoads.get(source)?.filters[filter])
      return () => leaveRows(host, tableOf(host, source), next, stay)
    }, goOn)
    leave()
  }

  function loadFirstPages(lists: readonly ListControl[], options?: ListOptions): void {
    for (const { name = '' } of lists) host.loadListData(name, { ...options, ...firstPage })
    if (!missingInput(host)) loadHeldUp()
  }

  /** Whether a list would find something else than it shows, or shows nothing yet. */
  const isDue = (dataSource: string) => !lastLoads.has(dataSource) || host.hasQueryChanged(dataSource)

  /** While a required filter is missing, a list that is narrowed otherwise is empty until it can be asked for its rows. */
  function holdUp(control: ListControl, options: ListOptions): void {
    const dataSource = sourceOf(control)
    heldUp.set(dataSource, { control, options })
    const last = lastLoads.get(dataSource)
    if (!last) return
    const filter = keptFilter(host, dataSource)
    const query = queryOf(last.list, last.options, filter)
    if (narrowingText(query) === narrowingText(last.asked)) return
    last.unfollow()
    lastLoads.delete(dataSource)
    loader.cancel(dataSource)
    showNone(last.list, query, filter.sort)
    keepShown(host, dataSource, pagersOf(last.list))
  }

  /** A required filter holds up all lists, also those that it doesn't filter. */
  function loadHeldUp(): void {
    const loads = [...heldUp]
    heldUp.clear()
    for (const [dataSource, { control, options }] of loads)
      if (isDue(dataSource)) host.loadListData(control.name ?? '', { ...options, start: 1, ispaging: false })
  }

  return {
    remotefilter: {},
    loadListData(gridName, options, onLoaded, forPrint) {
      const given = options ?? {}
      const isShown = !forPrint && !isExport(given)
      const control = controlNamed(gridName) ?? drawn.get(gridName)
      const loadOther = control && isShown ? pageLoader(host, control) : undefined
      const tell = (result?: ListResult) => runCallback(faultText, () => onLoaded?.(result))
      function goOn(): void {
        const loading = loadOther ? loadOther(given) : control && load(control, given, isShown)
        void Promise.resolve(loading).then((result) => {
          tell(result)
          if (isShown && result?.bsuc) host.afterLoadListData(gridName)
        })
      }
      const isAsked = isShown && !loadOther && control && takesEntries(control, given)
      if (isAsked) leaveRows(host, tableOf(host, sourceOf(control)), goOn, tell)
      else goOn()
    },
    refreshList(gridName) {
      const control = controlNamed(gridName)
      if (!control) return
      const start = keptPage(host, control)
      host.loadListData(gridName, { sys_auto: '1', ispaging: true, ...(start && { start }) })
    },
    followWaiting(kind, gridName) {
      host.scope.run(() => onScopeDispose(followWaiting(kind, () => host.refreshList(gridName))))
    },
    drawList(list, isWhole) {
      const known = drawn.get(list)
      if (known && (!isWhole || known.pagesize === mostDrawn)) return
      const limit = isWhole ? mostDrawn : undefined
      drawn.set(list, { name: list, datasource: list, ...(limit && { pagesize: limit }) })
      if (waitingLists(host).has(list) && !lastLoads.has(list)) return
      host.loadListData(list, { bsearch: '1', binit: '1', limit })
    },
    async isListStored(gridName) {
      const grid = gridNamed(host, gridName)
      const dataSource = grid ? sourceOf(grid) : ''
      const last = lastLoads.get(dataSource)
      const timeout = 2000
      try {
        if (!last) return await isQueryStored(host, grid, timeout)
        const { operation } = last.list.kind
        const reply = await callOperation(operation.name, last.asked, { timeout })
        const { data } = operation.read(reply)
        const entered = enteredRows(host.data[dataSource])
        return !unstoredRows(entered, data ?? [], last.list.source.identity).length
      } catch {
        return false
      }
    },
    narrowedBy: (dataSource) => decode(lastLoads.get(dataSource)?.asked.filtermemo ?? ''),
    hasQueryChanged(dataSource) {
      const last = lastLoads.get(dataSource)
      if (!last) return heldUp.has(dataSource) && !missingInput(host)
      return (
        queryText(queryOf(last.list, last.options, keptFilter(host, dataSource))) !== queryText(last.asked)
      )
    },
    reloadChangedLists() {
      for (const [dataSource, { list, options }] of lastLoads)
        if (host.hasQueryChanged(dataSource))
          host.loadListData(list.control.name ?? '', { ...options, start: 1, ispaging: false })
    },
    toPage(page, gridName, exportFlag, onLoaded, hidecols) {
      const options = { bsearch: '1', binit: '0', start: page, ispaging: true }
      host.loadListData(gridName, { ...options, export: exportFlag, analyse: exportFlag, hidecols }, onLoaded)
    },
    autoListFilter(name) {
      for (const part of partsOn(host)) part.autoListFilter(name)
      const lists = filteredLists(name)
      leaveLists(lists, name, () => loadFirstPages(lists, { isPressed: true }))
    },
    followFilter(name, options) {
      for (const part of partsOn(host)) part.followFilter(name, options)
      const lists = filteredLists(name).filter((list) => isDue(sourceOf(list)))
      const follow = () => {
        if (!missingInput(host)) return loadFirstPages(lists, options)
        for (const control of lists) holdUp(control, { ...options, ...firstPage })
      }
      if (isTimed(options)) follow()
      else leaveLists(lists, name, follow)
    },
    afterLoadListData(gridName) {
      void host.afterListLoad?.(gridName)
    },
  }
}

const questionText = (query: Params) => narrowingText(query) + textOfPage(query)

/** The last page of a list that has become shorter than the page that was asked for. */
function pageInstead({ start, limit }: Params, { data, totalCount }: ListPage): number | undefined {
  const before = Number(start) / Number(limit)
  if (!before || data?.length) return undefined
  const last = Math.ceil(Number(totalCount ?? 0) / Number(limit))
  // A server may count rows that it doesn't give.
  return last <= before ? Math.max(last, 1) : 1
}

function isExport(options: ListOptions): boolean {
  return Number(options.export) === 1
}

function tellFault(text: string, error: unknown): void {
  console.error(error)
  toast.warning(asMarkup(error instanceof TransportError ? text : faultText + text))
}
