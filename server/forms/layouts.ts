import { isOn } from '../../common/design'
import { say } from '../../common/sentence'
import type { Db } from '../core/database'
import { bare, operation, records, required, text } from '../core/operation'
import { mapInPieces } from '../core/pace'
import type { Quota } from '../core/quota'
import type { Form } from '../rights/stored-forms'
import { ownLists, placeOf } from './kept-for-grids'

export const quota: Quota = {
  title: say`您保存的列表格式`,
  column: 'layout',
  most: 3000,
  megabytes: 50,
  advice: say`请在不用的列表中清除格式`,
}

const layouts = ownLists('grid_layouts', quota)

/** How a person arranged the grids of a form: the stored lists by grid key, empty ones where they left the design's. */
export async function layoutsOf(db: Db, person: string, { id, uses }: Form): Promise<Record<string, string>> {
  const kept = db.list('select grid from grid_layouts where person = ? and form = ?', person, id)
  return Object.fromEntries([
    ...Array.from(uses.grids, (grid) => [grid, '[]'] as const),
    ...(await mapInPieces(kept, (grid) => [grid, layouts.read(db, [person, id, grid])] as const)),
  ])
}

type Layout = Record<string, unknown>[]

/** The stored layout, with nothing but the width of one column as it was sent. That of the design isn't sent. */
function withWidth(layout: string, sent: Layout, name: string): Layout {
  const stored = JSON.parse(layout) as Layout
  // Designers' own columns have numbers for names.
  const isResized = (column: Layout[number]) => String(column.field) === name
  const { field, key, width, useradded } = sent.find(isResized) ?? {}
  if (stored.some(isResized))
    return stored.map((column) => (isResized(column) ? { ...column, width } : column))
  // A column of the user's own that isn't there any more was deleted in another tab.
  return width === undefined || isOn(useradded) ? stored : [...stored, { field, key, width }]
}

export const layoutOperations = [
  operation(
    'getuserdefcolumndata',
    { fields: { gridkey: required, formid: text }, right: 'user' },
    (grid, caller) => bare(JSON.parse(layouts.read(caller.db, placeOf(caller, grid)))),
  ),
  operation(
    'saveuserdefcolumndata',
    {
      fields: { gridkey: required, formid: text, data: records, resized: text },
      right: 'user',
      changes: 'again',
      bodyLimit: 512 * 1024,
    },
    ({ data, resized, ...grid }, caller) => {
      const place = placeOf(caller, grid)
      const layout = resized ? withWidth(layouts.read(caller.db, place), data, resized) : data
      layouts.keep(caller.db, place, JSON.stringify(layout))
    },
  ),
  operation(
    'clearuserdefcolumndata',
    { fields: { gridkey: required, formid: text }, right: 'user', changes: 'again' },
    (grid, caller) => void layouts.clear(caller.db, placeOf(caller, grid)),
  ),
]
