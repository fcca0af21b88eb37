import { nextTick, onScopeDispose } from 'vue'
import type { OpReply } from '../../../common/reply'
import { asMarkup } from '../../kit/escape'
import { withBusy } from '../../lib/busy'
import { uuid } from '../../lib/format/keys'
import { loading, msg, notify } from '../../lib/messages'
import { failureText, TransportError } from '../../lib/request/failure'
import { latest } from '../../lib/request/latest'
import { accepted, callOperation } from '../../lib/request/operation'
import { getLang } from '../../lib/translation'
import type { ApprovalTaskInfo, NodeSettings } from './approval'
import { gridsOf, recordDocuments } from './bodies'
import { runCallback } from './callbacks'
import type { BodyRow, FormHost, HostFeature } from './host'
import { isRecordData, readRecord, type RecordData } from './record/read'
import { checksDone } from './refer'
import { classesOf, saveProblems } from './record/checks'
import { bodiesToSave, saveRequest } from './record/request'

/** What a flow node asks of the fields while its approver works. */
export interface FieldRules {
  require?: string[]
  hiddenfield?: string[]
  editable?: string[]
}

export interface BodyFieldRules extends FieldRules {
  /** A data source. */
  bodyname: string
}

type OnKey = (key: string) => void

/** The record, how it is loaded and how it is saved. */
export interface VoucherRecord {
  /** The record shown before the last add or edit. */
  oldkeyid: string
  /** Rows deleted since the last load, by body. */
  bodydeldata: Record<string, BodyRow[]>
  savekey?: string
  /** Names the saves of what is being edited, so that the server knows one that comes again. */
  editkey: string
  /** The server does know: a save whose answer was lost may simply be repeated. */
  savesonce: boolean
  saving: boolean
  savtimer: boolean
  /** "1": the next save tells nothing when it succeeds. */
  bnotsavemsg?: string
  /** The record was saved but could not be loaded again: it has to be before anybody edits it. */
  outdated: boolean
  approvehead: FieldRules
  apporvebodys: BodyFieldRules[]
  /** The loaded record has a flow version. */
  haveflow: boolean
  loadVoucherData(key: string, onLoaded?: OnKey): Promise<void>
  saveVoucher(onSaved?: OnKey): Promise<void>
  /** The same without the notice of success. */
  saveVoucher1(onSaved?: OnKey): Promise<void>
  submit(): void
  /** The form's script when it has one. */
  afterVoucherLoad(key: string): unknown
}

interface RecordReply extends OpReply<{
  data?: RecordData
  approveset?: NodeSettings
  fieldinfo?: { head?: FieldRules[]; body?: BodyFieldRules[] }
}> {
  result1?: ApprovalTaskInfo | null
}

const noRecord: RecordReply = { result: { data: { head: [] } } }

export const record: HostFeature<VoucherRecord> = (host) => {
  const newest = latest()
  const timers = new Set<ReturnType<typeof setTimeout>>()
  onScopeDispose(() => timers.forEach(clearTimeout))

  function later(work: () => void): void {
    const timer = setTimeout(() => {
      timers.delete(timer)
      work()
    }, 500)
    timers.add(timer)
  }

  function show(key: string, { result, result1: task }: RecordReply): void {
    const { data, approveset, fieldinfo } = result ?? {}
    if (host.approveediting) host.setapproveHeadEditable(false)
    host.approveset = approveset ?? {}
    host.approvehead = fieldinfo?.head?.[0] ?? {}
    host.apporvebodys = fieldinfo?.body ?? []
    if (!data?.head) return

    const [head] = data.head
    const shownKey = head ? key : ''
    host.bodydeldata = {}
    host.mytmpkeyid = ''
    host.editkey = ''
    host.outdated = false
    Object.assign(host.data, readRecord(host.headitems, host.voucherinfo.bodys, data), {
      keyid: shownKey,
      vofileid: shownKey,
      zolva_timstamp: head?.zolva_timstamp,
    })
    host.setApproveInfo(head ? task : null)
    // What was typed into documents goes with the rest: they are read again, even for the same record.
    if (host.vostate === 'edit') for (const control of recordDocuments(host)) control.dockeyid = ''
    host.vostate = 'browse'
    host.haveflow = Boolean(head) && (host.data.cversion ?? null) !== null
    host.setButtonStatus()
    void host.getApproveData()
    if (host.isapproving) {
      host.setButtonDisabled(['button_add'], true)
      host.setApproveFieldVisible()
      if (host.approveedit) host.setButtonDisabled(['button_edit'], false)
    }
    later(() => showDocuments(host))
    void nextTick(() => host.afterVoucherLoad(shownKey))
  }

  /** Beside the notice of success, "try again" alone would make the user doubt the save. */
  function explain(error: unknown): never {
    const isSaved = host.outdated && error instanceof TransportError
    throw isSaved ? new Error('数据已经保存，但没能重新载入。请检查网络，点“修改”时会再载入') : error
  }

  function showSaved(key: string): void {
    host.mytmpkeyid = ''
    host.editkey = ''
    host.formlock = true
    host.vostate = 'browse'
    host.bodydeldata = {}
    host.data.keyid = key
    host.outdated = true
    host.setButtonStatus()
  }

  return {
    oldkeyid: '',
    bodydeldata: {},
    savekey: undefined,
    editkey: '',
    savesonce: false,
    saving: false,
    savtimer: false,
    bnotsavemsg: undefined,
    outdated: false,
    approvehead: {},
    apporvebodys: [],
    haveflow: false,

    async loadVoucherData(key, onLoaded) {
      const wasAdding = host.vostate === 'add'
      host.clearValidate()
      const reply = key
        ? await withBusy('努力加载中...', () => newest(askForRecord(host, key).catch(explain)))
        : await newest(Promise.resolve(noRecord))
      // A new record that was begun meanwhile stays.
      if (!reply || (host.vostate === 'add' && !wasAdding)) return
      show(key, reply)
      if (onLoaded) runCallback('数据加载后回调函数错误:', () => onLoaded(key))
    },

    async saveVoucher(onSaved) {
      const isQuiet = host.bnotsavemsg === '1'
      host.bnotsavemsg = '0'
      if (host.vostate === 'browse') return msg('浏览状态,不能保存', 4)
      if (host.savtimer || host.saving) return msg('数据保存中，请勿重复保存', 4)
      host.savtimer = true
      later(() => (host.savtimer = false))
      host.saving = true
      const key = await checkAndSave(host).finally(() => (host.saving = false))
      if (key === undefined) return
      showSaved(key)
      if (!isQuiet) notify(getLang('操作提示'), getLang('保存成功'), 2)
      await saveDocuments(host, key)
      await host.loadVoucherData(key, onSaved)
    },

    saveVoucher1(onSaved) {
      host.bnotsavemsg = '1'
      return host.saveVoucher(onSaved)
    },

    submit() {
      void host.saveVoucher()
    },

    afterVoucherLoad: () => undefined,
  }
}

