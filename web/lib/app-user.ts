import { shallowRef } from 'vue'
import { say, typed } from '@common/sentence'
import { confirmRisk } from './messages'
import { isInApp, isPhoneView } from './phone-around'
import { failureText } from './request/failure'
import { decided } from './request/transport-error'
import { checkLogin, signOnWithToken, storedSession, userOf } from './session'
import { endDoubts, onSessionDoubt } from './session-doubt'
import { getLang } from './translation'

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

/** Signs on whoever has opened the page in the phone app, or whom a link names. */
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
  const present = storedSession()?.code
  // In the app this is so for all pages after the first.
  if (present === user && (await checkLogin())) return ''
  // Also when their session has run out: their pages are still open, and would go on as the other user.
  if (present && present !== user && !isInApp() && !(await mayReplace(present))) {
    dropTokens()
    return ''
  }
  const reason = await signOnWith(token)
  // The app's session may have ended since it began, and the token with it.
  const fresh = reason && (await askToken())
  return fresh ? signOnWith(fresh) : reason
}

/** Anybody can send a link with a token of their own, and what its reader enters from then on would be theirs. */
const mayReplace = (present: string): Promise<boolean> =>
  confirmRisk(
    [
      getLang(say`当前登录的用户：${typed(present)}`),
      getLang(say`此链接要求改用另一用户登录：${typed(user)}`),
      getLang('确定后，此浏览器中的所有页面都将改用该用户。取消则仍以当前用户打开此页面。'),
    ].join('\n'),
  )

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
  decided(data)
  if (Number(data.bsuc) === 1) return ''
  // Another try with it would only lock the user out.
  if (token === used) token = ''
  return data.msg || '操作失败'
}

/** The page keeps no password of somebody who has signed out, or whom its reader doesn't want to be. */
export function dropTokens(): void {
  token = ''
}

function watchOver(): void {
  if (isWatching) return
  isWatching = true
  onSessionDoubt(() => void signOnByToken().then(endDoubts, () => endDoubts(false)))
}
