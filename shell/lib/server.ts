import type { AnyOperationName, Answer, Sends } from '@common/operations'
import type { Params } from '@shell/device'
import { companyTime, setCompanyTime } from './company-time'
import { getDateTime } from './dates'
import { encode } from './encoding'
import { failureOf, sendRequest, succeeded, type Reply } from './request'
import { isAccepted, keepSession, needsSignIn, signInAgain } from './sign-in'
import { stored } from './storage'

export { accepted, baseurl, failureOf, getServerType, geturl, replyIn, succeeded, Undecided } from './request'
export type { Reply } from './request'

/** What an operation takes. Phone pages encode the values that it expects encoded. */
type Sent<Name extends AnyOperationName> = { [Field in keyof Sends<Name>]: unknown } & {
  /** Signs the request on. */
  userinfo?: string
}
type ReplyTo<Name extends AnyOperationName> = Reply & Answer<Name>

/**
 * These two always end in a reply; without a connection it is { bsuc: false, data: the failure }. Values travel as
 * they are: encode those that the operation expects encoded.
 */
export const getasync = <Name extends AnyOperationName>(operation: Name, params?: Sent<Name>) =>
  askByName(operation, params, 'GET') as Promise<ReplyTo<Name>>
export const postasync = <Name extends AnyOperationName>(operation: Name, params?: Sent<Name>) =>
  askByName(operation, params, 'POST') as Promise<ReplyTo<Name>>

/** For stored call texts, which may know operations that the app doesn't. */
export const askByName = (operation: string, params: Params | undefined, method: 'GET' | 'POST') =>
  inSession(() => sendRequest(operation, withNewToken(params), method))

/** A token ends with its session, so each try has its own. */
const withNewToken = (params?: Params): Params | undefined =>
  params?.userinfo === undefined ? params : { ...params, userinfo: getUserInfo() }

/**
 * Sends something in the user's session. One that has run out is renewed, and then it goes out once more: the server had
 * refused it before it did anything. Whoever still has no session then has got no answer.
 */
export async function inSession<Result>(send: () => Promise<Reply<Result>>): Promise<Reply<Result>> {
  await keepSession()
  const first = await send()
  if (!first.nosession) return first
  const renewal = await signInAgain()
  const isRenewed = renewal && isAccepted(renewal) && !needsSignIn()
  const reply = isRenewed ? await send() : first
  if (!reply.nosession) return reply
  const reason = renewal?.undecided ? { msg: failureOf(renewal), data: renewal.data } : {}
  return { ...reply, ...reason, undecided: true }
}

let askingTime: Promise<void> | undefined

/** Tokens hold it, and a phone's own clock may be days off. */
export const askCompanyTime = (): Promise<void> =>
  (askingTime ??= sendRequest('systime', undefined, 'GET')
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
