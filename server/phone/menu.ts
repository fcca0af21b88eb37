import type { Tile } from '../../common/wire/frame'
import { operation, reply, text } from '../core/operation'
import { checkSelf } from '../core/self'
import { tilesOf } from '../frame/menu-pages'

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
    ({ userid }, { db, user }) => {
      checkSelf(user, userid)
      const hasCheckIn = db.one('select 1 from attendance_groups') !== undefined
      return reply({ result: tilesOf(db).map(entryOf), result1: { hasCheckIn } })
    },
  ),
]
