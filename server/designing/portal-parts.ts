/*
 * Lists the portal's parts for designers, ordered by place and then id.
 */
import { operation } from '../core/operation'

export const portalPartOperations = [
  operation('sysrun_getportalpart', { right: 'designer' }, (_, { db }) =>
    db.all(
      'select id, title as ctitle, code as cpartcode, place as objindex from portal_parts order by place, id',
    ),
  ),
]
