import type { BrowserContext } from 'playwright-core'

/** What the line does to the requests that are sent from now on, in milliseconds of the page. */
export interface Line {
  /** Before a request goes out, and before its answer is heard. */
  delay: number
  /** A save that is sent is stored, and its answer lost. */
  isLost: boolean
}

interface Time {
  readonly now: number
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
    interface Timer {
      at: number
      work: () => void
    }
    const later = setTimeout.bind(window)
    const timers = new Map<number, Timer>()
    const start = Date.now()
    let now = 0
    let last = 0
    /** Requests and code that are really on their way. */
    let coming = 0

    function set(at: number, work: () => void): number {
      timers.set(++last, { at, work })
      return last
    }
    const begin = (work: unknown, delay = 0, every: boolean, given: unknown[]) => {
      const run = typeof work === 'function' ? () => void work(...given) : () => undefined
      const time = Math.max(every ? 10 : 1, Number(delay) || 0)
      const id = set(now + time, function again() {
        if (every) timers.set(id, { at: now + time, work: again })
        run()
      })
      return id
    }
    const end = (id: unknown) => void timers.delete(Number(id))
    Object.assign(window, {
      setTimeout: (work: unknown, delay?: number, ...given: unknown[]) => begin(work, delay, false, given),
      setInterval: (work: unknown, delay?: number, ...given: unknown[]) => begin(work, delay, true, given),
      clearTimeout: end,
      clearInterval: end,
      requestIdleCallback: (work: (deadline: object) => void) =>
        begin(work, 1, false, [{ didTimeout: false, timeRemaining: () => 10 }]),
      cancelIdleCallback: end,
    })
    const RealDate = Date
    window.Date = class extends RealDate {
      constructor(...given: []) {
        super(...((given.length ? given : [start + now]) as []))
      }
      static override now = () => start + now
    } as DateConstructor
    performance.now = () => now

    const task = () => new Promise((goOn) => later(goOn))
    async function rest(): Promise<void> {
      await task()
      while (coming) {
        while (coming) await task()
        await task()
      }
    }

    // Code that comes late is announced by links.
    const { appendChild } = Node.prototype
    Node.prototype.appendChild = function <Child extends Node>(this: Node, child: Child): Child {
      if (child instanceof HTMLLinkElement && /^(modulepreload|stylesheet)$/.test(child.rel)) {
        coming++
        const isThere = new Promise((tell) => {
          for (const type of ['load', 'error']) child.addEventListener(type, tell)
          later(tell, 2000)
        })
        void isThere.then(() => later(() => coming--, 5))
      }
      return appendChild.call(this, child) as Child
    }

    let waiting = 0
    const { send } = XMLHttpRequest.prototype
    XMLHttpRequest.prototype.send = function (body) {
      const { delay, isLost } = window.time.line
      const { onload, onerror } = this
      const loses = isLost && /savevodata/.test(String((this as { asked?: string }).asked))
      this.onload = this.onerror = null
      this.addEventListener('loadend', (event) => {
        coming--
        set(now + delay, () => {
          waiting--
          if (loses || !this.status) onerror?.call(this, event)
          else onload?.call(this, event)
        })
      })
      waiting++
      set(now + delay, () => {
        coming++
        send.call(this, body)
      })
    }
    const { open } = XMLHttpRequest.prototype
    XMLHttpRequest.prototype.open = function (this: XMLHttpRequest, ...given: unknown[]) {
      Object.assign(this, { asked: given[1] })
      return open.apply(this, given as never)
    }

    window.time = {
      get now() {
        return now
      },
      line: { delay: 0, isLost: false },
      isWaiting: () => waiting > 0,
      async pass(time) {
        const until = now + time
        for (;;) {
          await rest()
          let next: [number, Timer] | undefined
          for (const one of timers) if (one[1].at <= until && !(next && next[1].at <= one[1].at)) next = one
          if (!next) break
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
