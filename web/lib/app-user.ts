import { shallowRef } from 'vue'
import { decode } from './encoding'
import { failureText } from './request/failure'
import { checkLogin, checkOnLine } from './session'
import { endDoubts, onSessionDoubt } from './session-doubt'
import { store } from './store'

/**
 * The phone app opens pages with a token that signs its user on. It holds the password, so it stays in the page's memory
 * alone.
 */
let token = ''
let isWatching = false
let signingOn: Promise<boolean> | undefined

/** Tells all open pages that the password in their tokens is an old one. */
const changeKey = 'zolva_pwdchanged'

/** Why the app's user is not signed on. The page is not shown then. */
export const signOnFault = shallowRef<{ text: string; mayRetry: boolean }>()

/** Signs on whoever has opened the page in the phone app. */
export async function signOnAppUser(userinfo = token): Promise<void> {
  token = userinfo
  store.set('mobiletype', 'app')
  watchOver()
  try {
    const isSignedOn = await signOnByToken()
    signOnFault.value = isSignedOn ? undefined : { text: '登录失败', mayRetry: false }
  } catch (error) {
    signOnFault.value = { text: failureText(error), mayRetry: true }
  }
}

/** Whether the user of the app is signed on now. All who ask at the same time share one answer. */
export function signOnByToken(): Promise<boolean> {
  signingOn ??= signOn().finally(() => (signingOn = undefined))
  return signingOn
}

async function signOn(): Promise<boolean> {
  const used = token
  if (!used) return false
  const [user] = decode(used).split('&')
  // Their session is alive already for all pages after the first.
  if (user && user === store.get('username') && (await checkLogin())) return true
  const { data } = await checkOnLine(used)
  const isSignedOn = Number((data as { bsuc?: unknown }).bsuc) === 1
  // One that is refused would only lock the user out.
  if (!isSignedOn && token === used) token = ''
  return isSignedOn
}

/** Each use of a token with the old password would count as a failed sign-in. */
export function dropTokens(): void {
  token = ''
  store.set(changeKey, Date.now())
}

function watchOver(): void {
  if (isWatching) return
  isWatching = true
  addEventListener('storage', ({ key }) => {
    if (key === changeKey) token = ''
  })
  onSessionDoubt(() => void signOnByToken().then(endDoubts, () => endDoubts(false)))
}
