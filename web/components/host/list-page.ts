import { gridsOf, sourceOf } from './bodies'
import type { Host } from './host'
import { enteredRows } from './list-entries'
import { keptFilter, type ListControl } from './list-query'
import type { ListFilter, SortEntry } from './lists'
import { listName } from './record-names'

/*
 * Which page of a list is shown, and how its user has sorted it, stands in `remotefilter`, beside its conditions, and
 * nowhere else: pagers and headers show it, and refreshes and scripts ask for it again. Only grids that cut their pages or
 * sort their rows themselves keep that of their own.
 */

type Pages = Pick<Host, 'bodyitems' | 'remotefilter'>

/** Lists are kept by their names in small letters, queries of the designer's own by their codes. */
function keptName({ bodyitems }: Pages, control: ListControl): string {
  const list = sourceOf(control)
  return list in bodyitems ? list : listName(control.datasource ?? '')
}

const keptState = (host: Pages, control: ListControl): ListFilter => keptFilter(host, keptName(host, control))

/** From 1; nothing where the host has loaded no page. */
export const keptPage = (host: Pages, control: ListControl): number | undefined =>
  keptState(host, control).start

export function keepPage(host: Pages, control: ListControl, start: number): void {
  host.remotefilter[keptName(host, control)] = { ...keptState(host, control), start }
}

/** Nothing until somebody sorts the list: then the order of its design holds. */
export const keptSort = (host: Pages, control: ListControl): SortEntry[] | undefined =>
  keptState(host, control).sort

export function keepSort(host: Pages, control: ListControl, sort: SortEntry[] | undefined): void {
  host.remotefilter[keptName(host, control)] = { ...keptState(host, control), sort }
}

/** The table that shows some rows, by its name. */
export const tableOf = (host: Host, source: string): string =>
  gridsOf(host, source).find(({ name }) => host.tbrefs[name])?.name ?? ''

/** Whether somebody has entered something into rows that scripts store, or is writing there. */
export const holdsEntries = (host: Host, source: string, rows: unknown): boolean =>
  enteredRows(rows).length > 0 ||
  gridsOf(host, source).some(({ name }) => host.tbrefs[name]?.openEditor?.typedText() !== undefined)

/** Before its user has a list load other rows, by a search or a filter: asks first when something was entered into these. */
export function leaveRows({ tbrefs }: Host, gridName: string, goOn: () => void, stay?: () => void): void {
  const grid = tbrefs[gridName]
  if (grid) grid.leaveRows(goOn, stay)
  else goOn()
}
