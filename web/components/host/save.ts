import { onScopeDispose, watch } from 'vue'
import type { Sends } from '@common/operations'
import { asMarkup } from '@/kit/escape'
import { withBusy } from '@/lib/busy'
import { uuid } from '@/lib/format/keys'
import { loading, takeBack, toast } from '@/lib/messages'
import { failureText, TransportError } from '@/lib/request/failure'
import { accepted, callOperation } from '@/lib/request/operation'
import { getLang } from '@/lib/translation'
import { holdPage } from '@/lib/unsaved'
import { recordDocuments } from './bodies'
import { runCallback } from './callbacks'
import type { FormHost, FormFeature } from './host'
import { noteFailure } from './edits'
import type { OnKey } from './record'
import { classUploads, saveProblems } from './record/checks'
import { bodiesToSave, contentNow, saveRequest } from './record/request'
import { onBehalfOf, runNow, type Run } from './run'
import { forgetLeft, hasUnansweredSave, noteLeft, withSave } from './unanswered'

/** How the record is saved. */
export interface Save {
  savekey?: string
  /** The server does know: a save whose answer was lost may simply be repeated. */
  savesonce: boolean
  saving: boolean
  savtimer: boolean
  /** "1": the next save tells nothing when it succeeds. */
  bnotsavemsg?: string
  /** False when something is not stored; the user has read why. */
  saveVoucher(onSaved?: OnKey): Promise<boolean>
  /** The same without the notice of success. */
  saveVoucher1(onSaved?: OnKey): Promise<boolean>
  submit(): void
}

export const save: FormFeature<Save> = (host) => {
  const leave = () => noteLeft(host)
  window.addEventListener('pagehide', leave)
  onScopeDispose(() => {
    window.removeEventListener('pagehide', leave)
    leave()
  })

  /** The last save that was begun; it ends with the record's key when it succeeds. */
  let underWay: Promise<string | undefined> | undefined
  /** The script that began it: each press of a button runs one of its own. */
  let saver: Run | undefined

  /** Why earlier saves stored nothing, as the user has read it. */
  const reasons = new Set<string>()
  const tell: Tell = (tone, reason, duration) => {
    reasons.add(reason)
    toast[tone](reason, duration)
  }
  function takeBackReasons(): void {
    for (const reason of reasons) takeBack(reason)
    reasons.clear()
  }
  // They say nothing of the next record.
  watch(() => host.record, takeBackReasons)

  async function saveAndShow(isQuiet: boolean, onSaved?: OnKey): Promise<string | undefined> {
    const { record } = host
    host.saving = true
    const saved = await checkAndSave(host, tell).finally(() => (host.saving = false))
    if (!saved) return undefined
    const { key, notice } = saved
    takeBackReasons()
    // The page may be gone by now.
    forgetLeft(host)
    if (host.record !== record) {
      if (!isQuiet) toast.done('保存成功')
      return key
    }
    // Whoever leaves now comes back to pages that have heard of it.
    const letGo = holdPage()
    host.showStored(key)
    const isWhole = await saveDocuments(host)
    if (isWhole && !isQuiet) toast.done('保存成功')
    const { zolva_approve_urgent: urgent } = host.data
    const goOn = () => {
      // Its script may leave the page.
      letGo()
      // It is stored with the submission, which may still come.
      if (host.data.keyid && !host.data.cversion) host.data.zolva_approve_urgent = urgent
      if (!host.data.keyid) host.missingnote = notice || '单据已经保存，但不在此窗体的范围内，这里不显示它'
      onSaved?.(key)
    }
    await host.loadVoucherData(key, isWhole ? goOn : undefined, 'changed').finally(() => letGo(!isWhole))
    return isWhole ? key : undefined
  }

  return {
    savekey: undefined,
    savesonce: false,
    saving: false,
    savtimer: false,
    bnotsavemsg: undefined,

    async saveVoucher(onSaved) {
      const isQuiet = host.bnotsavemsg === '1'
      host.bnotsavemsg = '0'
      if (host.vostate === 'browse') {
        toast.warning('浏览状态,不能保存')
        return false
      }
      const joined = host.saving && underWay && host.pending.joining(underWay)
      if (joined) {
        const key = await joined
        if (key !== undefined && onSaved) runCallback('数据加载后回调函数错误:', () => onSaved(key))
        return key !== undefined
      }
      const run = runNow()
      const isPressedAgain = host.savtimer && (!run || run !== saver)
      if (isPressedAgain || host.saving) {
        toast.warning('数据保存中，请勿重复保存')
        if (run) run.save = underWay
        return false
      }
      saver = run
      host.savtimer = true
      setTimeout(() => (host.savtimer = false), 500)
      underWay = saveAndShow(isQuiet, onSaved)
      if (run) run.save = underWay
      return (await underWay) !== undefined
    },

    saveVoucher1(onSaved) {
      host.bnotsavemsg = '1'
      return host.saveVoucher(onSaved)
    },

    submit() {
      void host.saveVoucher()
    },
  }
}

