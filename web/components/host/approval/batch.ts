import { computed, watch } from 'vue'
import { ownOpinions } from '@common/flow/opinions'
import { parseRecord } from '@common/record-text'
import { shortened } from '@common/shortened'
import type { ApprovalReply } from '@common/wire/approval'
import { taskText, type ApprovalTask } from '@/lib/actions/flow'
import { reloadAppTasks } from '@/lib/bridge'
import { alertBox, toast } from '@/lib/messages'
import { callOperation, Refusal } from '@/lib/request/operation'
import { tellLists } from '@/lib/stored-records'
import { getLang, listed } from '@/lib/translation'
import { doOnce } from '../acts'
import type { ApprovalPart, ApprovalState } from '../approval'
import type { FormHost, Row } from '../host'
import { isRefusal } from './change-state'

/** An opinion that was offered gives way to the one for the next decision. What somebody has written stays. */
export const nextOpinion = (memo: string, next: string, offered: readonly string[]): string =>
  offered.includes(memo) ? next : memo

const batchOpinions = () => ({ 1: getLang('同意'), 0: getLang('驳回') })

type Choice = Pick<ApprovalState, 'spvisible' | 'batchapprovetype' | 'batchapprovememo'>

/** How the window for several tasks begins. */
export const begunChoice = () => ({ batchapprovetype: '1', batchapprovememo: batchOpinions()[1] })

/** What is decided in that window. */
export const batchChoice = (host: Choice): Choice & Pick<ApprovalState, 'statechange'> => ({
  spvisible: false,
  ...begunChoice(),

  statechange() {
    const opinions = batchOpinions()
    const next = opinions[host.batchapprovetype === '0' ? 0 : 1]
    host.batchapprovememo = nextOpinion(host.batchapprovememo, next, Object.values(opinions))
  },
})

/**
 * Tells which tasks somebody has decided on, taken back or changed while the user was about to decide: lists drop their
 * ticks. What the user sends runs in the function that this gives.
 */
export function watchTasks(
  host: Pick<ApprovalState, 'spvisible'>,
  chosen: () => readonly (ApprovalTask & { ctitle?: unknown })[],
): <Answer>(send: () => Promise<Answer>) => Promise<Answer> {
  let isSending = false
  watch(
    () => (host.spvisible ? chosen() : []),
    (now, before) => {
      if (isSending || !host.spvisible) return
      const left = new Set(now.map((task) => taskText(task)))
      const gone = before.filter((task) => !left.has(taskText(task)))
      if (!gone.length) return
      if (!now.length) host.spvisible = false
      const names = listed(gone.map(({ ctitle, cvoucherid }) => String(ctitle ?? cvoucherid)))
      const told = getLang('以下单据已在别处审批、被撤回或被修改，请在列表中核对：{0}')
      void alertBox(told.replace('{0}', () => shortened(names, 200)))
    },
    { flush: 'sync' },
  )
  return async (send) => {
    isSending = true
    try {
      return await send()
    } finally {
      isSending = false
    }
  }
}

/** Decides on the tasks that the user has picked in a list. */
export const batchApproval = (host: FormHost) => {
  const sending = watchTasks(host, () => (host.userdata.verysel ?? []).map(taskOf))
  // Nobody expects that the next tasks are to be rejected because the last ones were.
  watch(
    () => host.spvisible,
    (isOpen) => isOpen || Object.assign(host, begunChoice()),
  )
  return {
    ...batchChoice(host),

    batchtitles: computed(() => (host.userdata.verysel ?? []).map(({ ctitle }) => String(ctitle ?? ''))),

    async doSp1() {
      const { userdata, batchapprovetype: decision, batchapprovememo: memo } = host
      const tasks = (userdata.verysel ?? []).map(taskOf)
      if (!tasks.length) return toast.hint('无选择项')
      if (!memo) return toast.hint('请输入审批意见')
      const act = batchDecision(tasks, decision, memo)
      const done = () => {
        tellDecided(tasks)
        host.loadListData(taskList, {})
        host.spvisible = false
        userdata.verysel = []
      }
      const failed = (error: unknown) => isRefusal(error) && host.refreshList(taskList)
      const send = () => doOnce('审批处理中...', host, tasksText(tasks), { ...act, done, failed })
      if (await sending(send)) toast.note('审批完毕')
    },

    spClose() {
      void host.readAgain()
    },
  } satisfies ApprovalPart
}

/** The grid in which every work list shows its tasks. */
export const taskList = 'grid_vi_bs_dsdj'

function taskOf({
  cvoucherno,
  cvoucherid,
  cnodeid,
  cversion,
  changes,
  ctitle,
}: Row): ApprovalTask & { ctitle: unknown } {
  return {
    ctitle,
    ...(changes !== undefined && { changes: String(changes) }),
    cvoucherno: String(cvoucherno),
    cvoucherid: String(cvoucherid),
    cnodeid: String(cnodeid),
    cversion: String(cversion),
  }
}

export const tasksText = (tasks: readonly ApprovalTask[]) => tasks.map((task) => taskText(task)).join(',')

/** One decision on several tasks: "1" agrees, "0" rejects. */
export const batchDecision = (tasks: readonly ApprovalTask[], ispass: string, memo: string) => ({
  name: ispass === '0' ? '驳回' : '同意',
  send: async () => {
    const changes = tasks.map((task) => task.changes ?? '')
    const decision = {
      info: tasksText(tasks),
      ...(changes.some(Boolean) && { changes: changes.join(',') }),
      ispass,
      memo: sentOpinion(memo),
    }
    return decided(await callOperation('sysrun_flowvery', decision))
  },
})

/** Open lists and boards show the records as they are after such a decision, and the phone app its tasks. */
export function tellDecided(tasks: readonly ApprovalTask[]): void {
  reloadAppTasks()
  for (const model of new Set(tasks.map(({ cvoucherno }) => cvoucherno))) tellLists(model)
}

/** An opinion that was offered and left as it was goes out untranslated, so that each reader gets it in their language. */
export const sentOpinion = (memo: string): string => ownOpinions.find((own) => getLang(own) === memo) ?? memo

/** Decisions are answered without `bsuc`, and by some servers as text. */
export function decided(answer: unknown): ApprovalReply {
  const reply = parseRecord<ApprovalReply>(answer) ?? {}
  const { success } = reply
  if (!success || success === '0' || success === 'false') throw new Refusal(reply)
  return reply
}
