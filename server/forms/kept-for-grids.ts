import type { Db } from '../core/database'
import { formsOf } from '../rights/stored-forms'

/** Keys that earlier versions gave the controls of each page that they made: no form can be told by them. */
const countedKey = /^k\d+$/

/** The form for whose grid somebody keeps something. */
export const formOf = (db: Db, { formid, gridkey }: { formid: string; gridkey: string }): string =>
  formid || formWithGrid(db, gridkey)

/** The form in which a grid stands that is known by its key alone; none where it may be any of several. */
function formWithGrid(db: Db, grid: string): string {
  if (countedKey.test(grid)) return ''
  const found = [...formsOf(db).values()].filter(({ uses }) => uses.grids.has(grid))
  return found.length === 1 ? String(found[0]?.id) : ''
}

/** What people kept for grids before their forms counted goes to the one form that is meant, if there is one. */
export function assignToForms(db: Db): void {
  for (const table of ['grid_layouts', 'filter_solutions', 'filter_sets']) {
    for (const { grid } of db.all<{ grid: string }>(`select distinct grid from ${table} where form = ''`)) {
      const form = formWithGrid(db, grid)
      if (form) db.run(`update or replace ${table} set form = ? where grid = ? and form = ''`, form, grid)
    }
  }
}
