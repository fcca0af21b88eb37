import type { Db } from '../core/database'
import { bare, operation, records, required } from '../core/operation'

/** How a person arranged these grids: the stored lists by grid key. */
export function layoutsOf(db: Db, person: string, grids: string[]): Map<string, string> {
  const found = db.all<{ grid: string; layout: string }>(
    `select grid, layout from grid_layouts where person = ? and grid in (select value from json_each(?))`,
    person,
    JSON.stringify(grids),
  )
  return new Map(found.map(({ grid, layout }) => [grid, layout]))
}

export const layoutOperations = [
  operation(
    'getuserdefcolumndata',
    { fields: { gridkey: required }, right: 'user' },
    ({ gridkey }, { db, user }) => bare(JSON.parse(layoutsOf(db, user.code, [gridkey]).get(gridkey) ?? '[]')),
  ),
  operation(
    'saveuserdefcolumndata',
    { fields: { gridkey: required, data: records }, right: 'user' },
    ({ gridkey, data }, { db, user }) => {
      db.run(
        `insert into grid_layouts (person, grid, layout) values (?, ?, ?)
         on conflict do update set layout = excluded.layout`,
        user.code,
        gridkey,
        JSON.stringify(data),
      )
    },
  ),
  operation(
    'clearuserdefcolumndata',
    { fields: { gridkey: required }, right: 'user' },
    ({ gridkey }, { db, user }) => {
      db.run('delete from grid_layouts where person = ? and grid = ?', user.code, gridkey)
    },
  ),
]
