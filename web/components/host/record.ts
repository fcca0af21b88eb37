import { dataField } from '@common/fields/column-kinds'
import { nextTick } from 'vue'
import { latest } from '@common/latest'
import type { OpReply } from '@common/reply'
import type { BodyFieldRules, FieldRules } from '@common/wire/approval'
import { withBusy } from '@/lib/busy'
import { failureText, TransportError } from '@/lib/request/failure'
import { accepted, callOperation } from '@/lib/request/operation'
import type { ApprovalTaskInfo, NodeSettings } from './approval'
import { isRefused } from './approval/change-state'
import { gridsOf, recordDocuments } from './bodies'
import { runCallback } from './callbacks'
import { confirmLeaving } from './edits'
import type { FormHost, FormFeature } from './host'
import { recordLimitValues } from './limit-values'
import { followOtherPages } from './other-pages'
import { ownTimeouts } from './own-timeouts'
import { isRecordData, readRecord, type RecordData } from './record/read'

export type OnKey = (key: string) => void

/** The record, and how it is loaded. */
export interface VoucherRecord {
  approvehead: FieldRules
  apporvebodys: BodyFieldRules[]
  /** The record that was asked for last isn't there, and the form is empty without its user's doing. */
  isMissing: boolean
  /**
   * `isChanged`: the user has read that something was done to the record. When that has taken it out of what the page may
   * show, it leaves the page without another word.
   */
  loadVoucherData(key: string, onLoaded?: OnKey, isChanged?: boolean): Promise<void>
  /** The record that is on its way. */
  coming?: { key: string; shown: Promise<void> } | undefined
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

export const record: FormFeature<VoucherRecord> = (host) => {
  const newest = latest()
  const later = ownTimeouts()
  const tellOtherPages = followOtherPages(host)

  function show(key: string, { result, result1: task }: RecordReply, isChanged: boolean): void {
    if (host.coming?.key === key) host.coming = undefined
    const { data, approveset, fieldinfo } = result ?? {}
    if (host.approveediting) host.setapproveHeadEditable(false)
    host.record.approveset = approveset ?? {}
    host.approvehead = fieldinfo?.head?.[0] ?? {}
    host.apporvebodys = fieldinfo?.body ?? []
    if (!data?.head) return

    const [head] = data.head
    host.isMissing = Boolean(key) && !head && !isChanged
    const shownKey = head ? key : ''
    const values = readRecord(host, host.voucherinfo.bodys, data)
    host.showStored(shownKey, {
      values: { ...values, zolva_timstamp: head?.zolva_timstamp },
      task: head ? task : null,
    })
    if (head) tellOtherPages(head)
    void host.getApproveData()
    if (host.isapproving) {
      host.setButtonDisabled(['button_add'], true)
      host.setApproveFieldVisible()
      if (opensFields(host)) host.setButtonDisabled(['button_edit'], false)
    }
    later(() => showDocuments(host), 500)
    // The record may bring up controls of its own.
    void nextTick(() => host.runWhenReady(() => host.afterVoucherLoad(shownKey)))
  }

  /** Beside the notice of success, "try again" alone would make the user doubt the save. */
  function explain(error: unknown): never {
    const isSaved = host.outdated && error instanceof TransportError
    throw isSaved ? new Error('数据已经保存，但没能重新载入。请检查网络，点“修改”时会再载入') : error
  }

  /** Without the record that it was opened with, the form would pass for an empty one: it says why, and may try again. */
  function takeOpeningFault(key: string, error: unknown): undefined {
    const isOpening = key === host.formpara.key && !host.data.keyid && host.vostate === 'browse'
    if (!isOpening || !(error instanceof TransportError)) throw error
    host.loadFault = failureText(error)
    host.loadMayRetry = true
  }

  async function bring(key: string, onLoaded?: OnKey, isChanged = false): Promise<void> {
    if (host.hasEntries(key) && !(await confirmLeaving(host))) return
    const { record, vostate } = host
    host.clearValidate()
    const ask = () =>
      askForRecord(host, key).catch((error: unknown) =>
        isChanged && isRefused(error) ? noRecord : explain(error),
      )
    const reply = key
      ? await withBusy('努力加载中...', () =>
          newest(ask()).catch((error: unknown) => takeOpeningFault(key, error)),
        )
      : await newest(Promise.resolve(noRecord))
    // What was begun meanwhile stays.
    const isNewer = host.record !== record || host.vostate !== vostate
    if (!reply || (host.vostate !== 'browse' && isNewer)) return
    show(key, reply, isChanged)
    if (onLoaded) runCallback('数据加载后回调函数错误:', () => onLoaded(key))
  }

  return {
    approvehead: {},
    apporvebodys: [],
    isMissing: false,

    async loadVoucherData(key, ...given) {
      const shown = bring(key, ...given)
      host.coming = { key, shown }
      await shown.finally(() => host.coming?.shown === shown && (host.coming = undefined))
    },

    afterVoucherLoad: () => undefined,
  }
}

/** A step may also say nothing but what its approver doesn't see. */
const opensFields = ({ approveedit, approvehead, apporvebodys }: FormHost): boolean =>
  approveedit && [approvehead, ...apporvebodys].some(({ editable }) => editable?.length)

export async function askForRecord(host: FormHost, key: string): Promise<RecordReply> {
  const reply = await callOperation<RecordReply>('sysrun_voucherdata', {
    formid: host.formid,
    key,
    node: host.nodeid,
    approvetype: host.approvetype,
    bodyf: displayColumns(host),
    ...recordLimitValues(host),
  })
  if (!isRecordData(accepted(reply).result?.data)) throw new TransportError('garbled')
  // A record never overtakes its controls, nor the form's first script.
  await host.whenReady()
  return reply
}

/** The columns of reference rows that the grids show beside a body's own fields, such as "customer$name". */
export function displayColumns(host: Pick<FormHost, 'bodyitems' | 'gridControls'>): string {
  const bodies = Object.keys(host.bodyitems).filter((name) => host.bodyitems[name]?.type === 'datamodel')
  const shown = Object.fromEntries(
    bodies.map((body) => {
      const columns = gridsOf(host, body).flatMap(({ cols }) => cols)
      const fields = columns
        .flatMap((column) => dataField(column) ?? [])
        .filter((field) => field.indexOf('$') > 0)
      return [body, [...new Set(fields)]]
    }),
  )
  return JSON.stringify(shown)
}

function showDocuments(host: FormHost): void {
  // A new record that was begun meanwhile has new documents.
  if (host.vostate === 'add') return
  for (const control of recordDocuments(host)) {
    control.loadDocument()
    control.setEditable(host.vostate !== 'browse')
  }
}
