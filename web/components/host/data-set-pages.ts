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

/** Those of the last load, but for the mark of a timer. */
function lastParameters({ filterpara }: Host, code: string): unknown {
  const last = filterpara[code]
  if (typeof last !== 'object' || !last) return last
  const parameters = copyCurrent(last)
  delete parameters.sys_auto
  return parameters
}

/** Brings another page of a data set that is no list, with the parameters of its last load. */
export function pageLoader(
  host: Host,
  control: ListControl,
): ((options: ListOptions) => Promise<ListResult>) | undefined {
  const code = listName(control.datasource ?? '')
  // Models and lists may have the code of a query.
  const found = host.dsconfig.find(({ DsCode, DataType }) => DsCode === code && DataType in loaders)
  if (!found || host.bodyitems[sourceOf(control)]) return undefined
  return async ({ start, sort }) => {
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
    await host[load](code, lastParameters(host, code), () => (hasCome = true))
    if (hasCome) return { bsuc: true }
    // The rows of before are still here.
    host.remotefilter[code] = { ...kept, start: kept?.start ?? 1 } as ListOptions
    return { bsuc: false, msg: '' }
  }
}
