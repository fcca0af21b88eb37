import { isBlank } from '@common/blank'
import { isOn } from '@common/design'
import { splitFilterKey } from '@common/filter-key'
import { wouldLose } from '@/lib/unsaved'
import { dataSetCodes } from './filter-keys'
import type { Host, Row } from './host'
import { followParameter, originalOf } from './of-the-day'
import { headInputsOf, isPart, withParts } from './parts'
import { addressOf, isGivenToPart } from './portal/address'

/*
 * What filters the queries that a page, form or part loads by itself, at first or again: of each name, what people read
 * in the filter. It begins with what the page was opened with. Only what a part was given itself goes before the filter,
 * so that several can stand side by side. Parameters that a script hands over with its call stand alone.
 */

/** Has a filter that nobody has filled yet hold what its page was opened with. */
export function beginFilter({ form }: Host, name: string): void {
  if (isBlank(form.filterdata[name])) followParameter(form, name, addressOf(form)[name])
}

/** Whether a query was asked with the parameters of its host, and not with some of a script. */
const isAskedByItself = ({ datapara }: Host, params: unknown): params is Row =>
  typeof params === 'object' && params !== null && originalOf(params) === originalOf(datapara)

/** The parameters of a query with what stands in the filters. The query takes the names that it knows. */
export function withFilters(host: Host, params: unknown): unknown {
  const { form } = host
  if (!isAskedByItself(host, params)) return params
  const filters = headInputsOf(form).flatMap(({ field = '', isfilter }) => {
    if (!isOn(isfilter) || (isPart(host) && isGivenToPart(host, field))) return []
    const value = form.filterdata[field]
    // Where nothing was ever given, the query has defaults of its own.
    return isBlank(value) && isBlank(params[field]) ? [] : [[field, isBlank(value) ? '' : value] as const]
  })
  return { ...params, ...Object.fromEntries(filters) }
}

/** Parts bring their filters late, so what was asked without these is asked again. */
export function followNewFilters(part: Host, enter: () => void): void {
  const { form } = part
  const before = { ...form.filterdata }
  enter()
  const entered = Object.keys(form.filterdata).filter(
    (name) => isBlank(before[name]) && !isBlank(form.filterdata[name]),
  )
  if (!entered.length) return
  const hosts = withParts(form) as Host[]
  for (const host of hosts) host.reloadChangedLists()
  const isOfList = (name: string) => hosts.some((host) => splitFilterKey(name, dataSetCodes(host)))
  if (!entered.every(isOfList)) hosts.forEach(askAgain)
}

function askAgain(host: Host): void {
  for (const { DsCode: code, DataType } of host.dsconfig) {
    if (!isAskedByItself(host, host.filterpara[code])) continue
    if (DataType === 'userdef') void host.loadUserDefData(code)
    // It would fill fields beside what somebody has entered.
    if (DataType === 'datamaster' && !wouldLose(host.form)) void host.loadMasterData(code)
  }
}