type Tell = (tone: 'warning' | 'failure', reason: string, duration?: number) => void

/** Counts the page's saves, so that the server can tell a later one from an earlier. */
let attempts = 0

/** How often a save goes on for what has come meanwhile: some devices write without end. */
const mostRounds = 3

interface Saved {
  key: string
  /** Why the form won't show the record. */
  notice: string | undefined
}

/** Nothing when the user has read why the record was not saved. */
async function checkAndSave(host: FormHost, tell: Tell): Promise<Saved | undefined> {
  const { record } = host
  const run = runNow()
  const settled = () => (run ? onBehalfOf(run, host.pending.settled) : host.pending.settled())
  try {
    let wholeness = await settled()
    for (let round = 1; wholeness === 'whole'; round++) {
      const bodies = bodiesToSave(host)
      const [problem] = saveProblems(host, bodies)
      if (problem !== undefined) {
        tell('warning', asMarkup(problem).replaceAll('\n', '<br/>'))
        return undefined
      }
      for (const control of classUploads(host)) control.allowreload = true
      host.savekey ??= uuid()
      const content = contentNow(host)
      const request = { ...saveRequest(host, bodies), editkey: record.editkey, attempt: ++attempts }
      const sent = { ...request, bodies }
      const saved = await send(request).catch((error: unknown) => {
        noteFailure(host, record, sent, error)
        throw error
      })
      // Only hands are kept away meanwhile: scanners, scales and the phone app write on.
      wholeness = await settled()
      if (wholeness === 'left' || (wholeness === 'whole' && contentNow(host) === content)) return saved
      if (!host.savesonce || round === mostRounds) {
        toast.warning('保存时又录入了新的内容，最后录入的没有保存，请核对', 8000)
        return saved
      }
      // The next round takes the place of this one, as after a lost answer.
      Object.assign(record, { unanswered: withSave(host, record, sent), oldkeyid: saved.key })
    }
    return undefined
  } catch (error) {
    tell('failure', saveFailure(host, error), 8000)
    return undefined
  }
}

async function send(request: Sends<'sysrun_savevodata'>): Promise<Saved> {
  const mask = loading(getLang('数据保存中...'))
  const letGo = holdPage()
  try {
    const { result, notice } = accepted(await callOperation('sysrun_savevodata', request))
    if (!result?.KeyID) throw new TransportError('garbled')
    return { key: result.KeyID, notice }
  } finally {
    mask.close()
    letGo()
  }
}

function saveFailure(host: FormHost, error: unknown): string {
  // A refusal may quote what was typed; only its line breaks are markup.
  const text = asMarkup(failureText(error)).replace(/&lt;br\s*\/?>/gi, '<br/>')
  if (!(error instanceof TransportError)) return text
  const mayRepeat = host.savesonce && hasUnansweredSave(host)
  const advice = mayRepeat ? '填写的内容还在，请再次保存，不会重复' : '数据可能已经保存，请核对后再操作'
  return `${text}<br/>${getLang(advice)}`
}

/** Whoever submits the record afterwards would close it to a document that is still on its way. */
async function saveDocuments(host: FormHost): Promise<boolean> {
  let areStored = true
  for (const control of recordDocuments(host)) {
    const isStored = await withBusy('数据保存中...', async () => (await control.saveDocument()) !== false)
    areStored &&= isStored === true
  }
  return areStored
}
