import { Sentence, shortWords, type Words } from '../../common/sentence'
import { shortened } from '../../common/shortened'
import type { Db } from './database'
import { insertRow } from './rows'
import { piecesOf } from './said'

export interface Message {
  person: string
  /** The system's own words. */
  title: Words
  /** A text that somebody has typed, or a sentence of the system. */
  body: Words
  /** Opens what the message is about, if anything. */
  address?: string
}

/** As long as what people write to each other. */
export const longestMessage = 10_000

/**
 * The one way in: whatever is longer would hold everybody up each time that its reader's pages ask for news. Gives the
 * message's id.
 */
export function sendMessage(db: Db, now: Date, { person, title, body, address = '' }: Message): number {
  const words = shortWords(body, longestMessage)
  return insertRow(db, 'web_messages', {
    person,
    title: shortened(String(title), 1000),
    body: String(words),
    said: messagePieces(title, words),
    address,
    created: now.toISOString(),
  })
}

/** What stands in `said` of a message. */
export const messagePieces = (title: Words, body: Words): string =>
  piecesOf(typeof title === 'string' ? new Sentence(title, []) : title, body)

export function setRead(db: Db, person: string, id: string): void {
  db.run('update web_messages set read = 1, shown = 1 where person = ? and id = ?', person, Number(id) || 0)
}

/** The unread messages about a record, by an index over the same expression. */
const aboutRecord = `person = ? and read = 0
  and substr(address || '&', instr(address, '&key=')) >= ? and substr(address || '&', instr(address, '&key=')) < ?`

/** All texts that begin with the key, up to the "&" behind it. */
function rangeOf(key: string): [string, string] {
  const start = `&${new URLSearchParams({ key }).toString()}`
  return [`${start}&`, `${start}'`]
}

/** Messages about a record are read when their person opens it, those about one of its tasks when that is over. */
export function settleMessages(db: Db, person: string, key: string, task?: number): void {
  const isAboutTask = task === undefined ? '' : "and instr(address || '&', ?) > 0"
  db.run(
    `update web_messages set read = 1, shown = 1 where ${aboutRecord} ${isAboutTask}`,
    person,
    ...rangeOf(key),
    ...(task === undefined ? [] : [`&detailid=${task}&`]),
  )
}

/** Whether a person has unread messages about a record. */
export const hasNews = (db: Db, person: string, key: string): boolean =>
  db.has(`select 1 from web_messages where ${aboutRecord} limit 1`, person, ...rangeOf(key))

export function countUnread(db: Db, person: string): number {
  const unread = db.value<number>(
    "select count(*) from web_messages where person = ? and read = 0 and created > ''",
    person,
  )
  return unread ?? 0
}
