// Prints how long pages take from navigation to paint, beside a bare page with the same fields. Medians.
import { rmSync } from 'node:fs'
import { resolve } from 'node:path'
import type { Page } from 'playwright-core'
import { build } from 'vite'
import { compressed } from '../../scripts/vite-plugins.ts'
import { startProfile, TestServer } from '../harness'

const rounds = 31

/** Notes when the frame that shows the sign-in button has been painted: the first task after it begins then. */
const watchPaint = `(function watch() {
  if (!document.querySelector('button')?.offsetHeight) return requestAnimationFrame(watch)
  requestAnimationFrame(() => setTimeout(() => (window.painted = performance.now())))
})()`

/** Milliseconds from navigation start. */
async function timeToPaint(page: Page, address: string): Promise<number> {
  await page.goto('about:blank')
  await page.goto(address, { waitUntil: 'commit' })
  await page.waitForTimeout(600)
  return Number(await page.evaluate('window.painted'))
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
  await page.addInitScript({ content: watchPaint })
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
    console.info(`${name.padEnd(14)} ${time.toFixed(0).padStart(5)} ms  ×${(time / floor).toFixed(2)}`)
  }
} finally {
  await browser.close()
  await server.remove()
  rmSync(barePage, { recursive: true })
}
