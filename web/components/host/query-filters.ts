import { isBlank } from '@common/blank'
import { isOn } from '@common/design'
import type { Host, Row } from './host'
import { originalOf } from './of-the-day'
import { headInputsOf } from './parts'

/**
 * The parameters of a query. What a page loads by itself, at first or again, it filters by what stands in its filters: the
 * query takes the names that it knows. Parameters that have a value go before filters, and those of a script stand alone.
 */
export function withFilters({ datapara, form }: Host, params: unknown): unknown {
  if (typeof params !== 'object' || !params || originalOf(params) !== originalOf(datapara)) return params
  const given = params as Row
  const filters = headInputsOf(form).flatMap(({ field = '', isfilter }) => {
    const value = form.filterdata[field]
    return isOn(isfilter) && isBlank(given[field]) && !isBlank(value) ? [[field, value] as const] : []
  })
  return { ...given, ...Object.fromEntries(filters) }
}
