import { pageSize } from '@common/page-size'
import type { PageState } from '@/lib/actions/row-window'
import { sourceOf } from './bodies'
import type { Host } from './host'
import type { ListControl } from './list-query'
import type { ListOptions, ListResult } from './lists'
import { copyCurrent } from './of-the-day'
import { listName } from './record-names'

/** Queries of the designer's own, requests and scripts, which may page their rows as lists do. */
const loaders = { userdef: 'loadUserDefData', ajax: 'loadAjaxData', script: 'loadScriptData' } as const

/** Brings another page of a data set that is no list, with the parameters of its last load. */
export function pageLoader(
  host: Host,
  control: ListControl,
): ((options: ListOptions) => Promise<ListResult>) | undefined {
  const code = listName(control.datasource ?? '')
  // Models and lists may have the code of a query.
  const found = host.dsconfig.find(({ DsCode, DataType }) => DsCode === code && DataType in loaders)
  if (!found || host.bodyitems[sourceOf(control)]) return undefined
  return async ({ start, sort, sys_auto }) => {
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
    const load = loaders[found.DataType as keyof typeof loaders]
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
