import { isRefused, type OpReply } from '@common/reply'
import { withBusy } from '@/lib/busy'
import { alertBox, msg } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { fetchRule, lacksSpecial, newPasswordFault, type CharacterKinds, type PasswordRule } from './rule'

/** What the user typed. */
export interface TypedPasswords {
  old: string
  password: string
  confirmation: string
}

export interface PasswordChange {
  user: string
  typed: TypedPasswords
  rule: PasswordRule
  kinds: CharacterKinds
}

/** Saves a new password and gives the new session flag; nothing when it was refused, which the user has read. */
export function changePassword({ user, typed, rule, kinds }: PasswordChange): Promise<string | undefined> {
  return withBusy('数据处理中...', async () => {
    // The first request for the rule may have met a lost connection.
    const current = rule.PassCount === undefined ? await fetchRule() : rule
    const fault = newPasswordFault({ ...typed, rule: current, kinds })
    if (fault) return tell(fault)
    const values = { oldpwd: typed.old, user, pwd: typed.password }
    const reply = await callOperation<OpReply<string>>('savepwd', values)
    return isRefused(reply) ? tell(reply.msg || '操作失败') : String(reply.result ?? '')
  })
}

function tell(fault: string): undefined {
  if (fault === lacksSpecial) void alertBox(fault)
  else msg(fault)
}
