import { toRaw } from 'vue'
import { awaitsNumber } from '@common/awaits-number'
import { isEmptyText } from '@common/blank'
import { sourceTypes } from '@common/fields/source-types'
import { get_Date, type DateValue } from '@/lib/format/dates'
import { getLang } from '@/lib/translation'
import { TransportError } from '@/lib/request/failure'
import { gridOf } from '../bodies'
import type { FormHost, Row } from '../host'
import { newHead, rowDefaults } from '../record/defaults'
import { fillReferences } from '../references'
import type { FileColumn } from './import-table'

/**
 * What a record and the rows of its bodies begin with when somebody adds them in the form; blank fields are left out. It
 * rejects when the server has not answered for all of it.
 */
export async function startValues(host: FormHost): Promise<Record<string, Row>> {
  const head = newHead(host)
  const fill = () => fillReferences(host, head, { isStart: true, savedBy: host })
  const [isWhole] = await Promise.all([host.bodyDefaultsLoaded, host.bquarnel || fill()])
  refuseLost(host, head)
  if (isWhole === false) {
    host.bodyDefaultsLoaded = host.setBodyDefValue()
    if (!(await host.bodyDefaultsLoaded)) throw new TransportError('lost')
  }
  const found: Record<string, Row> = { head: filled(head) }
  for (const body of host.voucherinfo.bodys) {
    const row = rowDefaults(host, host.bodyitems[body]?.items ?? {})
    const grid = gridOf(host, body)
    if (grid) await host.setReferFieldValues(false, null, grid.name, [row])
    refuseLost(host, row)
    found[body] = filled(row)
  }
  return found
}

/** The titles of columns whose blank cells begin so, too, though the file fills others of them. */
export function columnsBegun(
  begun: Record<string, Row>,
  columns: readonly FileColumn[],
  rows: readonly Row[],
): string[] {
  const records = new Map([...rows].reverse().map((row) => [row.link_id, row]))
  const linesOf = (body: string) => {
    const own = columns.filter(({ field }) => field.startsWith(`${body}.`))
    return rows.filter((row) => own.some(({ field }) => !isEmptyText(row[field])))
  }
  return columns.flatMap(({ field, title, refflag, isLent }) => {
    const [own = '', body = 'head'] = field.split('.').reverse()
    // What references fill begins with nothing, and a switch that is off says as much as a blank cell.
    if (refflag || isLent || isNothing(begun[body]?.[own])) return []
    const cells = body === 'head' ? [...records.values()] : linesOf(body)
    const blank = cells.filter((row) => isEmptyText(row[field])).length
    return blank && blank < cells.length ? title : []
  })
}

/** The days that all records begin with, as no column of the file gives any: it may have its own under another title. */
export function datesBegun(
  begun: Record<string, Row>,
  columns: readonly FileColumn[],
  fields: readonly Row[],
): string[] {
  const given = new Set(columns.map(({ field }) => field))
  return (fields as FileColumn[]).flatMap(({ field, title, type, refflag, isLent }) => {
    const [own = '', body] = field.split('.').reverse()
    const isDate = type === sourceTypes.date || type === sourceTypes.datetime
    const hasLines = !body || columns.some((column) => column.field.startsWith(`${body}.`))
    const value = begun[body ?? 'head']?.[own]
    if (!isDate || given.has(field) || refflag || isLent || !hasLines || isNothing(value)) return []
    return `${getLang(title)} ${get_Date(value as DateValue)}`
  })
}

/** The form's own record knows nothing of these values, so no save of it asks for them again. */
function refuseLost({ pending }: FormHost, values: Row): void {
  const others = pending.lost.filter(({ target }) => toRaw(target) !== values)
  const isLost = others.length < pending.lost.length
  pending.lost = others
  if (isLost) throw new TransportError('lost')
}

const isNothing = (value: unknown) => isEmptyText(value) || Number(value) === 0 || value === awaitsNumber

const filled = (values: Row): Row =>
  Object.fromEntries(Object.entries(values).filter(([, value]) => !isEmptyText(value)))
