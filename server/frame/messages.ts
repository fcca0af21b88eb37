import type { Db } from '../core/database'
import { commaList, operation } from '../core/operation'
import { remind } from '../record-data/reminders'

interface Message {
  id: number
  title: string
  msg: string
  shown: number
}

export const messageOperations = [
  operation('sysrun_getwebmsg', { right: 'user' }, (_, { db, user, now }) => {
    receiveMessages(db, user.code, now)
    const unread = unreadOf(db, user.code)
    return {
      icount: unread.length,
      msg: unread.filter(({ shown }) => !shown).map(({ id, title, msg }) => ({ id, title, msg })),
    }
  }),
  operation('sysrun_hidwebmsg', { fields: { keys: commaList }, right: 'user' }, ({ keys }, { db, user }) => {
    db.run(
      'update web_messages set shown = 1 where person = ? and id in (select value from json_each(?))',
      user.code,
      JSON.stringify(keys.map(Number)),
    )
  }),
  operation('sysrun_unreamsgcount', { right: 'user' }, (_, { db, user }) => unreadOf(db, user.code).length),
]

/** Whatever has fallen due since the person last asked becomes a message. */
export function receiveMessages(db: Db, person: string, now: Date): void {
  deliverWaiting(db, person, now)
  remind(db, person, now)
}

function unreadOf(db: Db, person: string): Message[] {
  return db.all<Message>(
    `select id, title, body as msg, shown from web_messages
     where person = ? and read = 0 and created <> '' order by created, id`,
    person,
  )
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
