/*
 * Fills a new demo database with traces of use, partly from JSON files and partly by the
 * approvals, comments and stock modules. The given now is the base for ages told in minutes or
 * hours, so messages and comments look recent whenever the first start is.
 */
import { departmentsWithin } from '../company/departments'
import type { Db } from '../core/database'
import { insertRow } from '../core/rows'
import { fillApprovals } from './approvals'
import { fillComments } from './comments'
import { readDemoFile } from './files'
import { fillStockMoves } from './stock'

interface MenuUse {
  person: string
  menu: string
  uses: number
  favourite?: boolean
  startPlace?: number
}

interface Message {
  /** A department with those below it; everybody without it. */
  to?: string
  title: string
  body: string
  /** Without it the message arrives while its person works. */
  minutesAgo?: number
  read?: boolean
}

/** What the demo company's people have done before the first start. */
export function begin(db: Db, now: Date): void {
  fillMenuUse(db)
  fillMessages(db, now)
  fillFrames(db)
  fillApprovals(db)
  fillComments(db, now)
  fillStockMoves(db, now)
}

/**
 * What the file leaves out becomes 0: no favourite and no place on the start page.
 */
function fillMenuUse(db: Db): void {
  for (const { startPlace = 0, favourite = false, ...use } of readDemoFile<MenuUse[]>(
    'company/menu-use.json',
  ))
    insertRow(db, 'menu_use', { ...use, favourite: Number(favourite), start_place: startPlace })
}

function fillFrames(db: Db): void {
  // Each key of the file's object becomes a row, with its value as JSON text.
  for (const [key, config] of Object.entries(readDemoFile<object>('company/frames.json')))
    insertRow(db, 'main_frames', { key, config: JSON.stringify(config) })
}

function fillMessages(db: Db, now: Date): void {
  for (const { to, title, body, minutesAgo, read } of readDemoFile<Message[]>('company/messages.json')) {
    // Writes one row for each person, so that everybody has their own read mark. Without a
    // department the last value is '', which the condition finds in its list for every department.
    // A missing minutesAgo leaves created empty, while 0 means now.
    db.run(
      `insert into web_messages (person, title, body, created, shown, read)
       select code, ?, ?, ?, ?, ? from people
       where department in (${departmentsWithin("? in ('', code)")}) order by code`,
      title,
      body,
      minutesAgo === undefined ? '' : new Date(now.getTime() - minutesAgo * 60_000).toISOString(),
      Number(read ?? false),
      Number(read ?? false),
      to ?? '',
    )
  }
}
