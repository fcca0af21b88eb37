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
