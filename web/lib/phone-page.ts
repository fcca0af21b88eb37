import { appCalls, appMessageKinds, phonePageObject, type PhonePage } from '@common/bridge'
import { pressEscape } from '@/kit/escape-key'
import { isUserAsked } from '@/kit/mask'
import { closeNewest } from './back-entry'
import { postAppMessage } from './bridge'
import { answerPhone, isAskedAtBack } from './phone-around'
import { doubtSession, signInOver } from './session-doubt'
import { hasFailedSince, holdsEntries, isAtWork } from './unsaved'

/** The app signs in again before it answers. Older ones never do. */
const patience = 8000

let hearToken: (userinfo?: string) => void = () => undefined

/** For a page that the phone app shows: what the app asks and tells it, and how. */
export function standInPhone(backButton: Pick<PhonePage, 'closeNewest'>): void {
  /** When what the app waits for was begun or found. */
  let savingSince = 0
  let isSaving = false
  const page: PhonePage = {
    holdsUnsaved() {
      const holds = holdsEntries(window, true)
      const wasSaving = isSaving
      isSaving = holds && isAtWork(window) && !signInOver.isShown
      if (isSaving && !wasSaving) savingSince = Date.now()
      return isSaving ? 'saving' : holds
    },
    hasFailed: () => hasFailedSince(window, savingSince),
    closeNewest() {
      if (signInOver.isShown) return false
      if (isUserAsked()) return pressEscape()
      // Scripts make entries in the history, too.
      return (isAskedAtBack() && closeNewest()) || backButton.closeNewest()
    },
    // The browser itself tells only of a network that was off, not of one without a way to the server.
    reconnected: () => window.dispatchEvent(new Event('online')),
    sessionLost: () => void doubtSession(),
    takeToken: (userinfo) => hearToken(decodeURIComponent(userinfo)),
  }
  Reflect.set(window, phonePageObject, page)
  answerPhone()
}

/** Nothing when no answer comes. */
export function askPhoneForToken(): Promise<string | undefined> {
  return new Promise((resolve) => {
    hearToken = resolve
    setTimeout(resolve, patience)
    postAppMessage({ type: appMessageKinds.askToken, call: appCalls.none })
  })
}
