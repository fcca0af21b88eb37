// 300 nodes with 600 links on the flow canvas, beside a plain page of the same elements.
import { rmSync } from 'node:fs'
import { resolve } from 'node:path'
import vue from '@vitejs/plugin-vue'
import type { BrowserContext } from 'playwright-core'
import { build, preview, type InlineConfig } from 'vite'
import { alias } from '../../scripts/aliases.ts'
import { compiledEarly } from '../../scripts/vite-plugins.ts'

interface Times {
  show: number
  drag: number
}

const outDir = resolve('dist/bench-flow')

export async function compareFlows(browser: BrowserContext): Promise<void> {
  const config: InlineConfig = {
    configFile: false,
    logLevel: 'warn',
    root: resolve('e2e/bench'),
    base: './',
    publicDir: false,
    resolve: { alias },
    plugins: [vue(), compiledEarly()],
    build: { outDir, emptyOutDir: true, rollupOptions: { input: resolve('e2e/bench/flow.html') } },
    preview: { host: '127.0.0.1', port: 0 },
  }
  await build(config)
  const server = await preview(config)
  try {
    const address = `${server.resolvedUrls?.local[0] ?? ''}flow.html`
    const canvas: Times[] = []
    const plain: Times[] = []
    for (let round = 0; round < 9; round++) {
      canvas.push(await measure(browser, address))
      plain.push(await measure(browser, `${address}?plain`))
    }
    print('300 nodes and 600 links shown, milliseconds', canvas, plain, 'show')
    print('a step of dragging a node, milliseconds', canvas, plain, 'drag')
  } finally {
    await server.close()
    rmSync(outDir, { recursive: true })
  }
}

async function measure(browser: BrowserContext, address: string): Promise<Times> {
  const page = await browser.newPage()
  await page.goto(address)
  const show = await page.evaluate<number>('bench.show()')
  await page.evaluate('bench.drag(10)')
  const drag = await page.evaluate<number>('bench.drag(60)')
  await page.close()
  return { show, drag }
}

function print(name: string, canvas: Times[], plain: Times[], key: keyof Times): void {
  const median = (all: Times[]) =>
    all.map((times) => times[key]).toSorted((a, b) => a - b)[all.length >> 1] ?? NaN
  const [ours, theirs] = [median(canvas), median(plain)]
  console.info(
    `${name.padEnd(46)}${ours.toFixed(1)}; plain page ${theirs.toFixed(1)}: ${(ours / theirs).toFixed(2)} times`,
  )
}
