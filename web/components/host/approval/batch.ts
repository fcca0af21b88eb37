import { withBusy } from '@/lib/busy'
import { doSp, type ApprovalReply, type ApprovalTask } from '@/lib/actions/flow'
import { asMarkup } from '@/kit/escape'
import { reloadAppTasks } from '@/lib/bridge'
import { toast } from '@/lib/messages'
import type { ApprovalState } from '../approval'
import type { FormFeature, Row } from '../host'

type Members = 'spvisible' | 'batchapprovetype' | 'batchapprovememo' | 'statechange' | 'doSp1' | 'spClose'

/** Decides on the tasks that the user has picked in a list. */
export const batchApproval: FormFeature<Pick<ApprovalState, Members>> = (host) => ({
  spvisible: false,
  batchapprovetype: '1',
  batchapprovememo: '同意',

  statechange() {
    host.batchapprovememo = host.batchapprovetype === '0' ? '驳回' : '同意'
  },

  async doSp1() {
    const { userdata, batchapprovetype: decision, batchapprovememo: memo } = host
    const tasks = (userdata.verysel ?? []).map(taskOf)
    if (!tasks.length) return toast.hint('无选择项')
    if (!memo) return toast.hint('请输入审批意见')
    const reply = await withBusy(
      '审批处理中...',
      () => new Promise<ApprovalReply>((done) => void doSp(tasks, decision, memo, done)),
    )
    if (!reply) return
    if (!isDone(reply)) return toast.warning(asMarkup(reply.msg ?? ''))
    reloadAppTasks()
    host.loadListData(taskList, {})
    host.spvisible = false
    userdata.verysel = []
  },

  spClose() {
    void host.loadVoucherData(host.data.keyid)
  },
})

/** The grid in which every work list shows its tasks. */
export const taskList = 'grid_vi_bs_dsdj'

function taskOf({ cvoucherno, cvoucherid, cnodeid, cversion }: Row): ApprovalTask {
  return {
    cvoucherno: String(cvoucherno),
    cvoucherid: String(cvoucherid),
    cnodeid: String(cnodeid),
    cversion: String(cversion),
  }
}

export function isDone({ success }: ApprovalReply): boolean {
  return Boolean(success) && success !== '0' && success !== 'false'
}
