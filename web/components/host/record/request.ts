import { toRaw } from 'vue'
import { isOn, type TableDescriptor } from '@common/design'
import type { RowFromClient } from '@common/wire/record'
import { textOf } from '@/lib/format/text'
import {
  editingGrids,
  isEditedOnPage,
  keepsRows,
  keyFieldOf,
  rowsOf,
  shownGrid,
  sortFieldOf,
} from '../bodies'
import type { BodyRow, FormHost, Row } from '../host'
import { recordLimitValues } from '../limit-values'
import type { GridHandle } from '../registries'
import { changedRows, goneRows, type ChangedRow } from './changes'
import { emptiedFields, inModelTerms } from './field-values'
import { keepCopiesInPlace } from './sort-numbers'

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

/** For a save or a draft. Throws when two rows of a pivoted grid are alike, which nobody could save. */
export function bodiesToSave(host: FormHost): SavedBody[] {
  for (const body of host.voucherinfo.bodys) {
    const sortField = sortFieldOf(host.bodyitems[body]?.items ?? {})
    keepCopiesInPlace(rowsOf(host.data, body), sortField, host.ismobile)
  }
  return bodiesBy(host, (grid, body, keyField) => grid.col2row(body, keyField))
}

/** The same, if the save could be made now; changes nothing. */
export const bodiesNow = (host: FormHost): SavedBody[] => bodiesBy(host, (grid) => grid.linesNow())

/** Whether the next save would change a body. */
export const areBodiesChanged = (host: FormHost): boolean =>
  bodiesNow(host).some(({ rows, deleted }) => rows.length > 0 || deleted.length > 0)

type ReadPivoted = (grid: GridHandle, body: string, keyField: string) => readonly BodyRow[]

function bodiesBy(host: FormHost, read: ReadPivoted): SavedBody[] {
  return host.voucherinfo.bodys.map((name) => {
    const [grid] = editingGrids(host, name)
    const items = host.bodyitems[name]?.items ?? {}
    const all = rowsNow(host, name, read)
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

/**
 * Several grids may show the same rows. Of those that are pivoted one at most holds entries: they are taken over when the
 * user goes on to another grid.
 */
function rowsNow(host: FormHost, body: string, read: ReadPivoted): readonly BodyRow[] {
  const rows = rowsOf(toRaw(host.data), body)
  const keyField = keyFieldOf(host.bodyitems[body]?.items ?? {})
  const isOther = (list: readonly BodyRow[]) =>
    list.length !== rows.length || list.some((row, place) => toRaw(row) !== toRaw(rows[place]))
  const pivoted = editingGrids(host, body).flatMap(
    (grid) => (keepsRows(host, grid) && shownGrid(host, grid)) || [],
  )
  return pivoted.map((grid) => read(grid, body, keyField)).find(isOther) ?? rows
}

/** What a save stores. */
function savedContent(host: FormHost, bodies: readonly SavedBody[]) {
  const sent = bodies.filter(({ isSent }) => isSent)
  const byName = (rowsIn: (body: SavedBody) => BodyRow[]) =>
    JSON.stringify(Object.fromEntries(sent.map((body) => [body.name, rowsIn(body).map(lineFromClient)])))
  return {
    head: JSON.stringify(headFromClient(host)),
    body: byName(({ rows }) => rows.map((row) => row.sent)),
    bodydel: byName(({ deleted }) => deleted),
    filedel: JSON.stringify(host.fileedits.removed),
  }
}

/** The same, if the save could be made now, to tell whether anything has changed since. */
export const contentNow = (host: FormHost): string => JSON.stringify(savedContent(host, bodiesNow(host)))

export function saveRequest(host: FormHost, bodies: readonly SavedBody[]) {
  const draft = host.drafttries?.()
  return {
    savekey: host.savekey,
    vo: host.voucherinfo.voucherno,
    formid: host.formid,
    company: host.data.keyid ? '' : host.loginInfo.corpCode,
    task: host.isapproving ? host.taskid : '',
    tempkeyid: host.mytmpkeyid,
    tempnewid: draft?.newid,
    tempattempt: draft?.attempt,
    unanswered: JSON.stringify(host.unanswered.edits),
    ...savedContent(host, bodies),
    lostfields: JSON.stringify(host.lostfields),
    ...recordLimitValues(host),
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
