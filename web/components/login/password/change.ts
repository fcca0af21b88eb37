import { isRefused, type OpReply } from '@common/reply'
import { tellPasswordChanged } from '@/lib/bridge'
import { withBusy } from '@/lib/busy'
import { alertBox, toast } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { signOn } from '@/lib/session'
import { store } from '@/lib/store'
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
      // The old password is wrong then, and the new one signs in.
      const outcome = isRefused(reply) && pwd === unheard ? await signOn(user, pwd) : undefined
      if (isRefused(reply) && !outcome?.bsuc) return tell(reply.msg || '操作失败')
      tellApp(user, pwd)
      return outcome?.bsuc ? outcome.info : String(reply.result ?? '')
    })
}

/** The phone app around the page signs its user on by the password. On its pages somebody else may change theirs. */
function tellApp(user: string, password: string): void {
  if (user.toLowerCase() === store.get('username').toLowerCase()) tellPasswordChanged(password)
}

function tell(fault: string): undefined {
  if (fault === lacksSpecial) void alertBox(fault)
  else toast.note(fault)
}
