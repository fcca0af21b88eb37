import { device } from '@shell/device'
import { companyTime } from './company-time'
import { getDate } from './dates'
import { encode } from './encoding'
import { events } from './events'
import { sendRequest, succeeded, type Reply } from './request'
import { forget, forgetPassing, store, stored, storeForNow } from './storage'
import { clearTable } from './store'
import { keepUserCard } from './user-card'

export interface SignInReply extends Reply {
  code?: number | string
  /** 1 has the user change the password first. */
  loginpwd?: number | string
  /** Until the password expires. */
  pwddays?: number | string
  info?: string
}

/** Whom this page of the app works for; nobody until somebody has signed in since it started. */
let activeUser = ''
/** The server takes the user's password no longer, or wants another one first. */
let isRefused = false

/** `password` is the encoded text, as it is stored too. */
export async function requestSignIn(code: string, password: string): Promise<SignInReply> {
  // The answer to a sign-out ends whatever session the browser has by then.
  if (telling) await telling
  const { brand, model } = device.phone
  const reply: SignInReply = await sendRequest('sysrun_login', {
    code,
    pwd: password,
    fromportal: 1,
    logo: brand,
    devtype: model,
    cid: await device.push.clientId().catch(() => ''),
    usrtype: 'all',
  })
  if (mustChange(reply)) return reply
  if (isAccepted(reply)) storeForNow('session', reply.info ?? '')
  // One that the server takes no longer would lock the user out, a little with each start of the app.
  else if (isRefusal(reply) && code === stored('usercode') && password === stored('password'))
    forget('password', 'dentity')
  return reply
}

export const isAccepted = (reply: SignInReply): boolean => succeeded(reply) || Number(reply.result) === 1

/** The password is right, but there is no session before another one is chosen. */
export const mustChange = (reply: SignInReply): boolean => isAccepted(reply) && Number(reply.loginpwd) === 1

/** A lost connection, a fault of the server or a name that is locked for a while says nothing about the password. */
export const isRefusal = (reply: SignInReply): boolean => !isAccepted(reply) && !reply.undecided

/** From now on the app works for this user. The password is encoded. */
export function beginSession(user: string, password: string, isRemembered: boolean): void {
  keepUser(user, password, isRemembered)
  tellBrowser()
  // The new session has ended the former one.
  forget('signedout')
}

function keepUser(user: string, password: string, isRemembered: boolean): void {
  const keep = isRemembered ? store : storeForNow
  keep('usercode', user)
  keep('password', password)
  activeUser = user
  isRefused = false
  triedAt = device.clock.now().getTime()
  events.emit('signedin')
}

const tellBrowser = () => device.storage.user.set(activeUser, stored('session'), getDate(companyTime()))

/** The user has chosen this password, or signed in with it over a page, maybe to another session. It is encoded. */
export async function takePassword(password: string): Promise<void> {
  const isRemembered = stored('remember') === '1'
  keepUser(stored('usercode'), password, isRemembered)
  if (isRemembered) store('dentity', password)
  await signInAgain()
}

/** Leaves nothing of the user on the phone, also when the app is closed at once. */
export async function endSession(): Promise<void> {
  forget('usercode', 'password', 'dentity', 'session', 'remember')
  activeUser = ''
  device.storage.user.forget()
  await clearTable('userInfo')
}

let telling: Promise<void> | undefined

/** Until the server hears of a sign-out, the session lives on there and its notices come to this phone. */
export const tellSignOut = (): Promise<void> =>
  (telling ??= sendSignOut().finally(() => {
    telling = undefined
  }))

async function sendSignOut(): Promise<void> {
  const usercode = stored('signedout')
  // Whoever has signed in since then has ended it.
  const isOpen = usercode && !device.storage.user.get()
  if (isOpen && (await sendRequest('sysrun_clearlogin', { usercode })).undecided) return
  forget('signedout')
}

/** Whether another page, of the app or of the web client, has signed this one's user out, or somebody else in. */
export const isOver = (): boolean =>
  Boolean(activeUser && stored('session')) && activeUser !== device.storage.user.get()

/** This page of the app works for nobody any more, whoever the others work for. */
export function leaveSession(): void {
  activeUser = ''
  forgetPassing()
}

/** When the session was renewed last, or should have been. */
let triedAt = 0
/** Milliseconds, far less than any session lasts. */
const renewedEvery = 600_000

/** Before a request in it. Only our own server says that a session has run out, so it is renewed before it can. */
export async function keepSession(): Promise<void> {
  const isDue = canAsk() && device.clock.now().getTime() - triedAt > renewedEvery
  if (running || isDue) await signInAgain()
}

let running: Promise<SignInReply | undefined> | undefined

/**
 * Renews the session of the signed-in user, and gives the answer to that. After a refusal it asks for the next sign-in
 * alone.
 */
export const signInAgain = (): Promise<SignInReply | undefined> =>
  (running ??= renew().finally(() => {
    running = undefined
  }))

async function renew(): Promise<SignInReply | undefined> {
  const [user, password] = [stored('usercode'), stored('password')]
  if (!user || !activeUser || isOver()) return undefined
  triedAt = device.clock.now().getTime()
  const reply = password ? await requestSignIn(user, password) : undefined
  if (reply) {
    if (stored('usercode') !== user) return undefined
    // Another one has come meanwhile.
    if (!['', password].includes(stored('password'))) return renew()
    isRefused = mustChange(reply) || isRefusal(reply)
    if (isAccepted(reply) && !isRefused && activeUser) {
      tellBrowser()
      keepUserCard(reply.data)
    }
  }
  if (needsSignIn()) events.emit('signinneeded')
  return reply
}

/** Whether the user has to sign in before the app can do so by itself again. */
export const needsSignIn = (): boolean => activeUser !== '' && (isRefused || !stored('password'))

/** Ends as soon as it can. */
export const whenSignedIn = (): Promise<void> =>
  new Promise((resolve) => {
    if (!needsSignIn()) return resolve()
    const stop = events.on('signedin', () => {
      stop()
      resolve()
    })
  })

/** Whether there is a user with whom the server can be asked by itself, as timers do. */
export const canAsk = (): boolean => activeUser !== '' && Boolean(stored('password'))

/** What uploads carry in their header `token`. */
export const sessionToken = (): string => encode(`${stored('usercode')}&${stored('session')}`)
