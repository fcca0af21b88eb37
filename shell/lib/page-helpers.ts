/*
 * Collects functions of the shell's modules in one object whose keys are the names that stored
 * call texts use, so renaming a key breaks those texts. Requests come in two forms over the same
 * askByName: one gives a promise of the reply, the other hands the reply to a callback. Loading
 * the module also adds a format method to every Date, so it has to be imported before a text that
 * uses it runs.
 */
import { v4 as uuid } from 'uuid'
import { device, type Params } from '@shell/device'
import * as dates from './dates'
import { calcDistance } from './distance'
import { decode, encode } from './encoding'
import { getLang, getLangData } from './language'
import { callParent, popForm, pushForm } from './open-forms'
import { askByName, baseurl, getServerType, getUserInfo, geturl, type Reply } from './server'
import { stored } from './storage'
import { clearTable, getDataInfo, getDataInfo1, saveDataInfo, sqllist } from './store'
import { toast } from './toast'

type OnReply = (reply: Reply) => void

const asking = (method: 'GET' | 'POST') => (operation: string, params?: Params) =>
  askByName(operation, params, method)

/** Without an answer nobody is called back. */
const withCallback = (method: 'GET' | 'POST') => async (operation: string, params: Params, onOk: OnReply) => {
  const reply = await askByName(operation, params, method)
  // A refusal by the server is an answer too: the callback gets it and has to look at bsuc itself.
  if (!(reply.data instanceof Error)) onOk(reply)
}

export const isIOS = (): boolean => Number(stored('ios')) === 1
/**
 * Only undefined becomes empty; null, 0 and false pass through.
 */
export const getStr = (value: unknown): unknown => (value === undefined ? '' : value)
export const guid = (): string => uuid()

export function copy(text: string): void {
  if (text)
    void device.phone.copy(text).then(
      () => toast.note('复制成功'),
      () => toast.failure('复制失败'),
    )
}

export function call(number: string): void {
  if (number) device.phone.dial(number)
}

/** What stored call texts find on their page, by these names. Our own pages import the modules. */
export const pageHelpers = {
  ...dates,
  baseurl,
  getServerType,
  geturl,
  get: withCallback('GET'),
  post: withCallback('POST'),
  getasync: asking('GET'),
  postasync: asking('POST'),
  encode,
  decode,
  getUserInfo,
  /** Kind "1" shows a tick, "2" a cross. */
  msg(text: string, kind?: string): void {
    // Any other kind, or none, gives a plain note.
    toast[kind === '1' ? 'done' : kind === '2' ? 'failure' : 'note'](text)
  },
  copy,
  call,
  getLang,
  getLangData,
  getStr,
  isIOS,
  calcDistance,
  guid,
  pushForm,
  popForm,
  callParent,
  getDataInfo,
  getDataInfo1,
  clearTable,
  saveDataInfo,
  $sql: sqllist,
}

/** Call texts write `new Date().format('yyyy-MM-dd')`. */
Object.defineProperty(Date.prototype, 'format', {
  // A method and not an arrow function, since it needs the date as its this.
  value(this: Date, pattern: string) {
    return dates.formatDate(this, pattern)
  },
  writable: true,
  configurable: true,
})
