import type { BrowserContext } from 'playwright-core'

/** What the line does to the requests that are sent from now on. */
export interface Line {
  /** Before a request goes out, and before its answer is heard, in milliseconds of the page. */
  delay: number
  /** A save is stored, and its answer lost. */
  isLost: boolean
}

interface Time {
  line: Line
  /** Lets that much time go by on the page, as fast as it can work. */
  pass(time: number): Promise<void>
  /** Whether requests are on their way. */
  isWaiting(): boolean
}

declare global {
  interface Window {
    time: Time
  }
}

/**
 * Gives the pages of a browser a time of their own: it stands still until `time.pass`, and then takes no longer than the
 * page works. So a course of many minutes takes seconds, and answers come in the same order each time.
 */
export const addTime = (context: BrowserContext) =>
  context.addInitScript(() => {
    if (window !== top) return
    const later = setTimeout.bind(window)
    const timers = new Map<number, { at: number; work: () => void }>()
    const start = Date.now()
    let now = 0
    let last = 0

    function begin(work: unknown, delay = 0, isRepeated = false, given: unknown[] = []): number {
      const id = ++last
      const set = () =>
        timers.set(id, { at: now + Math.max(isRepeated ? 10 : 1, Number(delay) || 0), work: run })
      function run(): void {
        if (isRepeated) set()
        if (typeof work === 'function') work(...given)
      }
      set()
      return id
    }
    const end = (id: unknown) => void timers.delete(Number(id))
    Object.assign(window, {
      setTimeout: (work: unknown, delay?: number, ...given: unknown[]) => begin(work, delay, false, given),
      setInterval: (work: unknown, delay?: number, ...given: unknown[]) => begin(work, delay, true, given),
      requestIdleCallback: (work: unknown) =>
        begin(work, 1, false, [{ didTimeout: false, timeRemaining: () => 10 }]),
      requestAnimationFrame: (work: (now: number) => void) => begin(() => work(now), 16),
      ...{ clearTimeout: end, clearInterval: end, cancelIdleCallback: end, cancelAnimationFrame: end },
    })
    window.Date = class extends Date {
      constructor(...given: []) {
        super(...((given.length ? given : [start + now]) as []))
      }
      static override now = () => start + now
    } as DateConstructor
    performance.now = () => now

    /** Requests and code that are really on their way. */
    let coming = 0
    async function rest(): Promise<void> {
      for (let quiet = 0; quiet < 2; quiet = coming ? 0 : quiet + 1) await new Promise((goOn) => later(goOn))
    }

    /** Code that comes late is announced by links, and has come when it has run. */
    function awaitCode(link: Node): void {
      if (!(link instanceof HTMLLinkElement) || !/^(modulepreload|stylesheet)$/.test(link.rel)) return
      const code = Object.assign(document.createElement('script'), { type: 'module', src: link.href })
      const awaited = link.rel === 'stylesheet' ? link : code
      coming++
      for (const type of ['load', 'error']) awaited.addEventListener(type, () => coming--)
      if (awaited === code) document.head.append(code)
    }
    const links = new MutationObserver((changes) => {
      for (const { addedNodes } of changes) addedNodes.forEach(awaitCode)
    })
    addEventListener('DOMContentLoaded', () => links.observe(document.head, { childList: true }))

    let waiting = 0
    const { send } = XMLHttpRequest.prototype
    XMLHttpRequest.prototype.send = function (body) {
      const { delay, isLost } = window.time.line
      const { onload, onerror } = this
      this.onload = this.onerror = null
      this.addEventListener('loadend', (event) => {
        coming--
        begin(() => {
          waiting--
          const isHeard = this.status && !(isLost && this.responseURL.includes('savevodata'))
          ;(isHeard ? onload : onerror)?.call(this, event)
        }, delay)
      })
      waiting++
      begin(() => {
        coming++
        send.call(this, body)
      }, delay)
    }

    window.time = {
      line: { delay: 0, isLost: false },
      isWaiting: () => waiting > 0,
      async pass(time) {
        const until = now + time
        for (;;) {
          await rest()
          const [next] = [...timers].sort(([, one], [, other]) => one.at - other.at)
          if (!next || next[1].at > until) break
          timers.delete(next[0])
          now = Math.max(now, next[1].at)
          try {
            next[1].work()
          } catch (error) {
            reportError(error)
          }
        }
        now = until
      },
    }
  })
