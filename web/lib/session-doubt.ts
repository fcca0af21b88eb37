import { phoneViewName } from '@common/bridge'

const doubt = 'zolva-session-doubt'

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

/** The server has refused something for want of a session. */
export function doubtSession(): void {
  outermost().dispatchEvent(new Event(doubt))
}

/**
 * Calls back when the page's session may be gone, or somebody has signed in in another window: from then on this page's
 * requests would go out in their name. The returned function ends that.
 */
export function onSessionDoubt(check: () => void): () => void {
  // A sign-in stores `info` when the rest of the session is there.
  const onStorage = ({ key, newValue }: StorageEvent) => key === 'info' && newValue && check()
  window.addEventListener(doubt, check)
  window.addEventListener('storage', onStorage)
  return () => {
    window.removeEventListener(doubt, check)
    window.removeEventListener('storage', onStorage)
  }
}
