/** The forms that older browsers know. */
interface OlderRoot {
  webkitRequestFullScreen?(): void
  mozRequestFullScreen?(): void
}
interface OlderDocument {
  webkitFullscreenElement?: Element | null
  mozFullScreenElement?: Element | null
  webkitCancelFullScreen?(): void
  mozCancelFullScreen?(): void
}

export function toggleFullScreen(): void {
  const page: Document & OlderDocument = document
  const root: HTMLElement & OlderRoot = document.documentElement
  const isFull = page.fullscreenElement ?? page.webkitFullscreenElement ?? page.mozFullScreenElement

  if (root.requestFullscreen) {
    const change = isFull ? page.exitFullscreen() : root.requestFullscreen()
    change.catch((error: unknown) => console.warn('The browser refused to change full screen', error))
  } else if (root.webkitRequestFullScreen) {
    if (isFull) page.webkitCancelFullScreen?.()
    else root.webkitRequestFullScreen()
  } else if (isFull) page.mozCancelFullScreen?.()
  else root.mozRequestFullScreen?.()
}

const changeEvents = [
  'fullscreenchange',
  'mozfullscreenchange',
  'webkitfullscreenchange',
  'msfullscreenchange',
]

/** Calls back on every change; the returned function ends that. */
export function onFullScreenChange(callback: () => void): () => void {
  for (const name of changeEvents) document.addEventListener(name, callback)
  return () => changeEvents.forEach((name) => document.removeEventListener(name, callback))
}
