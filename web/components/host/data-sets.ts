import { isBlank } from '@common/blank'
import { isOn } from '@common/design'
import { say } from '@common/sentence'
import {
  loadAjaxData1,
  loadData,
  loadQuery,
  tellFault,
  untimed,
  withWindow,
  type Question,
} from '@/lib/actions/data-sets'
import type { DataRules } from '@/lib/actions/host'
import { provenWindow } from '@/lib/actions/row-window'
import { getStr } from '@/lib/format/text'
import type { LoginInfo } from '@/lib/login-info'
import { toast } from '@/lib/messages'
import { failureText } from '@/lib/request/failure'
import type { Script } from '@/lib/scripts/compile'
import { askUser, takeUser } from '@/lib/session'
import { tellFailure } from '@/lib/tell-failure'
import { leaveEntries } from './data-set-pages'
import type { Host, HostFeature, Row } from './host'
import { headInputsOf } from './parts'
import { withFilters } from './query-filters'
import { isHeadChanged } from './record/changes'
import { defaultOf } from './record/defaults'
import { headValues } from './record/read'
import { beginEntry, hasEntry } from './record/written'
import { isOfRecord, querySource, recordNames } from './record-names'

type OnData = (data?: unknown) => void

/**
 * Data sets that fill `remotedata` or the record, and the macros of default values. The loaders end with their answer,
 * whatever it is, and tell what failed themselves.
 */
export interface DataSets {
  dataRules: DataRules
  loadAjaxData(code: string, parameters?: unknown, onData?: OnData): Promise<void>
  loadUserDefData(code: string, parameters?: unknown, onData?: OnData): Promise<void>
  loadMasterData(code: string, parameters?: unknown, onData?: OnData): Promise<void>
  loadScriptData(code: string, parameters?: unknown, onData?: OnData): Promise<void>
  /** The text with its "@@" macros replaced. */
  transLateValue<Value>(value: Value): Value | string
  getPrecision(name: string): number
  loadLoginInfo(onLoaded?: () => void): void

  /** The scripts of "script" data sets, by "script_" and their code. */
  [script: `script_${string}`]: Script | undefined
}

/** In this order, because texts may hold several and only the first occurrence of each is replaced. */
export const macros: readonly (readonly [string, keyof LoginInfo])[] = [
  ['@@loginyear', 'loginYear'],
  ['@@loginmonth', 'loginMonth'],
  ['@@year', 'year'],
  ['@@month', 'month'],
  ['@@day', 'day'],
  ['@@curdate', 'curDate'],
  ['@@date', 'loginDate'],
  ['@@maker', 'loginName'],
  ['@@opercode', 'loginCode'],
  ['@@corpcode', 'corpCode'],
  ['@@corpname', 'corpName'],
  ['@@depcode', 'depCode'],
  ['@@depname', 'depName'],
  ['@@poscode', 'posCode'],
  ['@@posname', 'posName'],
  ['@@corpid', 'corpId'],
  ['@@depid', 'depId'],
  ['@@ip', 'ip'],
]

export interface DataSetOptions extends Omit<
  DataRules,
  'faults' | 'underWay' | 'sourceOf' | 'withFilters' | 'leaveRows'
> {
  /** Macros that stay as they are. */
  unknownMacros?: readonly string[]
  /** A script that is given no parameters runs with those of the last time. */
  scriptsRemember?: boolean
}

export const dataSets =
  (options: DataSetOptions = {}): HostFeature<DataSets> =>
  (host) =>
    dataSetsOf(host, options)

