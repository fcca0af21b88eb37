import { isOn } from '@common/design'
import { holdsNumbers } from '@common/fields/source-types'
import { say } from '@common/sentence'
import type { DataSetEntry, FormNames } from '@common/wire/form'
import { alertBox } from '@/lib/messages'
import { failureText } from '@/lib/request/failure'
import { untilAnswered } from '@/lib/data-facts'
import { dataSetEvent } from '../events'
import type { BodyItem, Host, HeadItem, Row } from '../host'
import { noteFilters } from '../query-filters'
import { isOfRecord, isQuery, listSource, nameLists, querySource, recordNames } from '../record-names'
import { nameCodes, nameFilters } from '../row-words'
import { addScripts } from '../scripts'
import { readStored } from './stored'

/** A data set as the server describes it; which members it has depends on its kind. */
export interface Definition extends DataSetEntry {
  Items?: Record<string, unknown>
  bodyitems?: BodyDefinition[]
  NotAutoLoad?: unknown
  TargetCode?: string
  AutoCode?: unknown
  KeyField?: string
  ReferType?: string
  AjaxPara?: unknown
  AjaxMethod?: string
  AjaxUrl?: string
  AjaxUrl1?: string
  ReqType?: string
  Script?: string
  ReturnType?: string
  filteritems?: Row[]
  names?: FormNames
}

interface BodyDefinition {
  name: string
  identity?: string
  item?: Record<string, BodyItem>
  bempty?: string
  cdes?: string
  fields?: unknown
  precisionitem?: Record<string, BodyItem>
}

/** Prepares the host for a data set of one kind. What it gives loads the data set for the first time. */
export type Build = (host: Host, definition: Definition) => (() => unknown) | undefined

/** Those of forms. */
export const builders = {
  datamodel(host, { DsCode: dscode, TargetCode = '', AutoCode, KeyField, Items = {}, bodyitems = [] }) {
    host.voucherinfo.voucherno = TargetCode
    host.voucherinfo.autocode = isOn(AutoCode)
    if (KeyField) host.voucherinfo.keyfield = KeyField
    for (const [field, item] of Object.entries(Items)) addHeadField(host, field, item)
    for (const { name, item: items = {}, bempty, cdes: desc } of bodyitems) {
      host.voucherinfo.bodys.push(name)
      host.data[name] = []
      host.bodyitems[name] = { type: 'datamodel', dscode, items, bempty, desc }
    }
    return undefined
  },

  datalist: (host, definition) => addLists(host, definition),
  refer: (host, definition) => addLists(host, definition),

  ajax: (host, definition) => addRequest(host, definition, storedParameters(host, definition)),

  filter(host, { Items = {}, filteritems = [] }) {
    Object.assign(host.filterdata, Items)
    host.filterinfo.push(...filteritems)
    return undefined
  },

  script(host, definition) {
    const { DsCode: code } = definition
    addScripts(host, [dataSetEvent], definition)
    addQuery(host, definition)
    return () => host.loadScriptData(code, { ...storedParameters(host, definition) })
  },

  userdef(host, definition) {
    const { DsCode: code } = definition
    host.userdefinfo[code] = { params: {} }
    addQuery(host, definition)
    return () => host.loadUserDefData(code, host.datapara)
  },

  datamaster(host, definition) {
    const { DsCode: code } = definition
    host.userdefinfo[code] = { params: {} }
    if (!isOfRecord(recordNames(host), code)) host.data[code] = emptyData(definition)
    return () => host.loadMasterData(code, host.datapara)
  },
} satisfies Record<string, Build>

/** The lists of a data set. Their rows stand in the record, on some pages beside it. */
export function addLists(host: Host, definition: Definition, rows: Row = host.data): undefined {
  const { DataType, DsCode: dscode, Items: fields, ReferType: refertype = '', bodyitems = [] } = definition
  const { names, single, times, secret } = definition
  const kind =
    DataType === 'refer' ? ({ type: 'refer', refertype } as const) : { type: 'datalist' as const, fields }
  for (const { name, identity, item: items = {}, fields: items1, precisionitem } of bodyitems) {
    const list = listKey(host, name)
    rows[list] = untilAnswered([])
    const own = { identity, items, items1, precisionitems: precisionitem }
    host.bodyitems[list] = { ...kind, dscode, ...own, names, single, times, secret }
  }
}

