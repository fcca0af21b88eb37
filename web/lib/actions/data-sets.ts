import { reactive } from 'vue'
import { addressPart } from '@common/address-part'
import { fileAddress } from '@common/addresses'
import { asText } from '@common/heard'
import type { Params } from '@common/operations'
import { parseRecord } from '@common/record-text'
import { isRefused, type OpReply } from '@common/reply'
import { say } from '@common/sentence'
import { alertBox, toast } from '../messages'
import { failureText, TransportError } from '../request/failure'
import { accepted, callOperation } from '../request/operation'
import { getRemotData } from '../request/script-forms'
import { answered, untilAnswered } from '../data-facts'
import { knownOf } from '../identity'
import { latestByName, type NamedRun } from '../request/latest-by-name'
import { asLoad } from '../request/tracking'
import { compileScript } from '../scripts/compile'
import { server } from '../server'
import type { AjaxDataSet, DataHost, DataRules } from './host'
import {
  gridsOn,
  keepShown,
  needsOtherRows,
  nextWindow,
  provenWindow,
  showNone,
  type RowWindow,
} from './row-window'
import { callWebApi } from './table'

/** What a load has brought: nothing after a refusal, which its user has read, and no `data` where these stay as they are. */
type Found = { data?: unknown } | undefined

/** How data sets of one kind are loaded. */
interface Load {
  /** The rows that are wanted, where grids page them. */
  windowOf?: typeof nextWindow | undefined
  /** What decides the answer, where that is more than the parameters. */
  sent?: ((params: unknown) => unknown) | undefined
  find(question: Question): Found | Promise<Found>
  /** Takes data that don't go into `remotedata`. */
  keep?: (data: unknown) => void
  fail(error: unknown, question: Question): unknown
  /** Somebody waits for this very answer, and gets it also when there is a newer one. */
  onData?: ((data?: unknown) => unknown) | undefined
}

/** The way of all data sets but lists: from their question to the page, or to whoever waits for them. */
export async function loadData(host: DataHost, code: string, params: unknown, load: Load): Promise<void> {
  const { windowOf, sent, find, keep, fail, onData } = load
  const leaving = host.dataRules?.leaveRows?.(code, isTimed(params))
  if (leaving && !(await leaving)) return
  const question = { ...ask(host, code, params, windowOf, sent?.(params)), isAwaited: Boolean(onData) }
  let found: Found
  try {
    const answer = find(question)
    // What is there at once can be read at once.
    found = answer instanceof Promise ? await whileWaiting(host, code, question, answer) : answer
    if (found && !question.isStale()) {
      const hasData = 'data' in found
      if (hasData && windowOf && needsOtherRows(host, code, question.window, found.data))
        return await loadData(host, code, host.filterpara[code], load)
      question.take()
      if (keep) keep(found.data)
      else if (hasData) host.remotedata[code] = answered(found.data)
    }
  } catch (error) {
    return void fail(error, question)
  } finally {
    question.end()
  }
  if (found) onData?.(found.data)
}

/** Asks for a data set at its address, has its script make data of the reply and hands them on. */
export async function loadAjaxData1(
  host: DataHost,
  code: string,
  params?: unknown,
  onData?: (data: unknown) => void,
): Promise<void> {
  const dataSet = host.ajaxinfo[code]
  if (!dataSet) {
    const text = 'ajax数据请求定义不存在'
    console.error(text, code)
    return toast.warning(text)
  }
  let hasAnswered = false
  await loadData(host, code, params ?? untimed(dataSet.params), {
    windowOf: dataSet.reqtype ? undefined : provenWindow,
    async find(question) {
      if (!dataSet.url && !dataSet.reqtype) return undefined
      hasAnswered = false
      const received = await askAddress(dataSet, withWindow(question))
      hasAnswered = true
      return dataOf(host, dataSet, received, question)
    },
    fail(error, question) {
      // The request has written it to the log. Screens that refresh themselves would fill up with messages.
      if (!hasAnswered) return tellFault(host, code, () => undefined, { question })
      console.error(code, dataSet.url, error)
      const text = asText(say`ajax调用错误:${failureText(error)}`)
      tellFault(host, code, () => tellRefusal(host, text), { question })
    },
    onData,
  })
}

