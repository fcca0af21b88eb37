import { readFileSync } from 'node:fs'
import excel from 'exceljs'
import {
  devices,
  request,
  type Browser,
  type BrowserContext,
  type BrowserContextOptions,
  type FrameLocator,
  type Locator,
  type Page,
} from 'playwright-core'
import { afterAll, afterEach, beforeAll } from 'vitest'
import { signOnAddress } from '@common/addresses'
import { createCipher } from '@common/encoding'
import { getDate } from '@/lib/format/dates'
import { moveInClicks, write } from './hands'
import { password, sharedBrowser, TestServer } from './harness'

const desk = { viewport: { width: 1366, height: 800 } }

/** For a file of walks: a server of these settings, and pages that stay from the first walk to the last. */
export function prepareWalks(settings?: NodeJS.ProcessEnv) {
  const server = new TestServer()
  const contexts: BrowserContext[] = []
  let browser: Browser
  beforeAll(async () => {
    browser = await sharedBrowser()
    await server.start(settings)
  })
  afterEach(async ({ task }) => {
    if (task.result?.state === 'fail')
      for (const page of contexts.flatMap((one) => one.pages())) await tell(page)
  })
  afterAll(async () => {
    await Promise.all(contexts.map((context) => context.close()))
    await server.remove()
  })

  /** A browser that knows nobody yet. */
  async function openContext(options: BrowserContextOptions): Promise<Page> {
    const context = await browser.newContext(options)
    contexts.push(context)
    context.on('page', moveInClicks)
    context.setDefaultTimeout(60_000)
    await context.addInitScript(restSpinners)
    return context.newPage()
  }

  const openPage = (width = desk.viewport.width): Promise<Page> =>
    openContext({ viewport: { ...desk.viewport, width } })

  /** The same on a phone, which has fingers in place of a mouse. */
  const openPhone = (viewport = { width: 390, height: 844 }): Promise<Page> =>
    openContext({ ...devices['Pixel 7'], viewport, deviceScaleFactor: 1 })

  /** A page of the client, opened by somebody who has signed in, also by way of a proxy. */
  async function openAs(user: string, route: string, by: Pick<TestServer, 'page'> = server): Promise<Page> {
    const page = await openContext({ ...desk, storageState: await beginSession(server, user, by.page()) })
    await page.goto(by.page(route))
    // Before it has started, the page may take back a change of its address.
    await page.locator('.starting').waitFor({ state: 'detached' })
    return page
  }

  return { server, openPage, openPhone, openAs }
}

/** Spinners stand still: without a graphics card, each step of theirs costs the browser a picture of the whole page. */
function restSpinners(): void {
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(
    '.skeleton > *, .el-loading-spinner *, .el-icon.is-loading, .van-loading * { animation: none !important }',
  )
  document.adoptedStyleSheets.push(sheet)
}

/**
 * What a browser keeps of somebody who has signed in. The sign-in page and the main frame take longer than most of what
 * is walked through behind them.
 */
async function beginSession(
  server: TestServer,
  user: string,
  address: string,
): Promise<BrowserContextOptions['storageState']> {
  const { encode } = createCipher(readFileSync(server.file('encoding.key'), 'utf8'))
  const { origin } = new URL(address)
  const browser = await request.newContext({ baseURL: origin })
  const form = { userinfo: encode(`${user}&${encode(password)}&`), check: '1' }
  const reply = await browser.post('/' + signOnAddress('framework'), { form })
  const { info = '' } = (await reply.json()) as { info?: string }
  const { cookies } = await browser.storageState()
  await browser.dispose()
  const kept = { username: user, info, date: getDate(new Date()), zolva_keptfor: user }
  const localStorage = Object.entries(kept).map(([name, value]) => ({ name, value }))
  return { cookies, origins: [{ origin, localStorage }] }
}

/** What somebody reads who finds that a walk has failed elsewhere. */
async function tell(page: Page): Promise<void> {
  const text = await page.locator('body').innerText({ timeout: 1000 }).catch(String)
  console.error(`${page.url()}\n${text.replace(/\s+/g, ' ').slice(0, 600)}`)
}

