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
