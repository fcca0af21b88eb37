/*
 * Lists a person's messages for the phone page by page, marks them read, deletes them, and keeps
 * the notices that the phone reports. A plain list is paged by the database. With a search text,
 * rows are fetched in batches and matched here, so the offset has to be applied to the matches
 * afterwards. Both ways read one message more than a page holds, which tells whether another page
 * follows.
 */
import { timeOf } from '../core/dates'
import { count } from '../core/fields'
import { countUnread, longestMessage, setRead } from '../core/messages'
import { commaList, flag, operation, remark, reply, required, text } from '../core/operation'
import { insertRow } from '../core/rows'
import { takeSaid, wordsOf } from '../core/said'
import { checkSelf } from '../core/self'
import { findRows, rowsAtOnce } from '../flows/find-work'
import { receiveMessages } from '../frame/messages'
import { behind, newestFirst, offsetOf, pageSize, placeColumn } from './places'

const byUserinfo = { right: 'user', plain: true, userinfo: true } as const
/**
 * The id settles the order of messages created at the same time. Condition, sorting and place
 * column must all use this order, or pages would skip or repeat messages.
 */
const order = { date: 'created', key: 'id' }
/** Of the notices that a person's phones have reported. */
const mostNotices = 200

interface Message {
  id: string
  ctitle: string
  cmsg: string
  said: string
  ddate: string
  address: string
  bread: string
  place: string
}

export const phoneMessageOperations = [
  operation(
    'sysrun_getappmsg',
    { ...byUserinfo, fields: { code: text, page: count, after: text, bunread: flag, cmsg: text } },
    async ({ code, page, after, bunread, cmsg }, { db, user, now }) => {
      checkSelf(user, code)
      receiveMessages(db, user.code, now)
      const read = (place: string, most: number, offset = 0) => {
        const later = behind(order, place)
        // Messages of earlier days may be longer.
        return db.all<Message>(
          `select id || '' as id, title as ctitle, substr(body, 1, ${longestMessage}) as cmsg, said, created as ddate,
             address, read || '' as bread, ${placeColumn(order)}
           from web_messages where person = ? and created > '' ${bunread ? 'and read = 0' : ''} and ${later.condition}
           ${newestFirst(order)} limit ? offset ?`,
          ...[user.code, ...later.values, most, offset],
        )
      }
      const [offset, most] = [offsetOf(page, after), pageSize + 1]
      const found = cmsg ? [] : read(after, most, offset)
      if (cmsg) {
        // Each batch goes on behind the last row of the one before; the first starts at the place
        // the phone sent.
        const rowsBehind = (last?: Message) => read(last?.place ?? after, rowsAtOnce)
        const textsOf = ({ ctitle, cmsg: body, said }: Message) => [
          wordsOf(ctitle, said),
          wordsOf(body, said),
        ]
        for await (const message of findRows(db, cmsg, rowsBehind, textsOf)) {
          // With an offset of 40 and a page size of 20, this stops at 61 matches; dropping 40
          // leaves the page and the extra one.
          if (found.push(message) === offset + most) break
        }
        found.splice(0, offset)
      }
      const said = takeSaid(found)
      return reply({
        said,
        result: found.slice(0, pageSize).map(({ address, ddate, ...message }) => ({
          ...message,
          ddate: timeOf(ddate),
          curl: address && `zolva/go.htm${address}`,
        })),
        result1: { next: found.length > pageSize, unread: countUnread(db, user.code) },
      })
    },
  ),
  operation(
    'sysrun_setmsgread',
    { ...byUserinfo, fields: { key: required }, changes: 'again' },
    ({ key }, { db, user }) => setRead(db, user.code, key),
  ),
  operation(
    'sysrun_delwxmsg',
    { ...byUserinfo, fields: { ids: commaList }, changes: 'again' },
    ({ ids }, { db, user }) => {
      // The ids travel as one JSON parameter, however many there are. One that is no number
      // becomes null and matches nothing, and the person's code protects the messages of others.
      db.run(
        'delete from web_messages where person = ? and id in (select value from json_each(?))',
        user.code,
        JSON.stringify(ids.map(Number)),
      )
    },
  ),
  operation(
    'sysrun_saveappmsg',
    { fields: { code: text, msg: remark }, right: 'user', changes: 'once', plain: true },
    ({ code, msg }, { db, user, now }) => {
      checkSelf(user, code)
      insertRow(db, 'phone_notices', { person: user.code, notice: msg, received: now.toISOString() })
      // Runs after the insert, so the new notice counts: the 201st drives out the oldest.
      db.run(
        `delete from phone_notices where person = ? and id not in
           (select id from phone_notices where person = ? order by id desc limit ?)`,
        user.code,
        user.code,
        mostNotices,
      )
    },
  ),
]
