// Twelve charts of 200 rows, beside the same charts on the bare library; and what removed charts leave behind.
import type { BrowserContext, Page } from 'playwright-core'
import { median, printBeside } from './figures'
import { withPage } from './served-page'

const names = ['client', 'bare'] as const
type Name = (typeof names)[number]
type Figures = Record<Name, number>

/** Charts move for a second after new rows. */
const motion = 1200

export const compareCharts = (browser: BrowserContext): Promise<void> =>
  withPage('charts.html', async (address) => {
    const page = await browser.newPage()
    await page.goto(address)
    // The code that the first charts compile is no part of what charts cost.
    for (const name of names) await comeAndGo(page, name)
    print('memory of 12 charts, MB', await memory(page))
    print('refresh 12 charts, milliseconds', await times(page))
    await countLeftovers(page)
    await page.close()
  })

async function mount(page: Page, name: Name): Promise<void> {
  await page.evaluate(`bench.mount('${name}')`)
  await page.locator(`#${name} canvas`).nth(11).waitFor()
}

async function comeAndGo(page: Page, name: Name): Promise<void> {
  await mount(page, name)
  await page.evaluate(`bench.remove('${name}')`)
}

async function refresh(page: Page, name: Name): Promise<number> {
  const time = await page.evaluate<number>(`bench.refresh('${name}')`)
  await page.waitForTimeout(motion)
  return time
}

async function memory(page: Page): Promise<Figures> {
  const figures: Figures = { client: NaN, bare: NaN }
  for (const name of names) {
    const before = await metrics(page)
    await mount(page, name)
    for (let round = 0; round < 5; round++) await refresh(page, name)
    const after = await metrics(page)
    await page.evaluate(`bench.remove('${name}')`)
    figures[name] = (after.JSHeapUsedSize - before.JSHeapUsedSize) / 1e6
  }
  return figures
}

/** In turns, so that whatever else keeps the computer busy slows both alike. */
async function times(page: Page): Promise<Figures> {
  for (const name of names) await mount(page, name)
  const found: Record<Name, number[]> = { client: [], bare: [] }
  for (let round = 0; round < 21; round++) {
    for (const name of names) found[name].push(await refresh(page, name))
  }
  for (const name of names) await page.evaluate(`bench.remove('${name}')`)
  return { client: median(found.client), bare: median(found.bare) }
}

async function countLeftovers(page: Page): Promise<void> {
  const before = await metrics(page)
  for (let turn = 0; turn < 17; turn++) await comeAndGo(page, 'client')
  await page.waitForTimeout(motion)
  const after = await metrics(page)
  const left = (name: keyof typeof after) => after[name] - before[name]
  console.info(
    `200 charts mounted and removed leave ${left('Nodes')} nodes, ${left('JSEventListeners')} listeners,`,
    `${(left('JSHeapUsedSize') / 1e6).toFixed(1)} MB`,
  )
}

const wanted = ['JSHeapUsedSize', 'Nodes', 'JSEventListeners'] as const

async function metrics(page: Page): Promise<Record<(typeof wanted)[number], number>> {
  const tools = await page.context().newCDPSession(page)
  await tools.send('Performance.enable')
  for (let turn = 0; turn < 3; turn++) await tools.send('HeapProfiler.collectGarbage')
  const { metrics } = await tools.send('Performance.getMetrics')
  await tools.detach()
  const value = (name: string) => metrics.find((metric) => metric.name === name)?.value ?? NaN
  return { JSHeapUsedSize: value(wanted[0]), Nodes: value(wanted[1]), JSEventListeners: value(wanted[2]) }
}

const print = (name: string, { client, bare }: Figures) => printBeside(name, client, 'bare library', bare)
