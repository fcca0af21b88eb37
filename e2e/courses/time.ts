import type { BrowserContext } from 'playwright-core'

/** What the line does to the requests that are sent from now on. */
export interface Line {
  /** Before a request goes out, and before its answer is heard, in milliseconds of the page. */
  delay: number
  /** An operation that is done, and whose answer is lost. */
  lost: string
}

interface Time {
  line: Line
  readonly start: number
  /** Lets that much time go by on the page, as fast as it can work. */
  pass(time: number): Promise<void>
  /** Whether requests are on their way. */
  isWaiting(): boolean
  now(): number
  begin(page: Window, work: () => void, delay?: number): number
  end(id: unknown): void
  /** Requests and code that are really on their way to a page. What it returns has come. */
  await(page: Window): () => void
  /** The same for what the page knows to be on its way. */
  send(page: Window): () => void
  channels: Set<{ name: string; onmessage?: (event: { data: unknown }) => void }>
}

declare global {
  interface Window {
    time: Time
  }
}

/**
 * Gives the pages of a browser a time of their own, shared by all that stand in one another: it stands still until
 * `time.pass`, and then takes no longer than the pages work. So a course of many minutes takes seconds, and answers come in
 * the same order each time.
 */
export const addTime = (context: BrowserContext) =>
  context.addInitScript(() => {
    const time = window === top ? (window.time = newTime()) : (top as Window).time
    const { start } = time

    function newTime(): Time {
      // Browsers keep timers waiting that follow each other.
      const { port1, port2 } = new MessageChannel()
      const turn = () =>
        new Promise((goOn) => {
          port1.onmessage = goOn
          port2.postMessage(0)
        })
      const timers = new Map<number, { page: Window; at: number; work: () => void }>()
      let now = 0
      let last = 0
      const coming = new Set<{ page: Window }>()
      const sent = new Set<{ page: Window }>()
      const enter = (places: Set<{ page: Window }>) => (page: Window) => {
        const place = { page }
        places.add(place)
        return () => void places.delete(place)
      }
      // Nothing comes to a page that was closed.
      const isAny = (places: Set<{ page: Window }>) => [...places].some(({ page }) => !page.closed)
      const isLoading = ({ contentDocument, src }: HTMLIFrameElement) =>
        Boolean(src) && (contentDocument?.readyState !== 'complete' || contentDocument.URL === 'about:blank')

      async function rest(): Promise<void> {
        for (let quiet = 0; quiet < 2; quiet++) {
          await turn()
          if (isAny(coming) || [...document.querySelectorAll('iframe')].some(isLoading)) quiet = -1
        }
      }
      return {
        line: { delay: 0, lost: '' },
        start: Date.now(),
        channels: new Set(),
        isWaiting: () => isAny(sent),
        now: () => now,
        begin(page, work, delay = 0) {
          timers.set(++last, { page, at: now + Math.max(1, Number(delay) || 0), work })
          return last
        },
        end: (id) => void timers.delete(Number(id)),
        await: enter(coming),
        send: enter(sent),
        async pass(time) {
          const until = now + time
          for (;;) {
            await rest()
            const [next] = [...timers].sort(([, one], [, other]) => one.at - other.at)
            if (!next || next[1].at > until) break
            timers.delete(next[0])
            now = Math.max(now, next[1].at)
            if (next[1].page.closed) continue
            try {
              next[1].work()
            } catch (error) {
              reportError(error)
            }
          }
          now = until
        },
      }
    }

    const setRealTimeout = window.setTimeout.bind(window)
    const fetchFile = window.fetch.bind(window)
    const begin = (work: () => void, delay?: number) => time.begin(window, work, delay)
    const call = (work: unknown, given: unknown[]) => void (typeof work === 'function' && work(...given))
    /** By their first ids. */
    const repeated = new Map<unknown, number>()
    function repeat(work: unknown, delay = 0, ...given: unknown[]): number {
      const next = () =>
        begin(
          () => {
            repeated.set(id, next())
            call(work, given)
          },
          Math.max(10, delay),
        )
      const id = next()
      repeated.set(id, id)
      return id
    }
    function end(id: unknown): void {
      time.end(repeated.get(id) ?? id)
      repeated.delete(id)
    }
    Object.assign(window, {
      setTimeout: (work: unknown, delay?: number, ...given: unknown[]) =>
        begin(() => call(work, given), delay),
      setInterval: repeat,
      requestIdleCallback: (work: unknown) =>
        begin(() => call(work, [{ didTimeout: false, timeRemaining: () => 10 }])),
      requestAnimationFrame: (work: unknown) => begin(() => call(work, [time.now()]), 16),
      ...{ clearTimeout: end, clearInterval: end, cancelIdleCallback: end, cancelAnimationFrame: end },
      BroadcastChannel: class {
        onmessage = undefined
        constructor(readonly name: string) {
          time.channels.add(this)
        }
        postMessage(data: unknown): void {
          for (const one of time.channels)
            if (one !== this && one.name === this.name) begin(() => one.onmessage?.({ data }))
        }
        close(): void {
          time.channels.delete(this)
        }
      },
    })
    window.Date = class extends Date {
      constructor(...given: []) {
        super(...((given.length ? given : [start + time.now()]) as []))
      }
      static override now = () => start + time.now()
    } as DateConstructor
    performance.now = time.now

    /** Holds the time until that has come, and whoever has asked for it goes on: other pages may slow the browser down. */
    function holdFor(coming: Promise<unknown>): void {
      const hasCome = time.await(window)
      const end = () => setRealTimeout(hasCome, 20)
      coming.then(end, end)
    }
    const arrival = (element: HTMLElement) =>
      new Promise((end) => ['load', 'error'].forEach((type) => element.addEventListener(type, end)))
    const styles = new MutationObserver((changes) => {
      for (const link of changes.flatMap(({ addedNodes }) => [...addedNodes]))
        if (link instanceof HTMLLinkElement && link.rel === 'stylesheet') holdFor(arrival(link))
    })
    addEventListener('DOMContentLoaded', () => styles.observe(document.head, { childList: true }))
    /** Code that comes late is fetched as a file before it is imported. */
    window.fetch = (...asked) => {
      const reply = fetchFile(...asked)
      const [address] = asked
      if (typeof address !== 'string' || !address.endsWith('.js')) return reply
      const code = Object.assign(document.createElement('script'), { type: 'module', src: address })
      holdFor(reply.then(() => (document.head.append(code), arrival(code))))
      return reply
    }

    const { send } = XMLHttpRequest.prototype
    XMLHttpRequest.prototype.send = function (body) {
      const { delay, lost } = time.line
      const { onload, onerror } = this
      this.onload = this.onerror = null
      const isAnswered = time.send(window)
      begin(() => {
        const hasCome = time.await(window)
        this.addEventListener('loadend', (event) => {
          hasCome()
          begin(() => {
            isAnswered()
            const isHeard = this.status && !(lost && this.responseURL.includes(lost))
            ;(isHeard ? onload : onerror)?.call(this, event)
          }, delay)
        })
        send.call(this, body)
      }, delay)
    }
  })
