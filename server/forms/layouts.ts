import type { Db } from '../core/database'
import { bare, operation, records, required } from '../core/operation'
import { eachInPieces } from '../core/pace'
import { checkQuota, type Quota } from '../core/quota'

/** How a person arranged these grids: the stored lists by grid key. */
export async function layoutsOf(db: Db, person: string, grids: string[]): Promise<Map<string, string>> {
  const layouts = new Map<string, string>()
  await eachInPieces(new Set(grids), (grid) => {
    const found = db.one<{ layout: string }>(
      'select layout from grid_layouts where person = ? and grid = ?',
      person,
      grid,
    )
    if (found) layouts.set(grid, found.layout)
  })
  return layouts
}

export const quota: Quota = {
  title: '您保存的列表格式',
  column: 'layout',
  most: 3000,
  megabytes: 50,
  advice: '请在不用的列表中清除格式',
}

export const layoutOperations = [
  operation(
    'getuserdefcolumndata',
    { fields: { gridkey: required }, right: 'user' },
    async ({ gridkey }, { db, user }) =>
      bare(JSON.parse((await layoutsOf(db, user.code, [gridkey])).get(gridkey) ?? '[]')),
  ),
  operation(
    'saveuserdefcolumndata',
    { fields: { gridkey: required, data: records }, right: 'user', bodyLimit: 512 * 1024 },
    ({ gridkey, data }, { db, user }) => {
      const layout = JSON.stringify(data)
      checkQuota(db, quota, layout, {
        text: 'grid_layouts where person = ? and grid <> ?',
        values: [user.code, gridkey],
      })
      db.run(
        `insert into grid_layouts (person, grid, layout) values (?, ?, ?)
         on conflict do update set layout = excluded.layout`,
        user.code,
        gridkey,
        layout,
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
