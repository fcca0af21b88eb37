import { computed, watch } from 'vue'
import { latest } from '@common/latest'
import { failureText } from '@/lib/request/failure'
import { callOperation } from '@/lib/request/operation'
import type { ApprovalPart } from '../approval'
import { orAlert } from '../busy-or-alert'
import type { FormHost } from '../host'
import { isNotice, stepsToShow, withFiles } from './views'

/** What the approval flow has done with the record. */
export const approvalRecords = (host: FormHost) => {
  const newestRecords = latest()
  const newestVersions = latest()
  const newestLog = latest()
  const verydata = computed(() => stepsToShow(host.approvedata, host.data.cstate))
  let shown = ''

  /** An approval whose records did not come must not look like one that nobody has decided on. */
  function replyOf<Reply>(answer: Promise<Reply>): Promise<Reply | undefined> {
    answer.catch((error: unknown) => (host.approvalFault = failureText(error)))
    return orAlert(answer)
  }

  /** Somebody has chosen the urgency of the next submission. */
  let isUrgencyChosen = false
  watch(
    () => host.data.zolva_approve_urgent,
    () => (isUrgencyChosen = true),
    { flush: 'sync' },
  )
  /** What the choice begins with is no entry. */
  function startUrgency(urgent: '0' | '1'): void {
    host.data.zolva_approve_urgent = urgent
    host.headbefore.zolva_approve_urgent = urgent
    isUrgencyChosen = false
  }

  /** Forgets another record's flow, and what is still on its way for it. */
  function clear(): void {
    Object.assign(host, { approvedata: [], flowlogdata: [], historyflow: [], historyflowdata: [] })
    host.hisversion = ''
    for (const newest of [newestRecords, newestVersions, newestLog]) newest.cancel()
  }

  watch(
    () => host.record,
    () => void host.getApproveData(),
    { flush: 'sync' },
  )

  return {
    approvedata: [],
    flowlogdata: [],
    approvalFault: '',
    flowlogvisible: false,
    historyflow: [],
    hisversion: '',
    historyflowdata: [],

    verydata,
    noticedata: computed(() => host.approvedata.filter(isNotice)),
    approvimgcol: computed(() => host.verydata.some(({ cimgurl, csign }) => cimgurl || csign)),
    haveApproveData: computed(() => host.approvedata.length > 0 || host.historyflow.length > 0),

    async getApproveData() {
      const version = String(host.data.cversion ?? '')
      // What is shown of the same flow stays until its successor is there: nothing jumps.
      if (version !== shown) clear()
      // The choice for the next submission outlives saves, until that begins a flow of its own. A draft brings its own.
      if (host.mytmpkeyid) isUrgencyChosen = true
      else if (!version || version !== shown || host.isgivenup) startUrgency('0')
      shown = version
      host.approvalFault = ''
      if (!version) return
      const history = host.getHistoryFlow()
      const request = { vo: host.voucherinfo.voucherno, version }
      const reply = await replyOf(newestRecords(callOperation('sysrun_getapprove', request)))
      if (reply) {
        host.flowlogdata = reply.result1 ?? []
        host.approvedata = withFiles(reply.result)
        if (!isUrgencyChosen) startUrgency(String(host.approvedata[0]?.burgent) === '1' ? '1' : '0')
      }
      await history
    },

    async getHistoryFlow() {
      const request = { vo: host.voucherinfo.voucherno, key: host.data.keyid }
      const reply = await replyOf(newestVersions(callOperation('sysrun_gethistoryflow', request)))
      if (!reply) return
      host.historyflow = reply.result ?? []
      host.hisversion = host.historyflow.at(-1)?.cversion ?? ''
      if (host.hisversion) await host.getHisFlowData(host.hisversion)
      else host.historyflowdata = []
    },

    async getHisFlowData(version) {
      host.historyflowdata = []
      const request = { vo: host.voucherinfo.voucherno, version }
      const reply = await replyOf(newestLog(callOperation('sysrun_getflowlog', request)))
      if (reply) host.historyflowdata = withFiles(reply.result).filter(({ cstate }) => cstate)
    },
  } satisfies ApprovalPart
}
