import { pageSize } from '@common/page-size'
import { isTimed, storedRows } from '@/lib/actions/data-sets'
import { asLoad } from '@/lib/request/tracking'
import type { PageState } from '@/lib/actions/row-window'
import { sourceOf } from './bodies'
import type { Host, Row } from './host'
import { enteredRows, giveUpEntries, unstoredRows } from './list-entries'
import { holdsEntries, leaveRows, tableOf } from './list-page'
import type { ListControl } from './list-query'
import type { ListOptions, ListResult } from './lists'
import { copyCurrent } from './of-the-day'
import { loaderOf } from './load/data-sets'
import { isQuery, listName, querySource, recordNames } from './record-names'
import { latestRun, runNow } from './run'

/**
 * The designer's own query, request or script whose rows a control shows, and which may page them as lists do. Models and
 * lists may have the code of one.
 */
function dataSetOf(host: Host, control: ListControl) {
  const code = listName(control.datasource ?? '')
  const found = host.dsconfig.find(({ DsCode, DataType }) => DsCode === code && isQuery(DataType))
  return host.bodyitems[sourceOf(control)] ? undefined : found
}

/** Brings another page of a data set that is no list, with the parameters of its last load. */
export function pageLoader(
  host: Host,
  control: ListControl,
): ((options: ListOptions) => Promise<ListResult>) | undefined {
  const found = dataSetOf(host, control)
  const load = found && loaderOf(found)
  if (!load) return undefined
  const { DsCode: code } = found
  return async ({ start, sort, sys_auto }) => {
    // As long as its user may stay, the page is that of the rows that are here.
    const leaving = leaveEntries(host, code, isTimed({ sys_auto }))
    if (leaving && !(await leaving)) return { bsuc: false, msg: '' }
    const kept = host.remotefilter[code] as PageState | undefined
    const page: PageState = {
      ...kept,
      ...(sort && { sort }),
      start: Number(start) || 1,
      limit: pageSize(control),
      ispaging: true,
    }
    host.remotefilter[code] = page as ListOptions
    let hasCome = false
    const last = host.filterpara[code]
    const parameters = typeof last === 'object' && last ? copyCurrent(last) : undefined
    delete parameters?.sys_auto
    if (parameters && sys_auto) parameters.sys_auto = sys_auto
    await host[load](code, parameters ?? last, () => (hasCome = true))
    // Scripts load with the same parameters again, and somebody waits for that.
    delete parameters?.sys_auto
    return hasCome ? { bsuc: true } : { bsuc: false, msg: '' }
  }
}

/** Whether the rows of a data set can be asked for without being shown: of those that designers write, a query's alone. */
export const canAskRows = ({ dsconfig }: Host, code: string): boolean =>
  dsconfig.some(({ DsCode, DataType }) => DsCode === code && DataType === 'userdef')

/** Whether the server has all that was entered into the rows of a query. */
export async function isQueryStored(
  host: Host,
  control: ListControl | undefined,
  timeout: number,
): Promise<boolean> {
  const { DsCode: code } = (control && dataSetOf(host, control)) ?? {}
  if (!code || !canAskRows(host, code)) return false
  const rows = await storedRows(host, code, timeout)
  return !unstoredRows(enteredRows(host.remotedata[code]), rows as Row[]).length
}

/** Timers ask nobody: what the server has by now may go, and all else waits for its user. */
async function leaveStored(host: Host, table: string, rows: unknown): Promise<boolean> {
  const isStored = !host.tbrefs[table]?.editedCell && (await host.isListStored(table))
  if (isStored) giveUpEntries(rows)
  return isStored
}

/**
 * Before a load takes away rows with entries: whether their user lets them go. Scripts store what stands there, often in no
 * column of the query: one that has sent something before it loads has seen to that.
 */
export function leaveEntries(host: Host, code: string, isTimed: boolean): Promise<boolean> | undefined {
  const source = querySource(recordNames(host), code)
  const rows = host.remotedata[code]
  const table = tableOf(host, source)
  if (!table || !holdsEntries(host, source, rows)) return undefined
  if (isTimed) return canAskRows(host, code) ? leaveStored(host, table, rows) : undefined
  const run = runNow() ?? latestRun()
  if (run?.hasSent) {
    giveUpEntries(rows)
    return undefined
  }
  // A clock would ask again and again.
  if (run?.isToldToStay) return Promise.resolve(false)
  return new Promise((answer) => {
    const stay = () => {
      if (run) run.isToldToStay = true
      answer(false)
    }
    asLoad(() => leaveRows(host, table, () => answer(true), stay))
  })
}
