import { isRefused, type OpReply } from '@common/reply'
import { withBusy } from '@/lib/busy'
import { alertBox, toast } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { signOn } from '@/lib/session'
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

/** Changes passwords for one form, as often as it takes. */
export function passwordChange() {
  /** The new password of a try without an answer: the server may have it already. */
  let unheard = ''

  /** Saves a new password and gives the new session flag; nothing when it was refused, which the user has read. */
  return ({ user, typed, rule, kinds }: PasswordChange): Promise<string | undefined> =>
    withBusy('数据处理中...', async () => {
      // The first request for the rule may have met a lost connection.
      const current = rule.PassCount === undefined ? await fetchRule() : rule
      const fault = newPasswordFault({ ...typed, rule: current, kinds })
      if (fault) return tell(fault)
      const { old: oldpwd, password: pwd } = typed
      const reply = await callOperation<OpReply<string>>('savepwd', { oldpwd, user, pwd }).catch(
        (failure) => {
          unheard = pwd
          throw failure
        },
      )
      if (!isRefused(reply)) return String(reply.result ?? '')
      // The old password is wrong then, and the new one signs in.
      const outcome = pwd === unheard ? await signOn(user, pwd) : undefined
      return outcome?.bsuc ? outcome.info : tell(reply.msg || '操作失败')
    })
}

function tell(fault: string): undefined {
  if (fault === lacksSpecial) void alertBox(fault)
  else toast.note(fault)
}
