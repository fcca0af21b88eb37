import type { Db } from '../core/database'

/**
 * Who works here, to select from in place of `people`: that table keeps those who have left, so that records, comments and
 * approvals go on naming them.
 */
export const colleagues = "(select * from people where kind <> 'gone')"

export const hasLeft = (db: Pick<Db, 'one'>, person: string): boolean =>
  db.one("select 1 from people where code = ? and kind = 'gone'", person) !== undefined

export const departmentOf = (db: Pick<Db, 'one'>, person: string): string =>
  db.one<{ department: string }>('select department from people where code = ?', person)?.department ?? ''

export const hasColleague = (db: Pick<Db, 'one'>, person: string): boolean =>
  db.one(`select 1 from ${colleagues} where code = ?`, person) !== undefined

/** Whom a typed code means: phones begin each text with a capital letter. */
export function codeOfTyped(db: Pick<Db, 'all'>, typed: string): string {
  const found = db.all<{ code: string }>('select code from people where code = ? collate nocase', typed)
  // Of an earlier version there may be two whose codes differ in these letters alone.
  return found.length === 1 && found[0] ? found[0].code : typed
}
