import { toRaw } from 'vue'
import { isBlank } from '@common/blank'
import { isOn } from '@common/design'
import { splitFilterKey } from '@common/filter-key'
import type { DataSetEntry } from '@common/wire/form'
import { knownOf } from '@/lib/identity'
import { wouldLose } from '@/lib/unsaved'
import { dataSetCodes } from './filter-keys'
import { askedValue } from './filter-meaning'
import type { Host, Row } from './host'
import { fillFromParameter, settingOf } from './of-the-day'
import { areOf, factsOf } from './parameter-facts'
import { headInputsOf, isPart, withParts } from './parts'
import { addressOf, isGivenToPart } from './portal/address'

/*
 * What filters the queries that a page, form or part loads by itself, at first or again: of each name the parameter or the
 * filter, whichever was set last. A filter begins with what the page was opened with. What a part was given itself goes
 * before the filters around it, so that several can stand side by side. Parameters that a script hands over with its call
 * stand alone.
 */

const fillersOf = knownOf(() => new Map<string, object>())

/** Whether no other has filled a filter before: a part that is loaded again finds it as its user has left it. */
export function isFirstToFill(host: Host, name: string): boolean {
  const known = fillersOf(host.form)
  if (!known.has(name)) known.set(name, toRaw(host))
  return known.get(name) === toRaw(host)
}

/** Has a filter that holds nothing yet begin with what its page or part was opened with. */
export function beginFilter(host: Host, name: string): void {
  const { form } = host
  form.filterdata[name] ??= null
  if (!isFirstToFill(host, name) || !isBlank(form.filterdata[name])) return
  const opened = [host, form].find(({ datapara }) => !isBlank(datapara[name]))
  if (opened) fillFromParameter(opened, name)
  else if (!isBlank(addressOf(form)[name])) form.filterdata[name] = addressOf(form)[name]
}

/** Whether a query was asked with the parameters of its host, and not with some of a script. */
const isAskedByItself = ({ datapara }: Host, params: unknown): params is Row =>
  typeof params === 'object' && params !== null && areOf(datapara, params)

/** Whether the filter was set after the parameter of its name. Whoever sets both by one script means the parameter. */
function filterCounts({ datapara, form }: Host, name: string): boolean {
  const { asked } = factsOf(datapara)
  const before = asked.get(name)
  const now = { parameter: settingOf(datapara, name), filter: settingOf(form.filterdata, name) }
  const isSetLast =
    !before || (now.parameter === before.parameter && (now.filter !== before.filter || before.filterCounts))
  asked.set(name, { ...now, filterCounts: isSetLast })
  return isSetLast
}

/** The parameters of a query with what stands in the filters. The query takes the names that it knows. */
export function withFilters(host: Host, params: unknown): unknown {
  const { form, headInputs } = host
  if (!isAskedByItself(host, params)) return params
  const filters = headInputsOf(form).flatMap((input) => {
    const { field = '', isfilter } = input
    const isBeside = isPart(host) && !headInputs.includes(input)
    if (!isOn(isfilter) || (isBeside && isGivenToPart(host, field)) || !filterCounts(host, field)) return []
    const value = askedValue(form.filterdata[field], input)
    // Where nothing was ever given, the query has defaults of its own.
    return isBlank(value) && isBlank(params[field]) ? [] : [[field, isBlank(value) ? '' : value] as const]
  })
  return { ...params, ...Object.fromEntries(filters) }
}

/** The page begins to load: what scripts set as parameters from now on, they set after the filters, also for later queries. */
export const noteFilters = (host: Host): void => void withFilters(host, host.datapara)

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
  if (!entered.every(isOfList)) hosts.forEach((host) => askAgain(host))
}

const loading = /\bload(?:UserDef|Master)Data\w*\((?:\\?['"`]([\p{L}\p{N}_]+))?/gu

/** Somebody has set a filter: the queries that ask for it follow, unless the scripts of the page say when they load. */
export function followInQueries({ form }: Host, name: string): void {
  const hosts = withParts(form) as Host[]
  const asksFor = ({ QueryParams }: DataSetEntry) => QueryParams?.includes(name) ?? false
  if (!hosts.some(({ dsconfig }) => dsconfig.some(asksFor))) return
  const loaded = hosts.flatMap(({ controls }) =>
    Array.from(JSON.stringify(controls).matchAll(loading), ([, code]) => code),
  )
  // A script may load whatever it finds.
  if (loaded.includes(undefined)) return
  for (const host of hosts) askAgain(host, (query) => asksFor(query) && !loaded.includes(query.DsCode))
}

function askAgain(host: Host, isMeant: (query: DataSetEntry) => boolean = () => true): void {
  for (const query of host.dsconfig) {
    const { DsCode: code, DataType } = query
    if (!isMeant(query) || !isAskedByItself(host, host.filterpara[code])) continue
    if (DataType === 'userdef') void host.loadUserDefData(code)
    // It would fill fields beside what somebody has entered.
    if (DataType === 'datamaster' && !wouldLose(host.form)) void host.loadMasterData(code)
  }
}
