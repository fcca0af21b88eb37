import { toRaw } from 'vue'
import { isOn, type TableDescriptor } from '@common/design'
import { gridOf, keepsRows, keyFieldOf, rowsOf, shows } from '../bodies'
import type { BodyRow, FormHost, Row } from '../host'
import { storedRow } from './row-texts'

/** What the next save takes of a body. */
export interface SavedBody {
  name: string
  grid: TableDescriptor | undefined
  /** Only bodies that a grid or cards show are sent. */
  isSent: boolean
  /** The changed rows with their places among all, from 0. */
  rows: { row: BodyRow; place: number }[]
}

export function bodiesToSave(host: FormHost): SavedBody[] {
  return host.voucherinfo.bodys.map((name) => {
    const grid = gridOf(host, name)
    const isSent =
      grid !== undefined || host.cardControls.some((card) => isOn(card.databind) && shows(card, name))
    return { name, grid, isSent, rows: isSent ? rowsToSave(host, name, grid) : [] }
  })
}

function rowsToSave(host: FormHost, body: string, grid?: TableDescriptor): SavedBody['rows'] {
  if (grid && keepsRows(host, grid)) {
    const keyField = keyFieldOf(host.bodyitems[body]?.items ?? {})
    const rows = host.tbrefs[grid.name]?.col2row(body, keyField) ?? []
    return rows.map((row, place) => ({ row, place }))
  }
  return rowsOf(toRaw(host.data), body)
    .map((row, place) => ({ row, place }))
    .filter(({ row }) => String(row.sys_zolvaflag) === '1')
}

export function saveRequest(host: FormHost, bodies: readonly SavedBody[]) {
  const sent = bodies.filter(({ isSent }) => isSent)
  const byName = (rowsIn: (body: SavedBody) => BodyRow[]) =>
    JSON.stringify(Object.fromEntries(sent.map((body) => [body.name, rowsIn(body)])), unsetAsNull)
  return {
    savekey: host.savekey,
    vo: host.voucherinfo.voucherno,
    formid: host.formid,
    tempkeyid: host.mytmpkeyid,
    head: JSON.stringify(headToSave(host)),
    body: byName(({ rows }) => rows.map(({ row }) => storedRow(row))),
    bodydel: byName(({ name }) => host.bodydeldata[name] ?? []),
  }
}

/** The server keeps the stored value of a cell that is missing in its row, so an emptied one has to say so. */
function unsetAsNull(_key: string, value: unknown): unknown {
  return value === undefined ? null : value
}

function headToSave({ data, headitems }: FormHost): Row {
  const record = toRaw(data)
  const head: Row = {}
  for (const field of Object.keys(headitems)) {
    const value = record[field]
    head[field] = Array.isArray(value) ? value.join(',') : value
  }
  return {
    ...head,
    keyid: record.keyid,
    vofileid: record.vofileid,
    zolva_timstamp: record.zolva_timstamp,
  }
}
