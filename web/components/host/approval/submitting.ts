/*
 * Submits a record to its approval flow or withdraws it, audits a record or takes the audit back,
 * and opens the view of the flow. What concerns the shown record goes through changeState, which
 * can read it again after a refusal; commitVoucher1 takes its record from the arguments and goes
 * through doOnce instead. Both ways of submitting build their act in commission and share the
 * commiting flag.
 */
import { say, typed } from '@common/sentence'
import { asMarkup } from '@/kit/escape'
import { uuid } from '@/lib/format/keys'
import { confirm, toast } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { getLang } from '@/lib/translation'
import type { ApprovalPart } from '../approval'
import { doOnce, type Act } from '../acts'
import { isEditing } from '../edits'
import type { FormHost } from '../host'
import { contentProblems } from '../record/checks'
import { changeState, shownContent } from './change-state'

interface Submission {
  vo: string
  formid: string
  key: string
  submit: boolean
  urgent: string
  zolva_timstamp?: unknown
}

/** Hands records to their approval flow and takes them back; audits what has no flow. */
export const submitting = (host: FormHost) => {
  const commission = ({ submit, ...record }: Submission, done: () => void): Act => ({
    name: submit ? '提交' : '撤销',
    // The flag submit is split off above because the request carries it as comtype: '1' submits,
    // '0' withdraws.
    send: () => callOperation('sysrun_flowcommit', { ...record, comtype: submit ? '1' : '0', flowtest: '0' }),
    done,
  })

  /** One at a time, whatever becomes of it. */
  async function alone(work: () => Promise<void>): Promise<void> {
    // A call during another one returns silently, without a message or onDone. The flag falls in
    // finally, so a failure doesn't block the next submission.
    if (host.commiting) return
    host.commiting = true
    await work().finally(() => (host.commiting = false))
  }

  function showChanged(text: string): void {
    host.setButtonStatus()
    void host.readAgain()
    toast.done(text)
  }

  return {
    commiting: false,
    flowvisible: false,
    flowviewflag: '',

    // Nothing is asked before the form is out of editing, the record has a key and pending work
    // has settled as 'whole'. The content is checked for a submission only, and just the first
    // problem is shown.
    async commitVoucher(submit, onDone) {
      if (isEditing(host)) return toast.warning('编辑状态,不能提交')
      const { keyid: key, zolva_approve_urgent: urgent } = host.data
      if (!key) return toast.warning('单据数据不存在')
      if ((await host.pending.settled()) !== 'whole') return
      const [problem] = submit ? contentProblems(host) : []
      if (problem !== undefined) return toast.warning(asMarkup(problem).replaceAll('\n', '<br/>'))
      await alone(async () => {
        const plain = submit ? '确定要进行提交操作吗' : '确定要进行撤销操作吗'
        // Whoever came to decide may take "submit" for that.
        const question = host.missingnote ? say`${typed(getLang(host.missingnote))}。${plain}` : plain
        // The question stands inside alone, so commiting is set while it is open and a second
        // click opens no second one. Declining clears the flag too.
        if (!(await confirm(question, submit ? '提交' : '撤回'))) return toast.hint('操作已取消')
        const { voucherno: vo } = host.voucherinfo
        const submission = { vo, formid: host.formid, key, submit, urgent, ...shownContent(host) }
        const act = commission(submission, () => {
          showChanged(submit ? '提交成功' : '取消提交成功')
          onDone?.()
        })
        await changeState(host, '努力处理中...', act)
      })
    },

    // Unlike commitVoucher, this asks for no confirmation, checks no content and sends no
    // zolva_timstamp.
    async commitVoucher1(vo, formid, key, submit, urgent, onDone) {
      if (!vo) return toast.warning('单据类型不存在')
      if (!key) return toast.warning('单据数据不存在')
      await alone(async () => {
        const act = commission({ vo, formid, key, submit, urgent }, () => onDone?.())
        await doOnce('努力处理中...', host, key, act)
      })
    },

    async verifyVoucher(audit) {
      if (isEditing(host)) return toast.warning('编辑状态,不能操作')
      if ((await host.pending.settled()) !== 'whole') return
      const { voucherno: vo } = host.voucherinfo
      const request = { vo, key: host.data.keyid, vtype: audit ? '1' : '0', ...shownContent(host) }
      await changeState(host, '努力处理中...', {
        name: audit ? '审核' : '弃审',
        send: () => callOperation('sysrun_vouchervery', request),
        done: () => showChanged(audit ? '审核成功' : '弃审成功'),
      })
    },

    showFlow() {
      const { cversion, cstate } = host.data
      const obstacles: [isThere: boolean, text: string][] = [
        [!host.verydata.length, '无流程数据'],
        [!host.voucherinfo.voucherno, '不存在流程单据'],
        [host.vostate !== 'browse', '编辑状态不能查看'],
        [!cversion, '无流程数据'],
        [cstate === '通过' || cstate === '驳回', '流程已处理完毕'],
      ]
      // The first obstacle that applies is the one reported, so their order matters: a form in
      // editing without any steps says 无流程数据, not 编辑状态不能查看.
      const obstacle = obstacles.find(([isThere]) => isThere)
      if (obstacle) return toast.failure(obstacle[1])
      // A new id for each opening changes the flag even when the same flow is shown twice.
      host.flowviewflag = uuid()
      host.flowvisible = true
    },
  } satisfies ApprovalPart
}
