import { isOn } from '@common/design'
import { holdsNumbers } from '@common/fields/source-types'
import { say } from '@common/sentence'
import type { DataSetEntry, FormNames } from '@common/wire/form'
import type { AjaxDataSet } from '@/lib/actions/host'
import { alertBox } from '@/lib/messages'
import { failureText } from '@/lib/request/failure'
import { untilAnswered } from '@/lib/data-facts'
import { dataSetEvent } from '../events'
import type { BodyItem, Host, HeadItem, Row, RowSource } from '../host'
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
  datamodel(host, definition) {
    const { TargetCode = '', AutoCode, KeyField, Items = {}, bodyitems = [] } = definition
    host.voucherinfo.voucherno = TargetCode
    host.voucherinfo.autocode = isOn(AutoCode)
    if (KeyField) host.voucherinfo.keyfield = KeyField
    for (const [field, item] of Object.entries(Items)) addHeadField(host, field, item)
    for (const body of bodyitems) {
      host.voucherinfo.bodys.push(body.name)
      const { bempty, cdes } = body
      addRows(host, definition, body, {
        type: 'datamodel',
        precisionitems: {},
        ...(bempty !== undefined && { bempty }),
        ...(cdes !== undefined && { desc: cdes }),
      })
    }
    return undefined
  },

  datalist(host, definition) {
    for (const body of definition.bodyitems ?? []) {
      addRows(host, definition, body, {
        type: 'datalist',
        items1: body.fields,
        fields: definition.Items,
        precisionitems: body.precisionitem ?? {},
        names: definition.names,
        ...(definition.single && { single: definition.single }),
        ...(definition.times && { times: definition.times }),
      })
    }
    return undefined
  },

  refer(host, definition) {
    const { ReferType = '', bodyitems = [], names, single, times } = definition
    for (const body of bodyitems) {
      addRows(host, definition, body, {
        type: 'refer',
        refertype: ReferType,
        names,
        ...(single && { single }),
        ...(times && { times }),
        ...(body.fields !== undefined && { items1: body.fields }),
      })
    }
    return undefined
  },

  ajax(host, definition) {
    const { DsCode: name } = definition
    const params = storedParameters(host, definition)
    host.ajaxinfo[name] = ajaxDataSet(definition, params)
    addQuery(host, definition)
    return () => host.loadAjaxData(name, params)
  },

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

export function ajaxDataSet(
  { DsCode: name, AjaxMethod = '', AjaxUrl = '', AjaxUrl1, ReqType, Script }: Definition,
  params: unknown,
): AjaxDataSet {
  return {
    name,
    params,
    method: AjaxMethod,
    url: AjaxUrl,
    ...(AjaxUrl1 && { url1: AjaxUrl1 }),
    ...(ReqType && { reqtype: ReqType }),
    ...(Script && { script: Script }),
  }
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

/** The lists that are only loaded when somebody asks for them, by data set and data source. */
export function waitingLists(host: Host): Set<string> {
  const lists = definitionsOf(host).filter(
    (definition) => definition.DataType === 'datalist' && waits(definition),
  )
  const record = recordNames(host)
  return new Set(
    lists.flatMap(({ DsCode, bodyitems }) => [DsCode, listSource(record, bodyitems?.[0]?.name ?? DsCode)]),
  )
}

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

function addRows(
  host: Host,
  { DsCode }: Definition,
  { name, identity, item }: BodyDefinition,
  source: Omit<RowSource, 'items' | 'dscode' | 'identity'>,
): void {
  const isList = source.type !== 'datamodel'
  const key = isList ? listSource(recordNames(host), name) : name
  host.data[key] = isList ? untilAnswered([]) : []
  host.bodyitems[key] = { items: item ?? {}, dscode: DsCode, ...(identity && { identity }), ...source }
}
