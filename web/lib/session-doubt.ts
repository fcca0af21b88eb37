import { phoneViewName } from '@common/bridge'

const doubt = 'zolva-session-doubt'
/** Says to the other windows that a session which had run out goes on: nothing else in the store has changed. */
const backKey = 'zolva_sessionback'

export const tellSessionIsBack = (): void => localStorage.setItem(backKey, String(Date.now()))

type Answer = (isBack: boolean) => void

declare global {
  interface Window {
    /** Refused requests of this page and those inside it, which wait for the session. */
    sessionDoubts?: Set<Answer>
  }
}

/**
 * The outermost page of the client: it looks after the session for all pages inside it. The phone app around it is a
 * program of its own.
 */
function outermost(page: Window = window): Window {
  try {
    const isInside = page.name !== phoneViewName && page.parent !== page && page.parent.origin === page.origin
    return isInside ? outermost(page.parent) : page
  } catch {
    // A page of another origin stands around this one.
    return page
  }
}

export const isOutermost = () => outermost() === window

/**
 * The server has refused something for want of a session. Tells whether the page's own user has one again, which may
 * take as long as they need to sign in.
 */
export function doubtSession(): Promise<boolean> {
  const page = outermost()
  return new Promise((answer) => {
    page.sessionDoubts ??= new Set()
    page.sessionDoubts.add(answer)
    const isWatched = !page.dispatchEvent(new Event(doubt, { cancelable: true }))
    if (isWatched) return
    page.sessionDoubts.delete(answer)
    answer(false)
  })
}

/** Whether the user is asked to sign in over the page. Nothing is stored before that. */
export const signInOver = { isShown: false }

/** Answers those who wait: the session of the page's user is back, or it won't be. */
export function endDoubts(isBack: boolean): void {
  const answers = [...(window.sessionDoubts ?? [])]
  window.sessionDoubts?.clear()
  for (const answer of answers) answer(isBack)
}

/** Who looks after the session, the newest last. */
const watchers: (() => void)[] = []

/**
 * Calls back when the page's session may be gone, or somebody has signed in in another window: from then on this page's
 * requests would go out in their name. `endDoubts` says how it ended. The returned function ends the watch.
 */
export function onSessionDoubt(check: () => void): () => void {
  const isNewest = () => watchers.at(-1) === check
  const onDoubt = (event: Event) => {
    if (!isNewest()) return
    event.preventDefault()
    check()
  }
  // A sign-in stores `info` when the rest of the session is there, and a sign-out empties it.
  const onStorage = ({ key }: StorageEvent) => {
    if ((key === 'info' || key === backKey) && isNewest()) check()
  }
  watchers.push(check)
  window.addEventListener(doubt, onDoubt)
  window.addEventListener('storage', onStorage)
  return () => {
    watchers.splice(watchers.indexOf(check), 1)
    window.removeEventListener(doubt, onDoubt)
    window.removeEventListener('storage', onStorage)
    endDoubts(false)
  }
}
