import { shallowRef } from 'vue'
import { isInApp, isPhoneView } from './phone-around'
import { failureText } from './request/failure'
import { checkLogin, signOnWithToken, storedSession, userOf } from './session'
import { endDoubts, onSessionDoubt } from './session-doubt'

/**
 * The phone app opens pages with a token that signs its user on, and makes a new one for a page that asks. Tokens hold
 * the password, so they stay in the page's memory alone.
 */
let token = ''
/** Whom the app has opened the page for. */
let user = ''
let isWatching = false
let signingOn: Promise<boolean> | undefined

/** Why the app's user is not signed on. The page is not shown then. */
export const signOnFault = shallowRef<{ reason: string; mayRetry: boolean }>()

/** Signs on whoever has opened the page in the phone app. */
export async function signOnAppUser(userinfo = token): Promise<void> {
  token = userinfo
  user = userOf(token) || user
  watchOver()
  try {
    const reason = await open()
    signOnFault.value = reason ? { reason, mayRetry: false } : undefined
  } catch (error) {
    signOnFault.value = { reason: failureText(error), mayRetry: true }
  }
}

/** Gives the reason when the user is refused. */
async function open(): Promise<string> {
  // Their session is alive already for all pages after the first.
  if (storedSession()?.code === user && (await checkLogin())) return ''
  const reason = await signOnWith(token)
  // The app's session may have ended since it began, and the token with it.
  const fresh = reason && (await askToken())
  return fresh ? signOnWith(fresh) : reason
}

/** Whether the user of the app is signed on now. All who ask at the same time share one answer. */
export function signOnByToken(): Promise<boolean> {
  signingOn ??= signOnAgain().finally(() => (signingOn = undefined))
  return signingOn
}

async function signOnAgain(): Promise<boolean> {
  if (!token && !isInApp()) return false
  // Who has signed out in this browser, or in as somebody else, means it.
  const session = storedSession()
  if (!session || (user && user !== session.code)) return false
  if (await checkLogin()) return true
  const latest = (await askToken()) ?? token
  return latest !== '' && !(await signOnWith(latest))
}

/** A token of the app as it is now; empty when the app has no user any more, and none where no app answers. */
async function askToken(): Promise<string | undefined> {
  if (!isPhoneView()) return undefined
  const { askPhoneForToken } = await import('./phone-page')
  return askPhoneForToken()
}

/** Gives the reason when the server refuses the token. */
async function signOnWith(used: string): Promise<string> {
  const { data } = await signOnWithToken(used)
  if (Number(data.bsuc) === 1) return ''
  // Another try with it would only lock the user out.
  if (token === used) token = ''
  return data.msg || '操作失败'
}

/** After the user has signed out, the page keeps no password. */
export function dropTokens(): void {
  token = ''
}

function watchOver(): void {
  if (isWatching) return
  isWatching = true
  onSessionDoubt(() => void signOnByToken().then(endDoubts, () => endDoubts(false)))
}
