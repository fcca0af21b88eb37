import type { Lookups } from '../core/lookups'

/**
 * Who works here, to select from in place of `people`: that table keeps those who have left, so that records, comments and
 * approvals go on naming them.
 */
export const colleagues = "(select * from people where kind <> 'gone')"

export const hasLeft = (db: Lookups, person: string): boolean =>
  db.has("select 1 from people where code = ? and kind = 'gone'", person)

export const departmentOf = (db: Lookups, person: string): string =>
  db.value('select department from people where code = ?', person) ?? ''

export const hasColleague = (db: Lookups, person: string): boolean =>
  db.has(`select 1 from ${colleagues} where code = ?`, person)

/** Whom a typed code means: phones begin each text with a capital letter. */
export function codeOfTyped(db: Lookups, typed: string): string {
  const [code = typed, ...others] = db.list('select code from people where code = ? collate nocase', typed)
  // Of an earlier version there may be two whose codes differ in these letters alone.
  return others.length ? typed : code
}
