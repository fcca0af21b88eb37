/*
 * Fetches one record for a form and lets it through only when its data can be read and the host is
 * ready to show it. The request also names the reference columns that the grids display, collected
 * per body from the grids' own column lists.
 */
import { dataField } from '@common/fields/column-kinds'
import type { RecordReply } from '@common/wire/record'
import { TransportError } from '@/lib/request/failure'
import { accepted, callOperation } from '@/lib/request/operation'
import { gridsOf } from '../bodies'
import type { FormHost } from '../host'
import { recordLimitValues } from '../limit-values'
import { isRecordData } from './read'

/**
 * The head list has to be there, though empty: show() stops at a missing one, but takes [] for a
 * record that isn't there and shows it under the key ''.
 */
export const noRecord: RecordReply = { result: { data: { head: [] } } }

export async function askForRecord(host: FormHost, key: string): Promise<RecordReply> {
  const reply = await callOperation('sysrun_voucherdata', {
    formid: host.formid,
    key,
    node: host.nodeid,
    approvetype: host.approvetype,
    bodyf: displayColumns(host),
    ...recordLimitValues(host),
  })
  // Thrown as a transport fault, this lets a form that is just opening offer another try.
  if (!isRecordData(accepted(reply).result?.data)) throw new TransportError('garbled')
  // A record never overtakes its controls, nor the form's first script.
  await host.whenReady()
  return reply
}

/** The columns of reference rows that the grids show beside a body's own fields, such as "customer$name". */
export function displayColumns(host: Pick<FormHost, 'bodyitems' | 'gridControls'>): string {
  const bodies = Object.keys(host.bodyitems).filter((name) => host.bodyitems[name]?.type === 'datamodel')
  const shown = Object.fromEntries(
    bodies.map((body) => {
      const columns = gridsOf(host, body).flatMap(({ cols }) => cols)
      // "customer$name" has its "$" at 8 and stays; "qty" gives -1 and "$name" gives 0, so both
      // drop out.
      const fields = columns
        .flatMap((column) => dataField(column) ?? [])
        .filter((field) => field.indexOf('$') > 0)
      return [body, [...new Set(fields)]]
    }),
  )
  return JSON.stringify(shown)
}
