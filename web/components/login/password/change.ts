import { isRefused } from '@common/reply'
import { isSameCode } from '@common/same-code'
import { tellPasswordChanged } from '@/lib/bridge'
import { withBusy } from '@/lib/busy'
import { alertBox, toast } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { signOn } from '@/lib/session'
import { store } from '@/lib/store'
import { getPhrase } from '@/lib/translation'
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
  /** The new passwords of tries without an answer: the server may have one of them already. */
  const unheard = new Set<string>()

  /** Saves a new password and gives the new session flag; nothing when it was refused, which the user has read. */
  return ({ user, typed, rule, kinds }: PasswordChange): Promise<string | undefined> =>
    withBusy('数据处理中...', async () => {
      // The first request for the rule may have met a lost connection.
      const current = rule.PassCount === undefined ? await fetchRule() : rule
      const fault = newPasswordFault({ ...typed, rule: current, kinds })
      if (fault) return tell(fault)
      const pwd = typed.password
      const save = (oldpwd: string) =>
        callOperation('savepwd', { oldpwd, user, pwd }).catch((failure) => {
          unheard.add(pwd)
          throw failure
        })
      let reply = await save(typed.old)
      for (const earlier of isRefused(reply) ? unheard : []) {
        const outcome = await signOn(user, earlier)
        if (!outcome.bsuc) continue
        // The old password is wrong because that one has taken its place.
        reply = earlier === pwd ? { bsuc: true, result: outcome.info } : await save(earlier)
        if (isRefused(reply)) reply.msg = getPhrase('上次填写的新密码已经生效。', reply.msg || '操作失败')
        break
      }
      if (isRefused(reply)) return tell(reply.msg || '操作失败')
      tellApp(user, pwd)
      return String(reply.result ?? '')
    })
}

/** The phone app around the page signs its user on by the password. On its pages somebody else may change theirs. */
function tellApp(user: string, password: string): void {
  if (isSameCode(user, store.get('username'))) tellPasswordChanged(password)
}

function tell(fault: string): undefined {
  if (fault === lacksSpecial) void alertBox(fault)
  else toast.note(fault)
}
