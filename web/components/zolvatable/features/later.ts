import { msg } from '../../../lib/messages'
import type { GridHandle } from '../../host/registries'
import type { GridFeature } from '../grid'

/** What hosts and scripts may ask of a grid and no grid can do yet; each gets a feature of its own in its place. */
export type LaterParts = Pick<
  GridHandle,
  'pivotData' | 'col2row' | 'displayByGroup' | 'showDetailRowForMobil'
>

function notBuilt(what: string): void {
  console.error(`${what}: not built yet`)
  msg('此功能尚未建成', 4)
}

export const later: GridFeature<LaterParts> = () => ({
  pivotData: [],
  col2row() {
    notBuilt('col2row')
    return []
  },
  displayByGroup: () => notBuilt('displayByGroup'),
  showDetailRowForMobil: () => notBuilt('showDetailRowForMobil'),
})
