/*
 * Answers the phone app with its menu, cutting the tiles found for the request down to the fields
 * that the app reads, at every depth.
 */
import type { Tile } from '../../common/wire/frame'
import { operation, reply, text } from '../core/operation'
import { checkSelf } from '../core/self'
import { tilesFor } from '../frame/menu-pages'

/** The app reads all of these from every entry. */
type Entry = Required<Pick<Tile, 'id' | 'text' | 'url' | 'imgurl'>> & { children: Entry[] }

const entryOf = ({ id, text: title, url = '', imgurl = '', children = [] }: Tile): Entry => ({
  id,
  text: title,
  url,
  imgurl,
  children: children.map(entryOf),
})

export const phoneMenuOperations = [
  operation(
    'getappmenulist',
    { fields: { userid: text }, right: 'user', plain: true },
    ({ userid }, context) => {
      checkSelf(context.user, userid)
      // True as soon as any group exists, whether or not this user is a member of one.
      const hasCheckIn = context.db.has('select 1 from attendance_groups')
      return reply({ result: tilesFor(context).map(entryOf), result1: { hasCheckIn } })
    },
  ),
]
