import { nextTick } from 'vue'
import { latest } from '@common/latest'
import type { BodyFieldRules, FieldRules } from '@common/wire/approval'
import type { RecordReply } from '@common/wire/record'
import { withBusy } from '@/lib/busy'
import { failureText, TransportError } from '@/lib/request/failure'
import { tellFailure } from '@/lib/tell-failure'
import { isRefusal } from './approval/change-state'
import { recordDocuments } from './bodies'
import { runCallback } from './callbacks'
import { confirmLeaving } from './edits'
import type { FormHost, FormFeature } from './host'
import { followEdits } from './newer-record'
import { followOtherPages } from './other-pages'
import { askForRecord, noRecord } from './record/ask'
import { readRecord } from './record/read'

export type OnKey = (key: string) => void

/**
 * How a record is read to which something was done, as its user has read: when that has taken it out of what the page may
 * show, it leaves the page without another word. "beside": nobody waits for it, and its user works on meanwhile.
 */
export type Reading = 'changed' | 'beside'

/** The record, and how it is loaded. */
export interface VoucherRecord {
  approvehead: FieldRules
  apporvebodys: BodyFieldRules[]
  /** Why the page doesn't show what its user came for: the record isn't there, or their task on it is over. */
  missingnote: string
  loadVoucherData(key: string, onLoaded?: OnKey, reading?: Reading): Promise<void>
  /**
   * The page reads its record again by itself. Whatever somebody has asked for comes first, and a record that they have
   * begun to enter or change stays.
   */
  readAgain(reading?: Reading): Promise<void>
  /** The record that is on its way. */
  coming?: { key: string; shown: Promise<void> } | undefined
  /** The form's script when it has one. */
  afterVoucherLoad(key: string): unknown
}

export const record: FormFeature<VoucherRecord> = (host) => {
  const newest = latest()
  const tellOtherPages = followOtherPages(host)
  followEdits(host)

  function show(key: string, { result, result1: task }: RecordReply, reading?: Reading): void {
    if (host.coming?.key === key) host.coming = undefined
    const { data, approveset, fieldinfo, ended = '' } = result ?? {}
    host.record.approveset = approveset ?? {}
    host.approvehead = fieldinfo?.head?.[0] ?? {}
    host.apporvebodys = fieldinfo?.body ?? []
    if (!data?.head) return

    const [head] = data.head
    host.missingnote = head || !key || reading ? ended : '找不到这张单据，它可能已被删除'
    const shownKey = head ? key : ''
    const values = readRecord(host, host.voucherinfo.bodys, data)
    host.showStored(shownKey, {
      values: { ...values, zolva_timstamp: head?.zolva_timstamp },
      task: head ? task : null,
    })
    if (head) tellOtherPages(head)
    if (host.isapproving) {
      host.setButtonDisabled(['button_add'], true)
      if (opensFields(host)) host.setButtonDisabled(['button_edit'], false)
    }
    setTimeout(() => showDocuments(host), 500)
    // The record may bring up controls of its own.
    void nextTick(() =>
      host.runWhenReady(() => host.pending.afterReading(() => host.afterVoucherLoad(shownKey))),
    )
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

  async function bring(key: string, onLoaded?: OnKey, reading?: Reading): Promise<void> {
    if (host.hasEntries(key) && !(await confirmLeaving(host))) return
    const { record, vostate } = host
    host.clearValidate()
    const ask = () =>
      askForRecord(host, key).catch((error: unknown) =>
        reading && isRefusal(error) ? noRecord : explain(error),
      )
    const answer = () => newest(ask()).catch((error: unknown) => takeOpeningFault(key, error))
    let reply: RecordReply | undefined
    if (!key) reply = await newest(Promise.resolve(noRecord))
    else if (reading === 'beside') reply = await answer().catch((error: unknown) => void tellFailure(error))
    else reply = await withBusy('努力加载中...', answer)
    // What was begun meanwhile stays.
    const isNewer = host.record !== record || host.vostate !== vostate
    if (!reply || (host.vostate !== 'browse' && isNewer)) return
    show(key, reply, reading)
    if (onLoaded) runCallback('数据加载后回调函数错误:', () => onLoaded(key))
  }

  return {
    approvehead: {},
    apporvebodys: [],
    missingnote: '',

    async loadVoucherData(key, ...given) {
      const shown = bring(key, ...given)
      host.coming = { key, shown }
      await shown.finally(() => host.coming?.shown === shown && (host.coming = undefined))
    },

    async readAgain(reading = 'changed') {
      const { keyid } = host.data
      while (host.coming) await host.coming.shown.catch(() => undefined)
      if (host.data.keyid === keyid && host.vostate === 'browse')
        await host.loadVoucherData(keyid, undefined, reading)
    },

    afterVoucherLoad: () => undefined,
  }
}

/** A step may also say nothing but what its approver doesn't see. */
const opensFields = ({ approveedit, approvehead, apporvebodys }: FormHost): boolean =>
  approveedit && [approvehead, ...apporvebodys].some(({ editable }) => editable?.length)

function showDocuments(host: FormHost): void {
  // A new record that was begun meanwhile has new documents.
  if (host.vostate === 'add' || !host.scope.active) return
  for (const control of recordDocuments(host)) {
    control.loadDocument()
    control.setEditable(host.vostate !== 'browse')
  }
}
