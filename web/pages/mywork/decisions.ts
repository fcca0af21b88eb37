/*
 * Lets the user decide on all ticked tasks at once, or mark ticked notices as read. The ticks in
 * the host's lists are the shared state: showSp sorts out what can't be decided here and opens the
 * dialog, and doSp1 sends the decision for what is still ticked. After a settled call the lists
 * are loaded again.
 */
import { computed } from 'vue'
import { isOn } from '@common/design'
import { say, type Sentence } from '@common/sentence'
import { confirm, toast } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import type { HostFeature } from '@/components/host'
import type { ApprovalState } from '@/components/host/approval'
import {
  batchChoice,
  batchDecision,
  begunChoice,
  tasksText,
  tellDecided,
  watchTasks,
} from '@/components/host/approval/batch'
import type { WorkLists } from './lists'
import type { Records } from './records'
import type { WorkItem } from './work'

type ApprovalDialog =
  'spvisible' | 'batchapprovetype' | 'batchapprovememo' | 'batchtitles' | 'statechange' | 'doSp1'

/** One decision on all ticked tasks, and reading notices. */
export interface Decisions extends Pick<ApprovalState, ApprovalDialog> {
  /** Asks for a decision on the ticked tasks. */
  showSp(): void
  /** The same for one task alone. */
  itemSp(item: WorkItem): void
  /**
   * Marks the ticked notices as read, without the approval dialog.
   */
  setRead(): Promise<void>
}

/** What a decision is about to be sent for: ticks also count where the search hides them. */
export function chosenText({ tickedItems: { length }, hiddenTicks }: WorkLists): Sentence {
  // With 5 ticks of which 2 are hidden by the search, both numbers are told; with none hidden,
  // only the 5.
  return hiddenTicks
    ? say`已选 ${length} 项，其中 ${hiddenTicks} 项不在当前搜索结果中`
    : say`已选 ${length} 项`
}

/** The open record takes signatures, and the dialog doesn't. */
const needsSignature = ({ bsign }: WorkItem) => isOn(bsign)

export const decisions: HostFeature<Decisions, WorkLists & Records> = (host) => {
  const sending = watchTasks(host, () => host.tickedItems)
  return {
    ...batchChoice(host),
    batchtitles: computed(() => host.tickedItems.map(({ ctitle }) => ctitle)),

    // Tasks that need a signature lose their tick and are left to their own records. Of 3 ticked
    // tasks with 1 to sign, the dialog opens for 2; if all need one, it stays shut.
    showSp() {
      if (!host.tickedItems.length) return toast.hint('未选择审批任务')
      const signed = host.tickedItems.filter(needsSignature)
      for (const item of signed) item.bck = false
      if (signed.length) toast.warning(say`${signed.length} 项需要签名，请逐一打开单据审批`, 6000)
      if (!host.tickedItems.length) return
      Object.assign(host, { ...begunChoice(), spvisible: true })
    },

    // Clears every other tick first, as the dialog decides on whatever is ticked.
    itemSp(item) {
      if (needsSignature(item)) return host.openVoucher(item, true)
      for (const other of host.arrdetail) other.bck = false
      item.bck = true
      host.showSp()
    },

    // The tasks are taken once at the start, so the ones sent are also the ones told as decided,
    // even if the ticks change meanwhile. After a failure the dialog stays open for another try,
    // unless no ticked task is left.
    async doSp1() {
      const { tickedItems: tasks, batchapprovetype: ispass, batchapprovememo: memo } = host
      if (!tasks.length) return toast.hint('未选择审批任务')
      const act = batchDecision(tasks, ispass, memo)
      const isSettled = await sending(() => host.settle('审批处理中...', tasksText(tasks), act))
      if (isSettled || !host.tickedItems.length) host.spvisible = false
      if (!isSettled) return
      toast.note('审批完毕')
      tellDecided(tasks)
      await host.loadVeryData()
    },

    async setRead() {
      // The keys are joined before the question is asked, so ticks changed meanwhile don't alter
      // what is sent. An empty string means that nothing is ticked.
      const keys = host.tickedItems.map((notice) => notice.bs_flowdetail_autoid).join(',')
      if (!keys) return toast.hint('请选择知会事项')
      const { tickedItems, hiddenTicks } = host
      const question = say`已选 ${tickedItems.length} 项，其中 ${hiddenTicks} 项不在当前搜索结果中，确定都置为已读吗`
      // Only ticks that the search hides call for a question; visible ones are sent at once.
      if (hiddenTicks && !(await confirm(question, '置为已读'))) return
      const isSettled = await host.settle('已读处理中...', keys, {
        name: '已读',
        send: () => callOperation('sysrun_approveread', { keys }),
      })
      if (!isSettled) return
      toast.note('处理完毕')
      await host.loadVeryData()
    },
  }
}