export function addRequest(host: Host, definition: Definition, params: unknown): () => unknown {
  const { DsCode: name, AjaxMethod: method = '', AjaxUrl: url = '' } = definition
  const { AjaxUrl1: url1, ReqType: reqtype, Script: script } = definition
  host.ajaxinfo[name] = { name, params, method, url, url1, reqtype, script }
  addQuery(host, definition)
  return () => host.loadAjaxData(name, params)
}

/** Builds the record, then the data sets, which leave it its names. What it gives starts those that load by themselves. */
export function buildDataSets(host: Host, kinds: Partial<Record<string, Build>> = builders): () => void {
  const definitions = definitionsOf(host)
  const isModel = ({ DataType }: Definition) => DataType === 'datamodel'
  // A form has one record: a second model would send it into another table.
  const model = definitions.filter(isModel).slice(0, 1)
  const loads = [...model, ...definitions.filter((one) => !isModel(one))].flatMap((definition) => {
    const load = guarded(definition, () => kinds[definition.DataType]?.(host, definition))
    return load && !waits(definition) ? { definition, load } : []
  })
  const lists = definitions.flatMap(({ DataType, bodyitems = [] }) =>
    ['datalist', 'refer'].includes(DataType)
      ? bodyitems.map(({ name, item = {} }) => ({ name, fields: Object.keys(item) }))
      : [],
  )
  const queries = definitions.flatMap(({ DataType, DsCode: name }) => (isQuery(DataType) ? [{ name }] : []))
  nameLists(host.controls.list, recordNames(host), [...lists, ...queries])
  nameCodes(host)
  nameFilters(host)
  return () => {
    noteFilters(host)
    for (const { definition, load } of loads) guarded(definition, load)
  }
}

/** The rest of the form works without a data set that is defined wrongly. */
function guarded<Result>(definition: Definition, work: () => Result): Result | undefined {
  try {
    return work()
  } catch (error) {
    console.error(definition, error)
    void alertBox(say`数据集[${definition.DsCode}]定义错误:${failureText(error)}`)
    return undefined
  }
}

/** The data sources of the lists that are only loaded when somebody asks for them. */
export function waitingLists(host: Host): Set<string> {
  const waiting = definitionsOf(host).filter((one) => one.DataType === 'datalist' && waits(one))
  return new Set(waiting.flatMap(({ bodyitems = [] }) => bodyitems.map(({ name }) => listKey(host, name))))
}

/** Controls write the names of lists in either case. */
const listKey = (host: Host, name: string) => listSource(recordNames(host), name.toLowerCase())

/** What servers leave empty is left out. */
export function definitionsOf({ dsconfig }: Host): Definition[] {
  return dsconfig.map((definition) => {
    const filled = Object.entries(definition).filter(([, value]) => value !== null)
    return Object.fromEntries(filled) as Definition
  })
}

/** The members by which hosts load what is no list, by its kind. */
const loaders = {
  userdef: 'loadUserDefData',
  datamaster: 'loadMasterData',
  ajax: 'loadAjaxData',
  script: 'loadScriptData',
} as const

export const loaderOf = ({ DataType }: DataSetEntry) =>
  (loaders as Partial<Record<string, (typeof loaders)[keyof typeof loaders]>>)[DataType]

export const waits = ({ NotAutoLoad }: Definition) => isOn(NotAutoLoad)

/** Whether scripts run for data sets that load by themselves. */
export const hasFirstScripts = (host: Host): boolean =>
  definitionsOf(host).some((definition) => Boolean(definition.Script?.trim()) && !waits(definition))

/** Scripts find its data by its code, controls also by the name that they know it by. */
function addQuery(host: Host, definition: Definition): void {
  const { DsCode: code } = definition
  host.remotedata[code] = emptyData(definition)
  const source = querySource(recordNames(host), code)
  if (source === code) return
  Object.defineProperty(host.remotedata, source, {
    configurable: true,
    get(this: Row) {
      return this[code]
    },
  })
}

export const emptyData = ({ ReturnType }: Definition) => untilAnswered(ReturnType === 'object' ? {} : [])

function storedParameters(host: Host, { DsCode, AjaxPara }: Definition): Row {
  return readStored<Row>(say`数据集[${DsCode}]参数`, AjaxPara, host.datapara)
}

function addHeadField(host: Host, field: string, item: unknown): void {
  if (Array.isArray(item)) {
    host.data[field] = item
    return
  }
  const headItem = item as HeadItem
  host.headitems[field] = headItem
  if (headItem.type !== 'string') host.data[field] = []
  else host.data[field] = holdsNumbers(headItem) ? undefined : ''
}
