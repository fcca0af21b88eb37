import { encode } from '@shell/lib/encoding'
import { getLang } from '@shell/lib/language'
import { failureOf, postasync, succeeded, type Reply } from '@shell/lib/server'
import { isAccepted, requestSignIn } from '@shell/lib/sign-in'

/** Changes a user's password, as often as it takes. */
export function passwordChange(user: string) {
  /** The new passwords of tries without an answer: the server may have one of them already. */
  const unheard = new Set<string>()

  async function save(old: string, password: string): Promise<Reply> {
    const reply = await postasync('saveUserPwdForApp', {
      pwd: encode(old),
      pwd1: encode(password),
      usercode: encode(user),
    })
    if (reply.undecided) unheard.add(password)
    return reply
  }

  return async (old: string, password: string): Promise<Reply> => {
    const reply = await save(old, password)
    if (succeeded(reply) || reply.undecided) return reply
    for (const earlier of unheard) {
      if (!isAccepted(await requestSignIn(user, encode(earlier)))) continue
      // The old password is wrong because that one has taken its place.
      const next = earlier === password ? { bsuc: true } : await save(earlier, password)
      if (succeeded(next)) return next
      return { ...next, msg: getLang('上次填写的新密码已经生效。') + getLang(failureOf(next)) }
    }
    return reply
  }
}
