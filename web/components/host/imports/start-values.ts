import { toRaw } from 'vue'
import { isEmptyText } from '@common/blank'
import { TransportError } from '@/lib/request/failure'
import { gridOf } from '../bodies'
import type { FormHost, Row } from '../host'
import { newHead } from '../record/defaults'
import { fillReferences } from '../references'
import { rowDefaults } from '../record/defaults'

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

/** The form's own record knows nothing of these values, so no save of it asks for them again. */
function refuseLost({ pending }: FormHost, values: Row): void {
  const others = pending.lost.filter(({ target }) => toRaw(target) !== values)
  const isLost = others.length < pending.lost.length
  pending.lost = others
  if (isLost) throw new TransportError('lost')
}

const filled = (values: Row): Row =>
  Object.fromEntries(Object.entries(values).filter(([, value]) => !isEmptyText(value)))
