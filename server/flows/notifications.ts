import type { Db } from '../core/database'
import { sendMessage } from '../core/messages'
import { personName } from '../core/person-name'
import { isOn } from '../../common/design'
import type { Task } from './engine'
import { nodeOf, type Flow } from './flow'
import type { Outside } from './outside'
import type { Result, Run } from './runs'

interface FlowEvent {
  run: Run
  flow: Flow
  result: Result
  /** What has come to people. */
  newTasks: Task[]
  now: Date
  /** Who caused it. */
  person: string
  /** What they said. */
  memo: string
  outside: Outside | undefined
}

const endings: Partial<Record<Result, string>> = {
  passed: '审批通过',
  rejected: '被驳回',
  returned: '被退回',
}

/** Tells approvers what waits for them, and the submitter how it ended. */
export function sendNotifications(db: Db, event: FlowEvent): void {
  const { run, result, newTasks, now, person, memo } = event
  const submitter = personName(db, run.submitter)
  for (const task of newTasks) {
    const body = `${submitter}提交了${run.title}，${task.kind === 'notice' ? '请查看' : '等待你审批'}`
    sendMessage(db, now, {
      person: task.person,
      title: task.kind === 'notice' ? '知会事项' : run.urgent ? '加急审批' : '待办审批',
      body,
      address: addressOf(run, task),
    })
    remind(db, event, task, body)
  }
  const ending = endings[result]
  if (!ending || run.submitter === person) return
  sendMessage(db, now, {
    person: run.submitter,
    title: '审批结果',
    body: `${run.title} ${ending}${memo && result !== 'passed' ? `。${personName(db, person)}：${memo}` : ''}`,
    address: addressOf(run),
  })
}

/** Sends the message by the other ways, too, that the node asks for. */
function remind(db: Db, { flow, outside }: FlowEvent, { node, person }: Task, text: string): void {
  const { bwx, bemail, bmobile } = nodeOf(flow, node)?.meta.data ?? {}
  const found = db.one<{ mobile: string; email: string }>(
    'select mobile, email from people where code = ?',
    person,
  )
  if (isOn(bwx)) outside?.remind('app', person, text)
  if (isOn(bemail) && found?.email) outside?.remind('mail', found.email, text)
  if (isOn(bmobile) && found?.mobile) outside?.remind('sms', found.mobile, text)
}

/** What tasks are called where clients ask for them. */
export const taskTypes: Record<Task['kind'], string> = { notice: '0', approval: '1', work: '2', auto: '' }

/** The record in its form, with the task that the person has on it. */
export function addressOf(run: Run, task?: Task): string {
  const values = {
    formid: run.form,
    key: run.record_key,
    ...(task && { type: taskTypes[task.kind], node: task.node, detailid: String(task.id) }),
  }
  return `#/show?${new URLSearchParams(values).toString()}`
}
