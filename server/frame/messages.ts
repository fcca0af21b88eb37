import { ifWritable, type Db } from '../core/database'
import { countUnread } from '../core/messages'
import { commaList, operation, reply } from '../core/operation'
import { shortSaid, takeSaid } from '../core/said'
import { waitingMarks } from '../flows/waiting'
import { remind } from '../record-data/reminders'

interface StoredMessage {
  id: number
  title: string
  body: string
  said: string
  created: string
}

interface Notification extends Pick<StoredMessage, 'id' | 'title' | 'said'> {
  msg: string
}

/** Only the newest come as notifications: of the others the count tells, and the list of messages holds them. */
const mostNotified = 100
/** A notification is no letter. */
const longestNotification = 1000

export const messageOperations = [
  operation('sysrun_getwebmsg', { right: 'user' }, (_, { db, user, now }) => {
    receiveMessages(db, user.code, now)
    const msg = notificationsFor(db, user.code)
    const said = takeSaid(msg)
    return reply({
      result: { icount: countUnread(db, user.code), msg, waiting: waitingMarks(db, user.code) },
      said,
    })
  }),
  operation(
    'sysrun_hidwebmsg',
    { fields: { keys: commaList }, right: 'user', changes: 'again' },
    ({ keys }, { db, user }) => {
      db.run(
        'update web_messages set shown = 1 where person = ? and id in (select value from json_each(?))',
        user.code,
        JSON.stringify(keys.map(Number)),
      )
    },
  ),
  operation('sysrun_unreamsgcount', { right: 'user' }, (_, { db, user }) => countUnread(db, user.code)),
]

/** Whatever has fallen due since the person last asked becomes a message, now or when they ask again. */
export function receiveMessages(db: Db, person: string, now: Date): void {
  ifWritable(db, () => {
    deliverWaiting(db, person, now)
    remind(db, person, now)
  })
}

/** The newest that have not been shown yet. Earlier ones count as shown: later they would pass for new. */
function notificationsFor(db: Db, person: string): Notification[] {
  const found = db.all<StoredMessage>(
    `select id, title, body, said, created from web_messages
     where person = ? and read = 0 and shown = 0 and created > '' order by created desc, id desc limit ?`,
    person,
    mostNotified + 1,
  )
  const earlier = found.splice(mostNotified)[0]
  if (earlier) {
    ifWritable(db, () =>
      db.run(
        `update web_messages set shown = 1
         where person = ? and read = 0 and shown = 0 and created > '' and (created, id) <= (?, ?)`,
        person,
        earlier.created,
        earlier.id,
      ),
    )
  }
  return found.reverse().map(({ id, title, body, said: pieces }) => {
    const { text: msg, said } = shortSaid(body, pieces, longestNotification)
    return { id, title, msg, said }
  })
}

/** Messages without a date arrive once their person has been signed in for a minute. */
function deliverWaiting(db: Db, person: string, now: Date): void {
  db.run(
    `update web_messages set created = ? where person = ? and created = ''
       and exists (select 1 from sessions where sessions.person = web_messages.person and started <= ?)`,
    now.toISOString(),
    person,
    new Date(now.getTime() - 60_000).toISOString(),
  )
}
