/**
 * Selects the codes of some departments with all that are below them, whatever company those belong to. `top` is a
 * condition on the table `departments`.
 */
export const departmentsWithin = (top: string): string =>
  `with recursive tree (code) as (
     select code from departments where ${top}
     union select d.code from departments d join tree on d.parent = tree.code
   ) select code from tree`
