// The start of the client, and of its tabs: each of them is another start.
import type { BrowserContext, Page } from 'playwright-core'
import type { TestServer } from '../harness'
import { note } from './figures'
import { timeStart, type Times } from './stopwatch'
import { closeTab, lookAround, openList, openOrder, shows } from './tabs'

/** Rounds after which the browser has kept the files and their compiled code. */
const warmUp = 3

function startPages(server: TestServer) {
  const signInButton = shows('button')
  const menuAndTab = `${shows('aside .entry')} && ${shows('[role=tab]')}`
  return [
    { name: 'bare page', address: `${server.origin}/zolva/bench/bare.html`, end: signInButton },
    { name: 'sign-in page', address: server.page('/login'), end: shows('[name=password]') },
    { name: 'main frame', address: server.page('/index'), end: menuAndTab },
  ]
}

/** A new window of a browser that has kept nothing. */
async function coldPage(browser: BrowserContext): Promise<Page> {
  const page = await browser.newPage()
  await (await browser.newCDPSession(page)).send('Network.clearBrowserCache')
  return page
}

export async function coldStarts(browser: BrowserContext, server: TestServer): Promise<void> {
  for (let round = 0; round < 5; round++) {
    for (const { name, address, end } of startPages(server)) {
      const page = await coldPage(browser)
      note(await timeStart(page, address, { [`start ${name}, cold`]: end }))
      if (name === 'main frame') {
        await lookAround(page)
        note(await openList(page, 'order list', 'cold'))
        await lookAround(page)
        note(await openOrder(page, 'cold'))
      }
      await page.close()
    }
  }
}

/** Leaves the page in the main frame. */
export async function warmStarts(page: Page, server: TestServer): Promise<void> {
  for (let round = -warmUp; round < 7; round++) {
    for (const { name, address, end } of startPages(server)) {
      const times = await timeStart(page, address, { [`start ${name}, warm`]: end })
      if (round >= 0) note(times)
    }
  }
}

export async function warmTabs(page: Page): Promise<void> {
  for (let round = -warmUp; round < 7; round++) {
    const times: Times = {}
    for (const open of [
      () => openList(page, 'order list', 'warm'),
      () => openOrder(page, 'warm'),
      () => openList(page, 'large list', 'warm'),
    ]) {
      if (round >= 0) await lookAround(page)
      Object.assign(times, await open())
    }
    for (let tabs = 3; tabs > 0; tabs--) await closeTab(page)
    if (round >= 0) note(times)
  }
}

/** Without a pause the frame has no page ready for the second tab. */
export async function hastyTabs(page: Page): Promise<void> {
  for (let round = 0; round < 5; round++) {
    await openList(page, 'large list', 'warm')
    note(await openList(page, 'order list', 'right after another tab'))
    for (let tabs = 2; tabs > 0; tabs--) await closeTab(page)
  }
}
