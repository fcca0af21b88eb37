import type { Tile } from '../../common/wire/frame'
import { operation, text } from '../core/operation'
import { readDemoFile } from '../demo/files'

/** The functions that phones offer, in a browser as in the phone app. */
export const mobileMenu = (): Tile[] => readDemoFile('company/mobile-menu.json')

export const mobileOperations = [
  operation('getappmenulist1', { fields: { mcode: text }, right: 'user' }, ({ mcode }) =>
    mobileMenu().filter(({ id }) => !mcode || id === mcode),
  ),
  operation('appimg', { right: 'open' }, () => ({
    imglist: ['../upload/b1.jpg', '../upload/b2.jpg'],
    interval: 5000,
    height: '160px',
    distype: 'card',
  })),
  operation('logindate', { right: 'user', keepsAlive: true }, (_, { businessDate }) => businessDate),
]
