import type { PageState } from '@/lib/actions/row-window'
import type { Host } from './host'
import { pageSize, type ListControl } from './list-query'
import type { ListOptions, ListResult } from './lists'

/** Queries of the designer's own, requests and scripts, which may page their rows as lists do. */
const loads: Partial<Record<string, (host: Host, code: string, onData: () => void) => Promise<void>>> = {
  userdef: (host, code, onData) => host.loadUserDefData(code, undefined, onData),
  ajax: (host, code, onData) => host.loadAjaxData(code, undefined, onData),
  script: (host, code, onData) => host.loadScriptData(code, undefined, onData),
}

/** Brings another page of a data set that is no list, with the parameters of its last load. */
export function pageLoader(
  host: Host,
  control: ListControl,
): ((options: ListOptions) => Promise<ListResult>) | undefined {
  const { datasource = '' } = control
  const load = loads[host.dsconfig.find(({ DsCode }) => DsCode === datasource)?.DataType ?? '']
  if (!load) return undefined
  return async ({ start, sort }) => {
    const kept = host.remotefilter[datasource] as PageState | undefined
    const page: PageState = {
      ...kept,
      ...(sort && { sort }),
      start: Number(start) || 1,
      limit: pageSize(control),
      ispaging: true,
    }
    host.remotefilter[datasource] = page as ListOptions
    let hasCome = false
    await load(host, datasource, () => (hasCome = true))
    return hasCome ? { bsuc: true } : { bsuc: false, msg: '' }
  }
}
