import { toRaw } from 'vue'
import { isOn, type TableDescriptor } from '@common/design'
import type { RowFromClient } from '@common/wire/record'
import { textOf } from '@/lib/format/text'
import { editingGrids, isEditedOnPage, keepsRows, keyFieldOf, rowsOf, shownGrid } from '../bodies'
import type { BodyRow, FormHost, Row } from '../host'
import { changedRows, goneRows, type ChangedRow } from './changes'
import { emptiedFields, inModelTerms } from './field-values'

/** What the next save takes of a body. */
export interface SavedBody {
  name: string
  grid: TableDescriptor | undefined
  /** Only bodies that something on the page edits are sent, and the lines that a copy brings: they stand nowhere else. */
  isSent: boolean
  /** The rows to send. */
  rows: ChangedRow[]
  deleted: BodyRow[]
  /** All rows that the body has, with what stands in a pivoted grid. */
  all: readonly BodyRow[]
}

export function bodiesToSave(host: FormHost): SavedBody[] {
  return host.voucherinfo.bodys.map((name) => {
    const [grid] = editingGrids(host, name)
    const items = host.bodyitems[name]?.items ?? {}
    const all = rowsNow(host, name)
    const before = host.rowsbefore[name] ?? []
    const changed = changedRows(items, all, before, host.unanswered.lines[name])
    const isSent = isEditedOnPage(host, name) || (!host.data.keyid && changed.length > 0)
    const noted = host.bodydeldata[name] ?? []
    const children = isOn(grid?.istree) ? textOf(grid?.childrenfield) : ''
    // Scripts may put back what was deleted.
    const gone = goneRows(items, all, [...noted, ...before], children)
    return {
      name,
      grid,
      isSent,
      rows: isSent ? changed : [],
      deleted: isSent ? [...new Set(gone.map(toRaw))] : [],
      all,
    }
  })
}

/** A pivoted grid may stand beside others that show the same rows. */
function rowsNow(host: FormHost, body: string): BodyRow[] {
  const rows = rowsOf(toRaw(host.data), body)
  const keeper = editingGrids(host, body).find((grid) => keepsRows(host, grid) && shownGrid(host, grid))
  if (!keeper) return rows
  const keyField = keyFieldOf(host.bodyitems[body]?.items ?? {})
  return shownGrid(host, keeper)?.col2row(body, keyField) ?? rows
}

export function saveRequest(host: FormHost, bodies: readonly SavedBody[]) {
  const sent = bodies.filter(({ isSent }) => isSent)
  const byName = (rowsIn: (body: SavedBody) => BodyRow[]) =>
    JSON.stringify(Object.fromEntries(sent.map((body) => [body.name, rowsIn(body).map(lineFromClient)])))
  const draft = host.drafttries?.()
  return {
    savekey: host.savekey,
    vo: host.voucherinfo.voucherno,
    formid: host.formid,
    tempkeyid: host.mytmpkeyid,
    tempnewid: draft?.newid,
    tempattempt: draft?.attempt,
    unanswered: JSON.stringify(host.unanswered.edits),
    head: JSON.stringify(headFromClient(host)),
    body: byName(({ rows }) => rows.map((row) => row.sent)),
    bodydel: byName(({ deleted }) => deleted),
    filedel: JSON.stringify(host.fileedits.removed),
    lostfields: JSON.stringify(host.lostfields),
  }
}

const lineFromClient = (row: BodyRow): RowFromClient =>
  Object.fromEntries(Object.entries(row).map(([field, value]) => [field, value ?? null]))

/** Fields that never held anything are left out. */
function headFromClient(host: FormHost): RowFromClient {
  const { data, headitems, headbefore } = host
  const record = toRaw(data)
  const head: Row = {}
  for (const field of Object.keys(headitems)) {
    const value = record[field]
    head[field] = Array.isArray(value) ? value.join(',') : value
  }
  const whole: Row = {
    ...inModelTerms(headitems, head, headbefore),
    ...emptiedFields(host),
    keyid: record.keyid,
    vofileid: record.vofileid,
    zolva_timstamp: record.zolva_timstamp,
  }
  return Object.fromEntries(
    Object.entries(whole).flatMap(([field, value]) => (value === undefined ? [] : [[field, value]])),
  )
}
