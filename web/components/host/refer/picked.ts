import { isBlank } from '@common/blank'
import { isOn, type TableDescriptor } from '@common/design'
import { say } from '@common/sentence'
import { textOf } from '@/lib/format/text'
import { toast } from '@/lib/messages'
import { holdsRow, sourceOf } from '../bodies'
import { dataSetRows } from '../data-set-at'
import type { Host, Row } from '../host'
import { referLock } from '../list-query'
import type { ListResult } from '../lists'
import { rowsNow, wholeRow } from './ask'
import { hasEntry } from '../record/written'
import { keyColumn, referPairs } from './fill'
import type { ReferRequest } from './open'

/**
 * Rows that were picked in a reference window, as they are now: it may have stood open since yesterday. Without all of them
 * there are none, and the user has read why.
 */
export async function pickedNow(
  window: Host,
  request: ReferRequest,
  picked: Row[],
): Promise<Row[] | undefined> {
  const grids = window.gridControls.filter(({ isrefer }) => isOn(isrefer))
  const last = picked.at(-1)
  const grid = grids.find((one) => last && holdsRow(window, one, last)) ?? grids[0]
  const source = grid && window.bodyitems[sourceOf(grid)]
  const { filter = {}, reffield, retfield, fieldname, currentfield = '' } = request
  const pairs = referPairs(reffield, retfield)
  const key = source?.identity ?? 'keyid'
  if (!grid || source?.type !== 'refer' || picked.some((row) => isBlank(row[key]))) {
    const own = source?.identity ?? keyColumn(pairs, fieldname ?? currentfield)
    const rows = grid && own ? await loadedAgain(window, grid, picked, own) : picked
    const [refertype = ''] = Object.keys(filter)
    return rows && Promise.all(rows.map((row) => wholeRow(refertype, row, pairs)))
  }
  if (!last) return []
  const condition = referLock(window, sourceOf(grid), source)
  const found = await rowsNow(picked, { refertype: source.refertype ?? '', key, pairs, condition })
  const gone = picked.filter((_row, place) => !found[place])
  if (!gone.length) return found.flatMap((row, place) => (row ? [withEntries(row, picked[place] ?? {})] : []))
  for (const row of gone) window.refergrid?.unpick?.(row)
  window.refreshList(grid.name)
  toast.warning(say`${gone.length} 条已被删除或不能再选用，请重新选择`)
  return undefined
}

/**
 * Designers' queries can't be asked for single rows, so the page that is shown is loaded again. What isn't on it stays as
 * it was picked.
 */
async function loadedAgain(
  window: Host,
  { name, datasource, shownpage }: TableDescriptor,
  picked: Row[],
  key: string,
): Promise<Row[] | undefined> {
  const result = await new Promise<ListResult>((done) =>
    window.toPage(Number(shownpage) || 1, name, undefined, done),
  )
  if (result && !result.bsuc) return undefined
  const rows = dataSetRows(window, datasource)
  return picked.map((pick) => {
    const [same, ...others] = rows.filter((row) => textOf(row[key]) === textOf(pick[key]))
    return same && !others.length ? withEntries(same, pick) : pick
  })
}

/** A row that was asked for again, with what somebody has entered into it in its window. */
const withEntries = (row: Row, pick: Row): Row => ({
  ...pick,
  ...row,
  ...Object.fromEntries(Object.entries(pick).filter(([field]) => hasEntry(pick, field))),
})
