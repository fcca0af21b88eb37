// Times are taken inside the browser, from the user's input to the paint of what the user waits for.
import type { Page } from 'playwright-core'

/** Milliseconds by what was waited for. */
export type Times = Record<string, number>

/** What is waited for, by name: expressions over the `document` and the `window` of the page in front. */
export type Ends = Record<string, string>

/**
 * Runs in every page and inline frame. It looks when the page changes, not with every frame, which would keep the
 * browser drawing. A frame has been painted when the first task after it begins.
 */
export const stopwatch = `{
  const now = () => performance.timeOrigin + performance.now()
  const look = () => top.stopwatch?.look()
  new MutationObserver(look).observe(document, { subtree: true, childList: true, characterData: true, attributes: true })
  addEventListener('input', look)
  for (const type of ['click', 'dblclick', 'keydown', 'wheel', 'mouseup']) {
    const note = ({ timeStamp }) => top.stopwatch && (top.stopwatch.start = performance.timeOrigin + timeStamp)
    addEventListener(type, note, { capture: true, passive: true })
  }

  window.startStopwatch = (ends, inTab) => {
    const times = {}
    const open = new Map(Object.entries(ends).map(([name, end]) => [name, new Function('window', 'document', 'return ' + end)]))
    const { promise, resolve, reject } = Promise.withResolvers()
    const watch = (window.stopwatch = { start: performance.timeOrigin, times: promise })
    watch.look = () => {
      const front = inTab ? document.querySelector('iframe.page:not(.hidden)')?.contentWindow : window
      for (const [name, isReached] of open) {
        if (!front || !isReached(front, front.document)) continue
        open.delete(name)
        requestAnimationFrame(() => scheduler.postTask(() => {
          times[name] = now() - watch.start
          if (Object.keys(ends).every((name) => name in times)) resolve(times)
        }, { priority: 'user-blocking' }))
      }
    }
    // Not every end shows as a change of the page.
    const looking = setInterval(look, 20)
    const patience = setTimeout(() => reject(new Error('Never reached: ' + [...open.keys()])), 20000)
    promise.finally(() => (clearInterval(looking), clearTimeout(patience)))
  }
  if (window === top && name.startsWith('{')) startStopwatch(JSON.parse(name))
}`

/** What follows a paint is not to be counted for the next one. */
const breath = 150

async function read(page: Page, pause: number): Promise<Times> {
  const times = await page.evaluate<Times>('stopwatch.times')
  await page.waitForTimeout(pause)
  return times
}

/** From the start of a navigation. */
export async function timeStart(page: Page, address: string, ends: Ends): Promise<Times> {
  // The name of a window outlasts its pages, as long as they are of one site.
  await page.goto(new URL('/nothing', address).href)
  await page.evaluate((text) => (window.name = text), JSON.stringify(ends))
  await page.goto(address, { waitUntil: 'commit' })
  return read(page, breath)
}

/** From the last click, key, release or turn of the wheel in an act, to ends in the tab that is in front then, or in the page. */
export async function timeAct(
  page: Page,
  act: () => Promise<void>,
  ends: Ends,
  pause = breath,
  inTab = true,
) {
  await page.evaluate(`startStopwatch(${JSON.stringify(ends)}, ${inTab})`)
  await act()
  return read(page, pause)
}