export function askAddress(dataSet: AjaxDataSet, question: unknown): Promise<unknown> {
  return new Promise((resolve, reject) => {
    asLoad(() => {
      if (dataSet.reqtype) callWebApi(question, resolve, reject)
      else getRemotData(addressOf(dataSet), dataSet.method, question as Params, resolve, reject)
    })
  })
}

function addressOf({ url, url1 }: AjaxDataSet): string {
  const { edition } = server()
  const address = (edition === 'core' && url1) || url
  return address.includes('/')
    ? address
    : fileAddress(edition, 'sysrun_getjson', 'mcode=' + addressPart(address))
}

/** What the data set's script makes of a reply; nothing after a refusal, which the user reads. */
export async function dataOf(
  host: DataHost,
  dataSet: AjaxDataSet,
  received: unknown,
  question?: Question,
): Promise<{ data: unknown } | undefined> {
  const reply = parseRecord(received)
  if (!isRefused(reply)) return { data: parseRecord(await convert(host, dataSet, reply)) }
  const { msg: text, nosession } = reply as OpReply
  console.error(text)
  // Whose session has ended is asked to sign in again.
  if (!nosession) tellFault(host, dataSet.name, () => toast.warning(text), { question })
  return undefined
}

/** Without a script the reply is the data. */
function convert(host: DataHost, { name, script }: AjaxDataSet, reply: unknown): unknown {
  if (!script?.trim()) return reply
  const fail = (error: unknown) => {
    throw error
  }
  const source = { owner: host.formid, name, params: ['obj'], body: script, host }
  return compileScript({ ...source, onCompileError: fail, onError: fail })?.(reply)
}

/** Loads a data set that a designer has written as a query, with the parameters of its last load where none are given. */
export const loadQuery = (
  host: DataHost,
  code: string,
  params: unknown,
  load: Pick<Load, 'keep' | 'fail' | 'onData'>,
): Promise<void> =>
  loadData(host, code, params ?? untimed(host.filterpara[code]) ?? {}, {
    windowOf: nextWindow,
    sent: host.dataRules?.withFilters,
    async find(question) {
      const rows = await userDefRows(host, code, question, load.keep ? {} : host.dataRules)
      // Whoever waits for them may change them on the page.
      return rows && { data: reactive(rows) }
    },
    ...load,
  })

/** The same for scripts, which get the rows; nothing after a refusal, which the user reads. */
export async function loadUserDefDataAnsyc(host: DataHost, code: string, params?: unknown): Promise<unknown> {
  let rows: unknown
  await loadQuery(host, code, params, {
    fail(error) {
      throw error
    },
    onData: (data) => (rows = data),
  })
  return rows
}

const queryOperation = 'sysrun_userdefdata'

function queryOf(
  host: DataHost,
  code: string,
  { params, window }: Pick<Question, 'params'> & Partial<Question>,
) {
  const sent = host.dataRules?.withFilters?.(params) ?? params
  return { formid: host.formid, dscode: code, params: JSON.stringify(sent), ...window }
}

/** What the server has now in place of the rows that are here. */
export async function storedRows(host: DataHost, code: string, timeout: number): Promise<unknown> {
  const question = { params: host.filterpara[code] ?? {}, window: nextWindow(host, code, true) }
  return accepted(await callOperation(queryOperation, queryOf(host, code, question), { timeout })).result
}

/** The rows that the server finds; nothing after a refusal, which the user reads. */
export async function userDefRows(
  host: DataHost,
  code: string,
  question: Pick<Question, 'params'> & Partial<Question>,
  { tellsTimers, refusal = '' }: Pick<DataRules, 'tellsTimers' | 'refusal'> = {},
): Promise<object | undefined> {
  const isTold = tellsTimers && isTimed(question.params)
  const query = { ...queryOf(host, code, question), ...(isTold && { sys_auto: '1' }) }
  const reply = await asLoad(() => callOperation(queryOperation, query, ...timedCall(question.params)))
  if (!isRefused(reply)) return (reply.result || []) as object
  // Whose session has ended is asked to sign in again.
  if (!reply.nosession) {
    tellFault(host, code, () => tellRefusal(host, refusal + (reply.msg ?? '')), { question })
  }
  return undefined
}

