import type { Waiting } from '@common/wire/waiting'
import { frameAround } from './frame-host'
import { callOperation } from './request/operation'

/** What pages tell each other when something else waits for the user. */
interface News {
  before: Waiting
  now: Waiting
}

/** Takes what the server says now, and tells all open lists when that differs from what it said before. */
export function waitingNews(): (now: Waiting | undefined) => void {
  let before: Waiting | undefined
  return (now) => {
    if (!now) return
    if (before && JSON.stringify(now) !== JSON.stringify(before)) {
      const channel = new BroadcastChannel('waiting')
      channel.postMessage({ before, now } satisfies News)
      channel.close()
    }
    before = now
  }
}

const tellAlone = waitingNews()
/** The phone app asks as often for its badge. */
const interval = 60_000
/** Questions that are on their way: without a session they wait until it is back. */
let asked = 0

/** Where no main frame asks the server all the time. */
async function askAlone(): Promise<void> {
  asked++
  const reply = await callOperation('sysrun_getwebmsg', {
    sys_auto: '1',
  }).catch(() => undefined)
  asked--
  tellAlone(reply?.result?.waiting)
}

/**
 * Runs `load` when something of this kind has come or gone: once, however many windows tell it. The server is asked at
 * once when the user comes back to the page or stores a record. Gives what ends it.
 */
export function followWaiting(kind: keyof Waiting, load: () => void): () => void {
  const frame = frameAround()
  const ask = () => void (frame ? frame.hearNews() : askAlone())
  const askInFront = () => document.visibilityState === 'visible' && ask()
  let known: string | undefined

  const news = new BroadcastChannel('waiting')
  news.onmessage = ({ data: { before, now } }: MessageEvent<News>) => {
    if (now[kind] === (known ?? before[kind])) return
    known = now[kind]
    load()
  }
  const records = new BroadcastChannel('records')
  records.onmessage = ask
  window.addEventListener('focus', askInFront)
  document.addEventListener('visibilitychange', askInFront)
  if (!frame) ask()
  const timer = frame ? 0 : window.setInterval(() => asked || askInFront(), interval)

  return () => {
    clearInterval(timer)
    news.close()
    records.close()
    window.removeEventListener('focus', askInFront)
    document.removeEventListener('visibilitychange', askInFront)
  }
}
