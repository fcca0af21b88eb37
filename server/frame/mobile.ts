/*
 * Answers phones with their menu, a set of pictures and the business date.
 */
import { operation, text, unread } from '../core/operation'
import { tilesFor } from './menu-pages'

/**
 * A code picks one top group by its id, never a tile inside; an empty code gives all groups.
 */
export const mobileOperations = [
  operation(
    'getappmenulist1',
    { fields: { mcode: text, userid: unread }, right: 'user' },
    ({ mcode }, context) => tilesFor(context).filter(({ id }) => !mcode || id === mcode),
  ),
  operation('appimg', { right: 'open' }, () => ({
    imglist: ['../upload/b1.jpg', '../upload/b2.jpg'],
    interval: 5000,
    height: '160px',
    distype: 'card',
  })),
  operation('logindate', { right: 'user', keepsAlive: true }, (_, { businessDate }) => businessDate),
]
