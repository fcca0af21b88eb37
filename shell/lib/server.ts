import type { Params } from '@shell/device'
import { companyTime, setCompanyTime } from './company-time'
import { getDateTime } from './dates'
import { encode } from './encoding'
import { failureOf, sendRequest, succeeded, type Reply } from './request'
import { isAccepted, keepSession, needsSignIn, signInAgain } from './sign-in'
import { stored } from './storage'

export { accepted, baseurl, failureOf, getServerType, geturl, replyIn, succeeded, Undecided } from './request'
export type { Reply } from './request'

/**
 * These two always end in a reply; without a connection it is { bsuc: false, data: the failure }. Values travel as
 * they are: encode those that the operation expects encoded.
 */
export const getasync = <Result>(operation: string, params?: Params) => ask<Result>('GET', operation, params)
export const postasync = <Result>(operation: string, params?: Params) =>
  ask<Result>('POST', operation, params)

const ask = <Result>(method: 'GET' | 'POST', operation: string, params?: Params) =>
  inSession(() => {
    // A token ends with its session, so each try takes a new one.
    const token = params?.userinfo === undefined ? {} : { userinfo: getUserInfo() }
    return sendRequest<Result>(method, operation, params && { ...params, ...token })
  })

/**
 * Sends something in the user's session. One that has run out is renewed, and then it goes out once more: the server had
 * refused it before it did anything. Whoever still has no session then has got no answer.
 */
export async function inSession<Result>(send: () => Promise<Reply<Result>>): Promise<Reply<Result>> {
  await keepSession()
  const refused = await send()
  if (!refused.nosession) return refused
  const renewal = await signInAgain()
  const isRenewed = renewal && isAccepted(renewal) && !needsSignIn()
  const reply = isRenewed ? await send() : refused
  if (!reply.nosession) return reply
  const reason = renewal?.undecided ? { msg: failureOf(renewal), data: renewal.data } : {}
  return { ...reply, ...reason, undecided: true }
}

let askingTime: Promise<void> | undefined

/** Tokens hold it, and a phone's own clock may be days off. */
export const askCompanyTime = (): Promise<void> =>
  (askingTime ??= sendRequest('GET', 'systime')
    .then((reply: Reply & { time?: string }) => {
      if (succeeded(reply)) setCompanyTime(reply.time ?? '')
    })
    .finally(() => {
      askingTime = undefined
    }))

/**
 * The token that signs a request or a page on. It holds the time, so each use takes a new one, and the session with
 * which it ends.
 */
export function getUserInfo(): string {
  const parts = [stored('usercode'), stored('password'), getDateTime(companyTime())]
  const session = stored('session')
  return encodeURIComponent(encode([...parts, ...(session ? [session] : [])].join('&')))
}
