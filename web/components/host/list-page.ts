import { sourceOf } from './bodies'
import type { Host } from './host'
import type { ListControl } from './list-query'
import type { ListOptions } from './lists'
import { listName } from './record-names'

/*
 * Which page of a list is shown stands in `remotefilter`, beside its conditions, and nowhere else: pagers show it, and
 * refreshes, sorts and scripts ask for it again. Only grids that cut their pages themselves keep one of their own.
 */

type Pages = Pick<Host, 'bodyitems' | 'remotefilter'>

/** Lists are kept by their names in small letters, queries of the designer's own by their codes. */
function keptName({ bodyitems }: Pages, control: ListControl): string {
  const list = sourceOf(control)
  return list in bodyitems ? list : listName(control.datasource ?? '')
}

function keptState(host: Pages, control: ListControl): ListOptions {
  const kept = host.remotefilter[keptName(host, control)]
  return typeof kept === 'object' ? kept : {}
}

/** From 1; nothing where the host has loaded no page. */
export const keptPage = (host: Pages, control: ListControl): number | undefined =>
  keptState(host, control).start

export function keepPage(host: Pages, control: ListControl, start: number): void {
  host.remotefilter[keptName(host, control)] = { ...keptState(host, control), start }
}
