import type { Db } from './database'

/** The code stands for somebody who is no longer there. */
export const personName = (db: Db, person: string): string =>
  db.value('select name from people where code = ?', person) ?? person
