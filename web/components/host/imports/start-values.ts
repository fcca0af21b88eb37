import { isEmptyText } from '@common/blank'
import { gridOf } from '../bodies'
import type { FormHost, Row } from '../host'
import { newHead } from '../record/defaults'
import { fillReferences } from '../references'
import { rowDefaults } from '../rows'

/** What a record and the rows of its bodies begin with when somebody adds them in the form; blank fields are left out. */
export async function startValues(host: FormHost): Promise<Record<string, Row>> {
  const head = newHead(host)
  await Promise.all([host.bquarnel || fillReferences(host, head, { isStart: true }), host.bodyDefaultsLoaded])
  const found: Record<string, Row> = { head: filled(head) }
  for (const body of host.voucherinfo.bodys) {
    const row = rowDefaults(host, host.bodyitems[body]?.items ?? {})
    const grid = gridOf(host, body)
    if (grid) await host.setReferFieldValues(false, null, grid.name, [row])
    found[body] = filled(row)
  }
  return found
}

const filled = (values: Row): Row =>
  Object.fromEntries(Object.entries(values).filter(([, value]) => !isEmptyText(value)))
