import type { Lookups } from '../core/lookups'

/** Where people can work now, to select from in place of the tables: those keep what has closed for whoever left it. */
export const openDepartments = '(select * from departments where closed = 0)'
export const openCompanies = '(select * from companies where closed = 0)'

/**
 * Selects the codes of some departments with all that are below them, whatever company those belong to. `top` is a
 * condition on the table `departments`.
 */
export const departmentsWithin = (top: string): string =>
  `with recursive tree (code) as (
     select code from departments where ${top}
     union select d.code from departments d join tree on d.parent = tree.code
   ) select code from tree`

/** Selects the departments that a query gives, with those that have closed and left their records to them. */
export const withClosedOnes = (departments: string): string =>
  `with recursive own (code) as (
     ${departments}
     union select d.code from departments d join own on d.successor = own.code where d.closed = 1
   ) select code from own`

/** The open department that has the records of this one: itself, unless it has closed. */
export const departmentToday = (db: Lookups, department: unknown): string | undefined =>
  db.value(
    `with recursive line (code, closed, successor) as (
       select code, closed, successor from departments where code = ?
       union select d.code, d.closed, d.successor from departments d join line on d.code = line.successor
       where line.closed = 1
     ) select code from line where closed = 0`,
    String(department),
  )
