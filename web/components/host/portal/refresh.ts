import { onScopeDispose, toRaw } from 'vue'
import { isOn, type ControlDescriptor } from '@common/design'
import { gridsOf, sourceOf } from '../bodies'
import { canAskRows } from '../data-set-pages'
import type { Host, Row } from '../host'
import { definitionsOf, loaderOf, type Definition } from '../load/data-sets'
import { computedParameters } from './data-sets'
import { isInSight } from '../in-sight'
import { enteredRows } from '../list-entries'
import { keptPage } from '../list-page'
import { copyCurrent } from '../of-the-day'
import type { PortalWalks } from './walks'

/** What a control says of its data set: that it is to load again, and after how many seconds. */
export interface AutoRefresh {
  code: unknown
  /** Where `autorefresh` and `seconds` stand. */
  settings: Record<string, unknown> | undefined
  /** Takes the place of what others have said of the same data set. Else the first one counts. */
  replaces?: boolean
}

export function pageRefreshes({ dataControls, chartControls, tableControls }: PortalWalks): AutoRefresh[] {
  const autoRefresh = (code: unknown, { options }: ControlDescriptor) => ({ code, settings: options })
  return [
    ...[...dataControls, ...chartControls].map((widget) => autoRefresh(widget.options?.datasource, widget)),
    ...tableControls.map((table) => ({ ...autoRefresh(table.datasource, table), replaces: true })),
  ]
}

/** Seconds after which a data set that has failed is asked for again, if it is not refreshed by then. */
const retryPeriod = 30

/** Seconds after which a data set that comes into sight is up to date at the latest. */
const glancePeriod = 1

/**
 * Loads the data sets again and again that their controls ask it for, until the host goes. What nobody can see waits
 * until somebody can. On a wall nobody opens a window: what stands there goes on also where the browser takes it for
 * hidden.
 */
export function startRefreshing(host: Host, refreshes: readonly AutoRefresh[], isOnWall = false): void {
  const soon = new Set<string>()
  /** Those whose answer is still out: who asked again would ask faster than the server answers. */
  const waiting = new Set<string>()
  /** Those that were due while they were out of sight. */
  const missed = new Map<string, Refresh>()
  const isSeen = (name: string) => (isOnWall || !document.hidden) && isInSight(host, name)
  const refresh = async (name: string, load: Refresh) => {
    if (!isSeen(name)) return void missed.set(name, load)
    missed.delete(name)
    if (waiting.has(name) || isTypedInto(host, name)) return
    waiting.add(name)
    try {
      await load()
    } finally {
      waiting.delete(name)
    }
  }
  for (const [name, seconds] of periods(host, refreshes)) {
    const load = refreshOf(host, name)
    if (!load) continue
    if (seconds <= retryPeriod) soon.add(name)
    every(host, seconds, () => refresh(name, load))
  }
  every(host, glancePeriod, () => missed.forEach((load, name) => void refresh(name, load)))
  const { faults, showsFaults } = host.dataRules
  if (!faults || !showsFaults) return
  every(host, retryPeriod, () => {
    for (const name of faults) {
      const load = soon.has(name) ? undefined : refreshOf(host, name)
      if (load) void refresh(name, load)
    }
  })
}

/** New rows would take away what somebody types into a cell, or has entered where nobody can ask whether it is stored. */
const isTypedInto = (host: Host, name: string) =>
  gridsOf(host, name).some((grid) => host.tbrefs[grid.name]?.editedCell) ||
  (!canAskRows(host, name) && enteredRows(host.remotedata[name]).length > 0)

/** Ends when its answer has come. */
type Refresh = () => Promise<unknown>

/** The browser takes a longer one for none at all. */
const longestPeriod = 2 ** 31 - 1

function every(host: Host, seconds: number, work: () => unknown): void {
  const timer = setInterval(work, Math.min(seconds * 1000, longestPeriod))
  host.scope.run(() => onScopeDispose(() => clearInterval(timer)))
}

/** Seconds by data set. */
function periods({ bodyitems }: Host, refreshes: readonly AutoRefresh[]): Map<string, number> {
  const found = new Map<string, number>()
  const nameOf = (code: string) => (code.toLowerCase() in bodyitems ? code.toLowerCase() : code)
  for (const { code, settings, replaces } of refreshes) {
    const seconds = Number(settings?.seconds)
    if (typeof code !== 'string' || !code || !isOn(settings?.autorefresh) || !(seconds > 0)) continue
    if (replaces || !found.has(nameOf(code))) found.set(nameOf(code), seconds)
  }
  return found
}

function refreshOf(host: Host, name: string): Refresh | undefined {
  const definitions = definitionsOf(host)
  const isList = ({ DataType, bodyitems }: Definition) =>
    DataType === 'datalist' && bodyitems?.some((list) => list.name.toLowerCase() === name)
  const definition = definitions.find(({ DsCode }) => DsCode === name) ?? definitions.find(isList)
  if (definition?.DataType === 'datalist') return refreshOfList(host, name.toLowerCase())
  const load = definition && loaderOf(definition)
  try {
    const parameters = load && parametersNow(host, name, definition)
    return parameters && (() => host[load](name, parameters()))
  } catch (error) {
    // Its user has read that when the data set was built.
    console.error(name, error)
    return undefined
  }
}

function refreshOfList(host: Host, list: string): Refresh {
  const grid = host.gridControls.find((control) => sourceOf(control) === list)
  // Readers stay on their page.
  const shownPage = () => ({ start: keptPage(host, { datasource: list }), ispaging: true })
  const options = { sys_auto: '1', bsearch: '1', binit: '1', ...(grid && { limit: grid.pagesize }) }
  return () =>
    new Promise((resolve) => host.loadListData(grid?.name ?? list, { ...options, ...shownPage() }, resolve))
}

/**
 * Those of its data set, which go on with the day, until a script asks with others, as when its user sets a filter. The mark
 * of a timer stands in a copy: others load with the same record.
 */
function parametersNow(host: Host, name: string, definition: Definition): () => unknown {
  let asked = host.filterpara[name] ?? computedParameters(host, definition)
  let marked: Row | undefined
  return () => {
    const last = host.filterpara[name] ?? asked
    if (!marked || toRaw(last) !== marked) asked = last
    if (typeof asked !== 'object' || !asked) return asked
    return (marked = Object.assign(copyCurrent(asked), { sys_auto: '1' }))
  }
}
