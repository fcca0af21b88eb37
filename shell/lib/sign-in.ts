import { device } from '@shell/device'
import { encode } from './encoding'
import { failureOf, postasync, succeeded, type Reply } from './server'
import { forget, stored } from './storage'
import { toast } from './toast'

export interface SignInReply extends Reply {
  code?: number | string
  /** 1 has the user change the password first. */
  loginpwd?: number | string
  /** Until the password expires. */
  pwddays?: number | string
  info?: string
}

let session = ''
/** A stored password that the server takes no longer. Asking on with it would lock the user out. */
let refused: string | undefined

/** `password` is the encoded text, as it is stored too. */
export async function requestSignIn(code: string, password: string): Promise<SignInReply> {
  const { brand, model } = device.phone
  const reply: SignInReply = await postasync('sysrun_login', {
    code,
    pwd: password,
    fromportal: 1,
    logo: brand,
    devtype: model,
    cid: await device.push.clientId().catch(() => ''),
    usrtype: 'all',
  })
  if (isAccepted(reply)) {
    session = reply.info ?? ''
    refused = undefined
  } else if (isRefusal(reply) && password === stored('password')) {
    refused = password
  }
  return reply
}

export const isAccepted = (reply: SignInReply): boolean => succeeded(reply) || Number(reply.result) === 1

/** A lost connection refuses nobody. */
export const isRefusal = (reply: SignInReply): boolean => !isAccepted(reply) && !(reply.data instanceof Error)

let running: Promise<void> | undefined

/**
 * Renews the session of the signed-in user, before lists load and while they are open. A refusal is shown once; from
 * then on this does nothing until the next sign-in.
 */
export const signInAgain = (): Promise<void> =>
  (running ??= renew().finally(() => {
    running = undefined
  }))

async function renew(): Promise<void> {
  const user = stored('usercode')
  if (!canAsk()) return
  const reply = await requestSignIn(user, stored('password'))
  if (isRefusal(reply) && stored('usercode') === user) toast.failure(failureOf(reply))
}

/** Whether there is a user with whom the server can be asked by itself, as timers do. */
export const canAsk = (): boolean => Boolean(stored('usercode')) && stored('password') !== refused

/** What uploads carry in their header `token`. */
export const sessionToken = (): string => encode(`${stored('usercode')}&${session}`)

/** At launch: nobody is signed in whose password isn't to be remembered. */
export function forgetUnlessRemembered(): void {
  if (stored('remember') !== '1') forget('usercode', 'password')
}
