import { onScopeDispose } from 'vue'
import { isOn, type ControlDescriptor } from '@common/design'
import { sourceOf } from '../bodies'
import type { Host, Row } from '../host'
import { definitionsOf, type Definition } from '../load/data-sets'
import { parametersOf } from './data-sets'
import { firstPage } from './first-lists'
import type { PortalWalks } from './walks'

/** Loads the data sets again and again that their widgets ask it for, until the host goes. */
export function startRefreshing(host: Host & PortalWalks): void {
  for (const [name, seconds] of periods(host)) {
    const refresh = refreshOf(host, name)
    if (!refresh) continue
    const timer = setInterval(refresh, seconds * 1000)
    host.scope.run(() => onScopeDispose(() => clearInterval(timer)))
  }
}

/** Seconds by data set. What a grid says counts before the widgets, and the first widget before the others. */
function periods({ dataControls, chartControls, tableControls, bodyitems }: Host & PortalWalks) {
  const found = new Map<string, number>()
  const nameOf = (code: string) => (code.toLowerCase() in bodyitems ? code.toLowerCase() : code)
  const add = (code: unknown, { options }: ControlDescriptor, replaces: boolean) => {
    const seconds = Number(options?.seconds)
    if (typeof code !== 'string' || !code || !isOn(options?.autorefresh) || !(seconds > 0)) return
    if (replaces || !found.has(nameOf(code))) found.set(nameOf(code), seconds)
  }
  for (const widget of [...dataControls, ...chartControls]) add(widget.options?.datasource, widget, false)
  for (const table of tableControls) add(table.datasource, table, true)
  return found
}

function refreshOf(host: Host, name: string): (() => unknown) | undefined {
  const definitions = definitionsOf(host)
  const isList = ({ DataType, bodyitems }: Definition) =>
    DataType === 'datalist' && bodyitems?.[0]?.name.toLowerCase() === name
  const definition = definitions.find(({ DsCode }) => DsCode === name) ?? definitions.find(isList)
  try {
    return definition && refreshes[definition.DataType]?.(host, name, definition)
  } catch (error) {
    // Its user has read that when the data set was built.
    console.error(name, error)
    return undefined
  }
}

/** By the kind of a data set: what each tick does. */
const refreshes: Partial<
  Record<string, (host: Host, name: string, definition: Definition) => (() => unknown) | undefined>
> = {
  datalist(host, name) {
    const grid = host.gridControls.find((control) => sourceOf(control) === name.toLowerCase())
    return grid && (() => host.loadListData(grid.name, { sys_auto: '1', ...firstPage(grid) }))
  },

  /** With what it was asked for last, a filter for instance. */
  userdef: (host, name) => () =>
    host.loadUserDefData(name, { ...(host.filterpara[name] ?? host.datapara), sys_auto: '1' }),

  script(host, name, definition) {
    const parameters = marked(parametersOf(host, definition))
    return () => host.loadScriptData(name, parameters)
  },

  ajax(host, name, definition) {
    const parameters = marked(parametersOf(host, definition))
    return () => host.loadAjaxData(name, parameters)
  },

  datamaster(host, name) {
    const parameters = marked(host.datapara)
    return () => host.loadMasterData(name, parameters)
  },
}

/** The mark stays on a record that others load with too. */
function marked(parameters: unknown): unknown {
  if (typeof parameters === 'object' && parameters) (parameters as Row).sys_auto = '1'
  return parameters
}
