/** Does some work that moves what is on the page: at once, or after the click that somebody has begun on it. */
export function afterClick(work: () => void): void {
  if (!document.querySelector(':active')) return work()
  const waiting = new AbortController()
  const end = () => {
    waiting.abort()
    setTimeout(work)
  }
  for (const type of ['pointerup', 'pointercancel'])
    addEventListener(type, end, { capture: true, signal: waiting.signal })
}
