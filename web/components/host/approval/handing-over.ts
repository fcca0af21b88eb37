/*
 * Opens a dialog for one approval record and sends its task to the chosen people through
 * changeState. The record in handoverinfo links the steps: sendHandOver stores it and saveHandOver
 * builds the request from it. Whenever the approval records are replaced, the watcher looks for
 * that task among them and closes the dialog if it no longer waits.
 */
import { watch } from 'vue'
import { isOn } from '@common/design'
import { toast } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { getLang, listed } from '@/lib/translation'
import type { ApprovalPart } from '../approval'
import type { FormHost } from '../host'
import { changeState } from './change-state'

/** Gives others what waits for an approver who has left the company. */
export const handingOver = (host: FormHost) => {
  // Somebody else may have handed it over.
  watch(
    () => host.approvedata,
    (records = []) => {
      // A reload brings new record objects, so approver and node together identify the task; an
      // empty list closes the dialog as well.
      const { copercode, cnodeid } = host.handoverinfo.data ?? {}
      const isWaiting = records.some(
        (record) => isOn(record.bready) && record.copercode === copercode && record.cnodeid === cnodeid,
      )
      if (!isWaiting) host.handovershow = false
    },
  )
  return {
    handovershow: false,
    handoverinfo: { memo: '' },

    sendHandOver(record) {
      if (host.vostate !== 'browse') return toast.warning('请先保存数据')
      host.handoverinfo = { memo: '', data: record }
      host.handovershow = true
    },

    // The chosen codes travel as one text: people with the codes A1 and B2 give the percode
    // "A1,B2".
    async saveHandOver(people) {
      const { memo, data: record } = host.handoverinfo
      if (!record) return
      if (!people.length) return toast.failure('请选择人员')
      const request = {
        version: record.cversion,
        nodeid: record.cnodeid,
        veryoper: record.copercode,
        percode: people.map(({ copercode }) => copercode).join(','),
        memo,
      }
      await changeState(host, getLang('转发中...', 'handover'), {
        name: '转审',
        choice: listed(people.map(({ copername }) => copername)),
        send: () => callOperation('sysrun_saveflowredirect', request),
        done() {
          host.handovershow = false
          toast.done(getLang('转发成功', 'handover'))
          // The task may be the user's own now.
          void host.readAgain()
        },
      })
    },
  } satisfies ApprovalPart
}
