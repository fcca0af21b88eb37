import { encode } from '@shell/lib/encoding'
import { postasync, succeeded, type Reply } from '@shell/lib/server'
import { isAccepted, requestSignIn } from '@shell/lib/sign-in'

/** Changes a user's password, as often as it takes. */
export function passwordChange(user: string) {
  /** The new password of a try without an answer: the server may have it already. */
  let unheard = ''

  return async (old: string, password: string): Promise<Reply> => {
    const reply = await postasync('saveUserPwdForApp', {
      pwd: encode(old),
      pwd1: encode(password),
      usercode: encode(user),
    })
    if (reply.data instanceof Error) unheard = password
    if (succeeded(reply) || reply.data instanceof Error || password !== unheard) return reply
    // The old password is wrong then, and the new one signs in.
    return isAccepted(await requestSignIn(user, encode(password))) ? { bsuc: true } : reply
  }
}
