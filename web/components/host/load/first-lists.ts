import { isOn, type ControlDescriptor } from '@common/design'
import { encode } from '@/lib/encoding'
import { sourceOf } from '../bodies'
import type { FormHost, Host } from '../host'
import { listName } from '../record-names'
import { waitingLists } from './data-sets'

/** The first pages of a form's lists. A second call loads nothing again. */
export interface FirstLists {
  loadCards(): void
  loadGrids(): void
  /** For grids that were loaded early: a timer or a callback may have set their filters since. */
  reloadChangedGrids(): void
}

interface FirstList {
  control: ControlDescriptor
  binit: string | number
}

/** Takes what the opener asks of the lists and tells which of them load by themselves. */
export function planFirstLists(host: FormHost): FirstLists {
  const waiting = waitingLists(host)
  const loadsItself = (source: string) =>
    !waiting.has(source) && Array.isArray(host.data[source]) && !host.refinputval
  /** Grids of one data source show the same rows. */
  const shown = new Set<string>()

  const grids = host.gridControls.flatMap((grid) => {
    const source = sourceOf(grid)
    const binit = takeOpenerFilter(host, grid, source) ? '0' : '1'
    const isFirst = !shown.has(source)
    shown.add(source)
    return isFirst && loadsItself(source) ? { control: grid, binit } : []
  })
  const cards = host.cardControls.flatMap((card) => {
    const source = sourceOf(card)
    return isOn(card.databind) && !shown.has(source) && loadsItself(source) ? { control: card, binit: 1 } : []
  })

  const load = (lists: FirstList[]) => {
    for (const { control, binit } of lists) {
      host.loadListData(control.name ?? '', { bsearch: '1', binit, start: 1, limit: control.pagesize })
    }
  }
  const loaded: FirstList[] = []
  return {
    loadCards: () => load(cards.splice(0)),
    loadGrids() {
      loaded.push(...grids)
      load(grids.splice(0))
    },
    reloadChangedGrids: () => load(loaded.filter(({ control }) => host.hasQueryChanged(sourceOf(control)))),
  }
}

/** The conditions and filter values that the opener gives for a list, by the name of its grid or its own. */
export const openersFilter = (
  { formpara: { filter = {} } }: Pick<Host, 'formpara'>,
  grid: ControlDescriptor,
) => filter[grid.name ?? ''] ?? filter[listName(sourceOf(grid))]

/** Keeps the opener's conditions and filter values for a list; tells whether there is a condition. */
function takeOpenerFilter(host: FormHost, grid: ControlDescriptor, source: string): boolean {
  const asked = openersFilter(host, grid)
  if (!asked) return false
  const { lock, init } = asked
  if (lock) host.remotefilter[source + '_lockwhere'] = encode(lock)
  if (init) host.remotefilter[source + '_where'] = encode(init)
  const code = host.bodyitems[source]?.dscode ?? ''
  for (const [name, value] of Object.entries(asked)) {
    const parameter = `${name}_${code}`
    if (parameter in host.filterdata) host.filterdata[parameter] = value
  }
  return Boolean(lock || init)
}
