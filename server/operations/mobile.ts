import { operation, reply, text } from '../core/operation'
import { readDemoFile } from '../demo/files'

/** A tile, a tile with more behind it, or at the top a group of tiles. */
interface MobileEntry {
  id: string
  text: string
  imgurl?: string
  url?: string
  children?: MobileEntry[]
}

export const mobileOperations = [
  operation('getappmenulist1', { fields: { mcode: text }, right: 'user' }, ({ mcode }) =>
    readDemoFile<MobileEntry[]>('company/mobile-menu.json').filter(({ id }) => !mcode || id === mcode),
  ),
  // The demo company has no banner pictures.
  operation('appimg', { right: 'open' }, () =>
    reply({ imglist: [], interval: 3000, height: '160px', distype: 'card' }),
  ),
  operation('logindate', { right: 'user', keepsAlive: true }, (_, { businessDate }) => businessDate),
]
