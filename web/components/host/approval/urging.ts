/*
 * Opens a dialog for reminding one approver and sends the message with its urgency. sendUrging
 * keeps the approval record in urginfo; saveUrging builds the request from it and, after success,
 * notes the reminder on it and loads the approval records again. A refusal loads them again too.
 */
import { encode } from '@/lib/encoding'
import { toast } from '@/lib/messages'
import { doOnce } from '../acts'
import { callOperation } from '@/lib/request/operation'
import type { ApprovalPart } from '../approval'
import type { FormHost } from '../host'
import { isRefusal } from './change-state'

export const urgencyLevels = { l: '一般', m: '紧急', h: '特急' } as const

/** Reminds an approver of the record. */
export const urging = (host: FormHost) =>
  ({
    urgingshow: false,
    urginfo: { memo: '', urgtype: 'm' },

    sendUrging(record) {
      host.urginfo = { memo: '', urgtype: 'm', data: record }
      host.urgingshow = true
    },

    async saveUrging() {
      const { memo, urgtype, data: record } = host.urginfo
      if (!memo.trim()) return toast.warning('请输入催办说明')
      if (!record) return
      const request = {
        veryoper: record.copercode,
        key: host.data.keyid,
        version: record.cversion,
        nodeid: record.cnodeid,
        voucherno: record.cvoucherno,
        msg: encode(memo),
        level: urgtype,
      }
      const act = {
        name: '催办',
        send: () => callOperation('saveflowmsg', request),
        done() {
          // The request carries the letter, the record gets its label: 'm' is sent as level and
          // stored as 紧急.
          Object.assign(record, { curgtype: urgencyLevels[urgtype], curgmemo: memo })
          void host.getApproveData()
          toast.done('催办成功')
          host.urgingshow = false
        },
        failed: (error: unknown) => isRefusal(error) && host.getApproveData(),
      }
      // Version, node and approver form the key, so reminders to two approvers of one node count
      // as different acts.
      await doOnce('努力处理中...', host, `${record.cversion} ${record.cnodeid} ${record.copercode}`, act)
    },
  }) satisfies ApprovalPart
