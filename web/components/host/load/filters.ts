import { isBlank } from '@common/blank'
import { isOn, type ControlDescriptor } from '@common/design'
import type { Host, Row } from '../host'
import { hasDefault } from '../record/defaults'
import { beginFilter } from '../query-filters'
import { enterDefault } from '../references'

/** Lists are filtered from their first load on, whether an input is drawn already or waits in a tab or a drawer. */
export function enterFilters(host: Host): void {
  const filters = host.headInputs.filter(({ isfilter }) => isOn(isfilter))
  for (const filter of filters) enterFilter(host, filter, host.filterdata)
}

/** References write only into entries that are there. */
export function enterFilter(host: Host, control: ControlDescriptor, values: Row): void {
  const { field = '' } = control
  values[field] ??= null
  // A link to the form or its opener may have said what to look for.
  if (!isBlank(values[field]) && field in (host.formpara.urlquery ?? {})) return
  if (field in host.parainfo && !isBlank(host.formpara[field])) {
    values[field] = host.formpara[field]
    return
  }
  if (!hasDefault(control)) return beginFilter(host, field)
  enterDefault(host, values, control)
}
