import { parseRecord } from '@common/record-text'
import type { ApprovalReply } from '@common/wire/approval'
import { certain } from '../request/earlier-answer'
import { failureText } from '../request/failure'
import { callOperation } from '../request/operation'
import { calling, type OnReply } from './call'

/** A selected row of the approval to-do list. */
export interface ApprovalTask {
  cvoucherno: string
  cvoucherid: string
  cnodeid: string
  cversion: string
  /** How often approvers had changed the record when the list showed it. Some servers don't tell. */
  changes?: string
}

/** Decides on several tasks at once: "1" agrees, "0" rejects. Calls back in every outcome. */
export async function doSp(
  tasks: readonly ApprovalTask[],
  ispass: string,
  memo: string,
  onReply?: (reply: ApprovalReply) => void,
  notify?: readonly string[] | null,
  notice?: string | null,
): Promise<void> {
  const request = {
    info: tasks.map((task) => taskText(task)).join(','),
    ispass,
    memo,
    notify: notify?.join(',') ?? '',
    notifymeo: notice ?? '',
  }
  const reply = await certain(callOperation('sysrun_flowvery', request))
    .then(parseRecord<ApprovalReply>)
    .catch((error: unknown) => ({ success: 0, bsuc: false, msg: failureText(error) }))
  onReply?.(reply)
}

/** Names a task where it is decided on. A batch asks for no signature. */
export function taskText(
  { cvoucherno, cvoucherid, cnodeid, cversion }: ApprovalTask,
  signature = '',
): string {
  return [cvoucherno, cvoucherid, cnodeid, cversion, 'sp', signature].join('^')
}

const requestFlow = calling('editflow', (key: string) => ({ key }))

export function editFlow(key: string, onReply?: OnReply): void {
  requestFlow(key, (reply) => {
    console.info(reply)
    onReply?.(reply)
  })
}
