// A portal page of twelve charts, from its address to the last chart, beside a bare page with the same requests.
import type { BrowserContext, Request } from 'playwright-core'
import type { TestServer } from '../harness'
import { serveDesign } from '../own-design'
import { note } from './figures'
import type { Asked } from './portal-page'
import { timeStart } from './stopwatch'

const home = '/pshow?formid=52bdecf1-a193-4fa6-8ff1-c8468e1a116c'
/**
 * Serves for both pages, so that their figures end at the same sight.
 */
const isDrawn = `document.querySelectorAll('canvas').length >= 12`
const rounds = 9

const chart = (place: number) => ({
  type: 'chart-bar',
  key: `chart${place}`,
  name: `chart${place}`,
  options: {
    datasource: 'trend',
    height: 300,
    xfield: 'month',
    yaxis: [
      { name: '万元', position: 'left' },
      { name: '张', position: 'right' },
    ],
    seriesvalue: [
      { title: '销售额', field: 'amount', charttype: 'bar', seriesname: '万元' },
      { title: '订单数', field: 'orders', charttype: 'line', seriesname: '张' },
    ],
  },
})

const isData = (request: Request) => /userdefdata|getvolistdata/.test(request.url())

/**
 * Loads the portal once to record its requests, leaves them in the storage of the browser, and
 * then times the portal and the bare page that repeats them.
 */
export async function comparePortal(browser: BrowserContext, server: TestServer): Promise<void> {
  const page = await browser.newPage()
  const cols = Array.from({ length: 12 }, (_, place) => ({ span: 8, items: [chart(place)] }))
  // Has to come before the first visit, which already asks for the design.
  await serveDesign(page, { form: {}, list: [{ type: 'layout', key: 'charts', cols }] })

  const sent: Request[] = []
  const listen = (request: Request) => request.resourceType() === 'xhr' && sent.push(request)
  page.on('request', listen)
  // The times of this first visit are dropped. It is there to fill the list of requests, and
  // listening stops right after it, so the measured rounds add nothing to it.
  await timeStart(page, server.page(home), { 'portal page, first': isDrawn })
  page.off('request', listen)
  const asked = (request: Request): Asked => ({
    url: request.url(),
    method: request.method(),
    body: request.postData(),
  })
  if (!sent.some(isData)) throw new Error('The page asked for no data')
  // Two steps, as the bare page expects them: first whatever isn't data, then the data. If 3
  // requests of 15 are no data, it sends those 3 together, waits, and sends the other 12.
  const steps = [sent.filter((request) => !isData(request)), sent.filter(isData)]
  // The names of these headers come in lower case. Without a token the bare page sends an empty
  // one.
  const token = (await sent[0]?.allHeaders())?.token ?? ''
  // The storage outlasts the page and belongs to its origin, so a bare page of the same origin
  // finds it in every round.
  await page.evaluate(
    ([requests, own]) => {
      localStorage.setItem('bench_requests', requests)
      localStorage.setItem('bench_token', own)
    },
    [JSON.stringify(steps.map((step) => step.map(asked))), token] as const,
  )

  const bare = `${server.origin}/zolva/bench/portal-page.html`
  // Taking turns spreads a passing slowdown of the machine over both figures.
  for (let round = 0; round < rounds; round++) {
    note(await timeStart(page, server.page(home), { 'portal page of 12 charts': isDrawn }))
    note(await timeStart(page, bare, { 'bare page of 12 charts': isDrawn }))
  }
  await page.close()
  // Later pages of this browser have designs of their own.
  await browser.unrouteAll()
}