/** One load of a data set. */
export interface Question extends NamedRun {
  params: unknown
  /** The rows that are wanted, where grids page them. */
  window: RowWindow | undefined
  /** A script waits for this very answer, also when there is a newer one: the price of one line, say. */
  isAwaited?: boolean
}

/** The parameters for who finds the rows by them alone. */
export function withWindow({ params, window }: Pick<Question, 'params' | 'window'>): unknown {
  return window && typeof (params ?? {}) === 'object' ? { ...window, ...(params as object | null) } : params
}

const loadsOf = knownOf((host: DataHost) => latestByName(host.dataRules))

/** Begins a load of a data set. The host remembers the parameters for the next one. */
function ask(
  host: DataHost,
  code: string,
  params: unknown,
  windowOf: Load['windowOf'],
  sent: unknown = params,
): Question {
  host.filterpara[code] = params
  const text = questionText(sent)
  const window = windowOf?.(host, code, isTimed(params))
  const page = window && JSON.stringify(window)
  const run = loadsOf(host).start(code, { question: text, page, isTimed: isTimed(params) })
  function take(): boolean {
    const isShown = run.take()
    // Timers may ask for another span of time: the same rows to whoever reads them.
    if (isShown && !isTimed(params)) for (const grid of gridsOn(host, code)) grid.narrowing = text
    return isShown
  }
  const end = () => {
    run.end()
    if (!loadsOf(host).isOpen(code)) keepShown(host, code)
  }
  return { ...run, take, params, window, end }
}

/** A timer asks the same as a user. Scripts may hand over what has no text. */
function questionText(sent: unknown): string | undefined {
  try {
    return JSON.stringify(sent, (name, value: unknown) => (name === 'sys_auto' ? undefined : value))
  } catch {
    return undefined
  }
}

/** After a failed load: data that answer another question would pass for the answer to this one. */
function dropOtherAnswer(host: DataHost, code: string): void {
  const data = host.remotedata[code]
  if (typeof data !== 'object' || !data || !loadsOf(host).dropsOther(code)) return
  host.remotedata[code] = untilAnswered(Array.isArray(data) ? [] : {})
  showNone(host, code)
}

/** Its grids show that they wait for the answer, but for one that nobody has asked for. */
async function whileWaiting<Answer>(
  host: DataHost,
  code: string,
  { params, isLatest }: Question,
  answer: Promise<Answer>,
): Promise<Answer> {
  const setLoading = (loading: string) => {
    for (const grid of gridsOn(host, code)) grid.loading = loading
  }
  if (!isTimed(params)) setLoading('1')
  try {
    return await answer
  } finally {
    if (isLatest()) setLoading('0')
  }
}

interface Failed {
  error?: unknown
  question?: Partial<Question> | undefined
}

/**
 * Tells what failed, but not each time that a timer fails, and nobody whose page has gone. Once there is a newer question,
 * only a script can still miss the answer.
 */
export function tellFault(
  host: DataHost,
  code: string,
  tell: () => void,
  { error, question }: Failed = {},
): void {
  if (host.scope?.active === false) return
  const isQuiet = host.dataRules?.showsFaults && error instanceof TransportError
  if (question?.isStale?.()) {
    if (question.isAwaited && !isQuiet && !isTimed(question.params)) tell()
    return
  }
  loadsOf(host).tellFault(code, isTimed(host.filterpara[code]), isQuiet ? () => undefined : tell)
  dropOtherAnswer(host, code)
}

/** In a box, but not on a screen: nobody may be there to close it when all is well again. */
export function tellRefusal({ dataRules }: DataHost, text: string): void {
  if (dataRules?.showsFaults) toast.warning(text)
  else void alertBox(text)
}

/** How a timer asks: what it asks for is asked again soon, so without a server the questions would pile up. */
export const timedCall = (params: unknown) => (isTimed(params) ? [{ timeout: 120_000 }] : [])

/** The parameters of an earlier load, for one that no timer makes. */
export function untimed(params: unknown): unknown {
  if (isTimed(params)) delete (params as { sys_auto?: unknown }).sys_auto
  return params
}

/** Timers mark the parameters that they load with. */
export function isTimed(params: unknown): boolean {
  return String((params as { sys_auto?: unknown } | null | undefined)?.sys_auto ?? '') === '1'
}
