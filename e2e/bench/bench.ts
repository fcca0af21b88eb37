// Prints how long people wait, in a real browser and with a real server. "Cold" is a browser that has kept nothing;
// the bare page is the least that the sign-in page could cost.
import { rmSync } from 'node:fs'
import { resolve } from 'node:path'
import { build } from 'vite'
import { alias } from '../../scripts/aliases.ts'
import { firstChunk } from '../../scripts/first-chunk.mjs'
import { compressed } from '../../scripts/vite-plugins.ts'
import { signIn, startProfile, TestServer } from '../harness'
import { compareCharts } from './charts'
import { printFigures } from './figures'
import { designForms } from './designing'
import { compareFlows } from './flow'
import { waitBesideHostileRequests } from './hostile'
import { workOnLargeList } from './large-list'
import { workOnOrder } from './order'
import { comparePortal } from './portal'
import { designPages } from './portal-design'
import { watchScreen } from './screen'
import { coldStarts, hastyTabs, warmStarts, warmTabs } from './starting'
import { stopwatch } from './stopwatch'
import { compareYears } from './years'

const barePage = resolve('dist/bench')
const barePages = ['bare', 'portal-page'].map((name) => resolve(`e2e/bench/${name}.html`))
await build({
  configFile: false,
  logLevel: 'warn',
  root: resolve('e2e/bench'),
  base: './',
  resolve: { alias },
  plugins: [compressed()],
  build: {
    outDir: barePage,
    emptyOutDir: true,
    target: 'es2022',
    chunkSizeWarningLimit: 2000,
    rollupOptions: { input: barePages },
  },
})

const server = new TestServer()
const browser = await startProfile()
try {
  await server.start()
  await browser.addInitScript({ content: stopwatch })
  const page = await browser.newPage()
  await page.goto(server.page('/login'))
  // The theme with the whole menu at the side.
  await page.evaluate(`localStorage.setItem('zolva_theme', 'blue1')`)
  await signIn(page, 'zhangwei')
  await page.getByRole('tab', { name: '首页' }).waitFor()

  await coldStarts(browser, server)
  await warmStarts(page, server)
  await warmTabs(page)
  await hastyTabs(page)
  await workOnOrder(page)
  await workOnLargeList(page)
  await designForms(server)
  await comparePortal(browser, server)
  await waitBesideHostileRequests(server)
  printFigures()
  for (const [name, folder, entry] of [
    ['web client', 'dist', 'go.htm'],
    ['phone app', 'dist/shell', 'index.html'],
  ] as const) {
    const size = firstChunk(folder, entry).reduce((sum, file) => sum + file.size, 0)
    console.info(`${`first chunk of the ${name}, KB`.padEnd(46)}${size.toFixed(1)}`)
  }
  await designPages(server)
  await compareCharts(browser)
  await compareFlows(browser)
  await watchScreen(browser, server)
  await compareYears(server)
} finally {
  await browser.close()
  await server.remove()
  rmSync(barePage, { recursive: true })
}
