import { compileScript } from '@/lib/scripts/compile'
import { dataSetEvent } from '../events'
import type { Host } from '../host'
import { addLists, addRequest, builders, emptyData, type Build, type Definition } from '../load/data-sets'
import { readEachDay } from '../of-the-day'
import { addScripts } from '../scripts'

/** What the data sets of portal pages and parts do otherwise than those of forms. */
export interface PortalDataSets {
  /** Where lists have their empty rows before the first load. */
  emptyRows: 'data' | 'remotedata'
  /** Whether the data sets of the kind "filter" give filter values. */
  takesFilters: boolean
}

export function portalBuilders({ emptyRows }: PortalDataSets): Partial<Record<string, Build>> {
  return {
    datalist: (host, definition) => addLists(host, definition, host[emptyRows]),
    ajax: (host, definition) => addRequest(host, definition, computedParameters(host, definition)),

    script(host, definition) {
      const { DsCode: code } = definition
      // Those who load it read its data at once.
      addScripts(host, [{ ...dataSetEvent, async: false }], definition)
      host.remotedata[code] = emptyData(definition)
      return () => host.loadScriptData(code, computedParameters(host, definition))
    },

    userdef: builders.userdef,

    datamaster(host, definition) {
      const { DsCode: code } = definition
      host.userdefinfo[code] = { params: {} }
      host.remotedata[code] = emptyData(definition)
      return () => host.loadMasterData(code, host.datapara)
    },
  }
}

/** The parameters of an ajax or script data set: what its expression gives, else those of the page. */
export function computedParameters(host: Host, { DsCode, AjaxPara }: Definition): unknown {
  const expression = typeof AjaxPara === 'string' ? AjaxPara.trim().replace(/;$/, '') : ''
  if (!expression) return host.datapara
  const fail = (error: unknown) => {
    throw error
  }
  const read = compileScript({
    owner: host.controls.form.title || host.formid,
    name: `${DsCode} AjaxPara`,
    params: ['mypara'],
    body: `return (${expression}\n)`,
    host,
    onCompileError: fail,
    onError: fail,
  })
  return readEachDay(host, () => read?.(host.datapara))
}
