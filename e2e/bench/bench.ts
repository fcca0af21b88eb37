// Prints how long people wait for a page: from navigation to paint, beside a bare page with the same fields, and from
// a click in the menu to the painted page in a new tab of the main frame. Medians.
import { rmSync } from 'node:fs'
import { resolve } from 'node:path'
import type { Page } from 'playwright-core'
import { build } from 'vite'
import { compressed } from '../../scripts/vite-plugins.ts'
import { signIn, startProfile, TestServer } from '../harness'

const rounds = 31

/** Notes when the frame that shows the sign-in button has been painted: the first task after it begins then. */
const watchPaint = `(function watch() {
  if (!document.querySelector('button')?.offsetHeight) return requestAnimationFrame(watch)
  requestAnimationFrame(() => setTimeout(() => (window.painted = performance.now())))
})()
`

/** Milliseconds from navigation start. */
async function timeToPaint(page: Page, address: string): Promise<number> {
  await page.goto('about:blank')
  await page.goto(address, { waitUntil: 'commit' })
  await page.waitForTimeout(600)
  return Number(await page.evaluate('window.painted'))
}

/** Notes the time of the last click. */
const watchClicks = `addEventListener('click', ({ timeStamp }) => (window.clicked = timeStamp), true)`

/** Milliseconds from the click on a function of the menu to its painted page, over and over. */
async function timesToOpen(page: Page): Promise<number[]> {
  const times: number[] = []
  for (let round = 0; round < rounds; round++) {
    await page.locator('aside').getByRole('button', { name: '修改密码', exact: true }).click()
    await page.waitForTimeout(500)
    const opened = await page.evaluate(`(() => {
      const { performance, painted } = document.querySelector('iframe:not(.hidden)').contentWindow
      return performance.timeOrigin + painted - window.performance.timeOrigin - clicked
    })()`)
    times.push(Number(opened))
    await page.getByRole('tab', { selected: true }).press('Delete')
  }
  return times
}

async function openFunctions(page: Page): Promise<void> {
  const menu = page.locator('aside')
  for (const [module, count] of Object.entries({ 销售管理: 1, 采购管理: 4, 财务管理: 4 })) {
    await menu.getByRole('button', { name: module }).click()
    for (let place = 0; place < count; place++) {
      await menu.locator('.function .entry').nth(place).click()
      await page.waitForTimeout(300)
    }
  }
}

function median(values: number[]): number {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? NaN
}

const barePage = resolve('dist/bench')
await build({
  configFile: false,
  logLevel: 'warn',
  root: resolve('e2e/bench'),
  base: './',
  plugins: [compressed()],
  build: { outDir: barePage, emptyOutDir: true, rollupOptions: { input: resolve('e2e/bench/bare.html') } },
})

const server = new TestServer()
const browser = await startProfile()
try {
  await server.start()
  const pages = {
    'bare page': `${server.origin}/zolva/bench/bare.html`,
    'sign-in page': server.page('/login'),
  }
  const page = await browser.newPage()
  await page.addInitScript({ content: watchPaint + watchClicks })
  const times: Record<string, number[]> = {}
  for (let round = 0; round <= rounds + 3; round++) {
    for (const [name, address] of Object.entries(pages)) {
      const time = await timeToPaint(page, address)
      // The first rounds fill the caches.
      if (round > 3) (times[name] ??= []).push(time)
    }
  }
  const floor = median(times['bare page'] ?? [])
  for (const [name, values] of Object.entries(times)) {
    const time = median(values)
    console.info(`${name.padEnd(26)} ${time.toFixed(0).padStart(5)} ms  ×${(time / floor).toFixed(2)}`)
  }

  await page.goto(server.page('/login'))
  await page.evaluate(`localStorage.setItem('zolva_theme', 'blue1')`)
  await signIn(page, 'zhangwei')
  await page.getByRole('tab', { name: '首页' }).waitFor()
  for (const others of [1, 10]) {
    if (others > 1) await openFunctions(page)
    await page.locator('aside').getByRole('button', { name: '协同与平台' }).click()
    await page.locator('aside').getByRole('button', { name: '个人设置' }).click()
    const time = median(await timesToOpen(page))
    console.info(
      `${`new tab beside ${await page.getByRole('tab').count()}`.padEnd(26)} ${time.toFixed(0).padStart(5)} ms`,
    )
  }
} finally {
  await browser.close()
  await server.remove()
  rmSync(barePage, { recursive: true })
}