async function askForRecord(host: FormHost, key: string): Promise<RecordReply> {
  const reply = await callOperation<RecordReply>('sysrun_voucherdata', {
    formid: host.formid,
    key,
    node: host.nodeid,
    approvetype: host.approvetype,
    bodyf: JSON.stringify(displayColumns(host)),
  })
  if (!isRecordData(accepted(reply).result?.data)) throw new TransportError('garbled')
  return reply
}

/** The columns of reference rows that the grids show beside a body's own fields, such as "customer$name". */
export function displayColumns(host: Pick<FormHost, 'bodyitems' | 'gridControls'>) {
  const bodies = Object.keys(host.bodyitems).filter((name) => host.bodyitems[name]?.type === 'datamodel')
  return Object.fromEntries(
    bodies.map((body) => {
      const columns = gridsOf(host, body).flatMap(({ cols }) => cols)
      const fields = columns.flatMap(({ coltype, field = '' }) =>
        !coltype && field.indexOf('$') > 0 ? [field] : [],
      )
      return [body, [...new Set(fields)]]
    }),
  )
}

/** Counts the page's saves, so that the server can tell a later one from an earlier. */
let attempts = 0

/** The key of the saved record, or nothing when the user has read why it was not saved. */
async function checkAndSave(host: FormHost): Promise<string | undefined> {
  try {
    if (!(await entriesDone(host))) return undefined
    const bodies = bodiesToSave(host)
    const [problem] = saveProblems(host, bodies)
    if (problem !== undefined) {
      msg(asMarkup(problem).replaceAll('\n', '<br/>'), 4)
      return undefined
    }
    for (const { control } of classesOf(host)) if (control) control.allowreload = true
    host.savekey ??= uuid()
    host.editkey ||= uuid()
    const request = { ...saveRequest(host, bodies), editkey: host.editkey, attempt: ++attempts }
    const { result } = await masked(() =>
      callOperation<OpReply<{ KeyID: string }>>('sysrun_savevodata', request),
    )
    if (!result?.KeyID) throw new TransportError('garbled')
    return result.KeyID
  } catch (error) {
    msg(saveFailure(host, error), 5, 8000)
    return undefined
  }
}

/** What was typed last belongs to the record, with all that scripts and references make of it. False when they can't. */
async function entriesDone(host: FormHost): Promise<boolean> {
  for (const grid of Object.values(host.tbrefs)) grid?.commitCell()
  await nextTick()
  return checksDone(host)
}

async function masked<T>(work: () => Promise<T>): Promise<T> {
  const mask = loading(getLang('数据保存中...'))
  try {
    return accepted(await work())
  } finally {
    mask.close()
  }
}

function saveFailure({ savesonce }: FormHost, error: unknown): string {
  // A refusal may quote what was typed; only its line breaks are markup.
  const text = asMarkup(getLang(failureText(error))).replace(/&lt;br\s*\/?>/gi, '<br/>')
  if (!(error instanceof TransportError)) return text
  const advice = savesonce ? '填写的内容还在，请再次保存，不会重复' : '数据可能已经保存，请核对后再操作'
  return `${text}<br/>${getLang(advice)}`
}

async function saveDocuments(host: FormHost, key: string): Promise<void> {
  for (const control of Object.values(host.docrefs)) if (control) control.dockeyid = key
  for (const control of recordDocuments(host)) {
    await withBusy('数据保存中...', async () => control.saveDocument())
  }
}

function showDocuments(host: FormHost): void {
  // A new record that was begun meanwhile has new documents.
  if (host.vostate === 'add') return
  for (const control of recordDocuments(host)) {
    control.loadDocument()
    control.setEditable(host.vostate !== 'browse')
  }
}