/** The route that opens the record of a form's page again. */
export async function recordRoute(page: Page, form: string): Promise<string> {
  const key = await page.evaluate<unknown>('activehost.data.keyid')
  return `/show?formid=${form}&key=${String(key)}`
}

export const button = (place: Page | Locator | FrameLocator, name: string) =>
  place.getByRole('button', { name, exact: true })

export const field = (place: Page | Locator | FrameLocator, name: string) =>
  place.getByRole('textbox', { name, exact: true })

/** The approval state of an open record, as people read it. */
export const approvalState = (place: Page | Locator | FrameLocator) =>
  place.getByRole('combobox', { name: '审批状态', exact: true }).inputValue()

/** Opens a function of the main frame in its tab. */
export async function openFunction(page: Page, name: string): Promise<void> {
  await write(page.getByRole('combobox', { name: '功能搜索' }), name)
  await page.getByRole('option', { name, exact: true }).click()
  await page.getByRole('tab', { name, selected: true }).waitFor()
}

/** Drags a control onto a canvas, or into one of its lists, and lets go near the lower end: below what is there already. */
export async function dragTo(what: Locator, to: Locator): Promise<void> {
  const { mouse } = what.page()
  await what.scrollIntoViewIfNeeded()
  const place = await to.boundingBox()
  if (!place) throw new Error('There is nowhere to drop it')
  const x = place.x + place.width / 2
  const y = place.y + Math.max(place.height - 30, place.height / 2)
  await what.hover()
  await mouse.down()
  await mouse.move(x, y - 20, { steps: 10 })
  await mouse.move(x, y, { steps: 3 })
  await mouse.up()
}

/** On the canvas of a flow: pulls a link from the lower edge of a node to another. */
export async function link(start: Locator, end: Locator): Promise<void> {
  const page = start.page()
  await start.hover()
  const [from, to] = [await start.boundingBox(), await end.boundingBox()]
  if (!from || !to) throw new Error('A node is out of sight')
  await page.mouse.move(from.x + from.width / 2, from.y + from.height)
  await page.mouse.down()
  await page.mouse.move(to.x + to.width / 2, to.y + to.height / 2, { steps: 5 })
  await page.mouse.up()
}

/** Writes a stroke into the signature pad of an approval card. `meanwhile` happens before it is taken over. */
export async function sign(form: Page | FrameLocator, meanwhile?: () => Promise<void>): Promise<void> {
  await button(form, '签名').click()
  // It takes strokes as soon as it has its size.
  const pad = form.getByLabel('在此手写签名').and(form.locator('[style]'))
  await pad.hover({ position: { x: 100, y: 100 } })
  await pad.page().mouse.down()
  for (const x of [150, 200, 250]) await pad.hover({ position: { x, y: 100 + (x % 100) } })
  await pad.page().mouse.up()
  await meanwhile?.()
  await button(form, '签名完成').click()
  await form.getByRole('img', { name: '签名' }).first().waitFor()
}

/** The rows of the workbook that an act downloads, titles first. */
export async function exportedRows(page: Page, act: () => Promise<void>): Promise<unknown[][]> {
  const [download] = await Promise.all([page.context().waitForEvent('download'), act()])
  const [sheet] = (await new excel.Workbook().xlsx.readFile(await download.path())).worksheets
  // Rows and cells count from 1.
  return (sheet?.getSheetValues().slice(1) as unknown[][]).map((row) => row.slice(1))
}

/** Writes an order of one line and submits it; gives its key. */
export async function submitOrder(
  page: Page,
  server: { page(route: string): string },
  price: string,
): Promise<string> {
  await page.goto(server.page('/show?formid=order&new=' + price))
  await button(page, '新增').click()
  await write(field(page, '客户编码'), 'C0003')
  await page.keyboard.press('Tab')
  const lines = page.getByRole('group', { name: '订单明细' })
  await lines.locator('tbody tr:not(.gap)').first().locator('td').nth(2).click()
  for (const text of ['P0101', '1', price]) {
    await page.keyboard.type(text)
    await page.keyboard.press('Enter')
  }
  await button(page, '保存').click()
  await button(page, '提交').click()
  await button(page, '确定').click()
  await button(page, '撤销').waitFor()
  return String(await page.evaluate<unknown>('activehost.data.keyid'))
}