const dataSetsOf = (
  host: Host,
  { unknownMacros = [], scriptsRemember, ...dataRules }: DataSetOptions,
): DataSets => ({
  dataRules: {
    ...dataRules,
    faults: new Set(),
    underWay: new Set(),
    sourceOf: (code) => querySource(recordNames(host), code),
    withFilters: (params) => withFilters(host, params),
    leaveRows: (code, isTimed) => leaveEntries(host, code, isTimed),
  },

  loadAjaxData: (code, parameters, onData) => loadAjaxData1(host, code, parameters, onData),

  loadUserDefData: (code, parameters, onData) =>
    loadQuery(host, code, parameters, { fail: tellIn(host, code), onData }),

  loadMasterData(code, parameters, onData) {
    const takeRow = masterTaker(host)
    return loadQuery(host, code, parameters, {
      keep: (rows) => takeRow((rows as Row[])[0] ?? {}),
      fail: tellIn(host, code),
      onData: onData && (() => onData()),
    })
  },

  async loadScriptData(code, parameters, onData) {
    const script = host[`script_${code}`]
    if (!script) {
      const text = 'javascript函数请求定义不存在'
      console.error(text, code)
      return toast.warning(text)
    }
    // It may answer nothing, because it has stored its data itself.
    const foundIn = (data: unknown) => (data === undefined ? {} : { data })
    await loadData(host, code, parameters ?? (scriptsRemember && untimed(host.filterpara[code])) ?? {}, {
      windowOf: provenWindow,
      // Scripts may read the filters by themselves.
      sent: (given) => ({ given, filters: host.form.filterdata }),
      find(question) {
        const answer = script.call(host, withWindow(question))
        return answer instanceof Promise ? answer.then(foundIn) : foundIn(answer)
      },
      fail(error, question) {
        console.error(code, error)
        const text = say`数据集[${code}]脚本执行错误:${failureText(error)}`
        tellFault(host, code, () => toast.warning(text), { error, question })
        onData?.()
      },
      onData,
    })
  },

  transLateValue(value) {
    if (!value || getStr(value) === '') return value
    const { loginInfo } = host.form
    return macros.reduce(
      (text, [macro, name]) =>
        unknownMacros.includes(macro) ? text : text.replace(macro, () => loginInfo[name] ?? ''),
      String(value),
    )
  },

  getPrecision(name) {
    return Number(host.precisionData.find(({ cname }) => cname === name)?.iprecision ?? 0)
  },

  loadLoginInfo(onLoaded) {
    const { corpId, depId, ip } = host.loginInfo
    const fresh = { loginInfo: { ...host.loginInfo }, storetype: host.storetype }
    askUser()
      .then((reply) => {
        if (!takeUser(fresh, reply)) return
        Object.assign(host.loginInfo, fresh.loginInfo, { corpId, depId, ip })
        host.storetype = fresh.storetype
      })
      .catch(tell)
      .finally(onLoaded)
  },
})

/**
 * To be called with the question. The function that it gives puts a row's values beside the record, and fills the head
 * fields of the same names that nobody has touched meanwhile. What is stored stands: it is filled only for whoever has
 * asked while changing it. The record's key and all rows stay as they are.
 */
function masterTaker(host: Host): (row: Row) => void {
  const { record: asked, vostate } = host
  const isEmptyPage = vostate === 'browse' && !asked.data.keyid
  const isStored = vostate === 'browse' && Boolean(asked.data.keyid)
  const entry = beginEntry(asked.data)
  // It follows from no entry.
  const isUntouched = (name: string) => entry.mayWrite(name, '')

  /** Fields of no model are entered, too. What an input begins with is no entry. */
  const isEntered = (name: string) =>
    (host.record === asked ? !isUntouched(name) : hasEntry(host.data, name)) &&
    headInputsOf(host).some(
      (input) => input.field === name && !isOn(input.isfilter) && host.data[name] !== defaultOf(host, input),
    )

  return (row) => {
    const record = recordNames(host)
    const others = Object.entries(row).filter(
      ([name]) => !isOfRecord(record, name) && !(name in host.bodyitems) && !isEntered(name),
    )
    Object.assign(host.data, Object.fromEntries(others))

    if (isStored) return
    // On an empty page the question is that of the new record which is begun there.
    const { data, headbefore } = isEmptyPage && !host.data.keyid ? host.record : asked
    const isOpen = (field: string) => (data === asked.data ? isUntouched(field) : isBlank(data[field]))
    const { headitems } = host
    const items = Object.entries(headitems).filter(([field]) => field in row && isOpen(field))
    const values = headValues(Object.fromEntries(items), row)
    const isNew = host.vostate === 'add' && !isHeadChanged(headitems, data, headbefore)
    Object.assign(data, values)
    // Nobody has entered it.
    if (isNew) Object.assign(headbefore, values)
  }
}

/** These loaders answer by callback, so nobody else could tell what failed. */
function tell(error: unknown): void {
  console.error(error)
  tellFailure(error)
}

const tellIn = (host: Host, code: string) => (error: unknown, question: Question) =>
  tellFault(host, code, () => tell(error), { error, question })
