// What a big screen that hangs on a wall for weeks leaves behind: its 200th refresh beside its 2,000th.
import type { BrowserContext, CDPSession, Page } from 'playwright-core'
import type { TestServer } from '../harness'

/** Ten seconds of the screen are a twentieth of one here. */
const speed = 200
const rounds = [200, 2000] as const

/** Runs before the page: whatever it does again and again comes faster. It also counts what waits for the clock. */
const fastClock = `{
  const waiting = new Set()
  const { setTimeout: later, clearTimeout: stop, setInterval: often, clearInterval: end } = window
  const wall = (window.wall = { refreshes: 0, timers: () => waiting.size })
  const own = (timer) => (waiting.add(timer), timer)
  let isCounting = false
  window.setTimeout = (work, delay, ...rest) => {
    const timer = later(() => (waiting.delete(timer), work(...rest)), delay)
    return own(timer)
  }
  window.setInterval = (work, delay, ...rest) => {
    const isFirst = delay === 10_000 && !isCounting
    isCounting ||= isFirst
    return own(often(() => (isFirst && wall.refreshes++, work(...rest)), delay >= 1000 ? delay / ${speed} : delay))
  }
  window.clearTimeout = (timer) => (waiting.delete(timer), stop(timer))
  window.clearInterval = (timer) => (waiting.delete(timer), end(timer))
}`

export async function watchScreen(browser: BrowserContext, server: TestServer): Promise<void> {
  const page = await browser.newPage()
  await page.addInitScript({ content: fastClock })
  // Without a graphics card, painting a whole wall would take longest.
  await page.setViewportSize({ width: 1000, height: 563 })
  await page.goto(server.page('/scshow?formid=business_screen'))
  const session = await browser.newCDPSession(page)
  for (const round of rounds) {
    // Without looking at each frame: a page that isn't in front draws none.
    await page.waitForFunction(`wall.refreshes >= ${round}`, undefined, { polling: 200, timeout: 600_000 })
    const { nodes, listeners, timers, heap } = await measure(page, session)
    console.info(
      `big screen after ${round} refreshes: ${nodes} nodes, ${listeners} listeners, ${timers} timers,`,
      `${heap.toFixed(1)} MB`,
    )
  }
  await page.close()
}

/** The least of several looks: what a refresh in the making holds is no leftover. */
async function measure(page: Page, session: CDPSession) {
  const least = { nodes: Infinity, listeners: Infinity, timers: Infinity, heap: Infinity }
  for (let look = 0; look < 10; look++) {
    await session.send('HeapProfiler.collectGarbage')
    const counters = await session.send('Memory.getDOMCounters')
    const { usedSize } = await session.send('Runtime.getHeapUsage')
    const now = {
      nodes: counters.nodes,
      listeners: counters.jsEventListeners,
      timers: await page.evaluate<number>('wall.timers()'),
      heap: usedSize / 1e6,
    }
    for (const name of Object.keys(least) as (keyof typeof least)[])
      least[name] = Math.min(least[name], now[name])
    await page.waitForTimeout(100)
  }
  return least
}
