import type { Tile } from '../../common/wire/frame'
import { operation, reply, text } from '../core/operation'
import { readDemoFile } from '../demo/files'

export const mobileOperations = [
  operation('getappmenulist1', { fields: { mcode: text }, right: 'user' }, ({ mcode }) =>
    readDemoFile<Tile[]>('company/mobile-menu.json').filter(({ id }) => !mcode || id === mcode),
  ),
  // The demo company has no banner pictures.
  operation('appimg', { right: 'open' }, () =>
    reply({ imglist: [], interval: 3000, height: '160px', distype: 'card' }),
  ),
  operation('logindate', { right: 'user', keepsAlive: true }, (_, { businessDate }) => businessDate),
]
