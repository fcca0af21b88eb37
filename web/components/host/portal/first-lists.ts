import { encode } from '@/lib/encoding'
import { sourceOf } from '../bodies'
import type { Host } from '../host'
import { definitionsOf, waitingLists } from '../load/data-sets'

/** Loads the lists of the grids that don't wait for somebody, and keeps the conditions of the opener for them. */
export function loadFirstLists(host: Host): void {
  const waiting = waitingLists(host)
  for (const grid of host.gridControls) {
    const source = sourceOf(grid)
    const list = host.bodyitems[source]
    if (!list) continue
    const where = host.formpara[`${list.dscode}_where`]
    if (where) host.remotefilter[source + '_where'] = encode(where)
    if (!waiting.has(source)) {
      host.loadListData(grid.name, { bsearch: '1', binit: '1', start: 0, limit: grid.pagesize })
    }
  }
}

/** Parts also load the lists that no grid shows, where a grid or card bears the list's name. */
export function loadOtherLists(host: Host): void {
  const waiting = waitingLists(host)
  const shown = new Set(host.gridControls.map(sourceOf))
  for (const { DataType, TargetCode = '' } of definitionsOf(host)) {
    const name = TargetCode.toLowerCase()
    if (DataType !== 'datalist' || !name || shown.has(name) || waiting.has(name)) continue
    host.loadListData(TargetCode, { bsearch: '1', binit: '1', start: 0 })
  }
}
