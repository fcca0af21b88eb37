/*
 * Checks that an open page finds new work for its user by itself, and loads its lists again only
 * when there is news. Playwright's clock runs the page's timers ahead, a counter of list requests
 * tells loading from keeping quiet, and an order submitted by a second user is the news.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { signIn } from './harness'
import { openFunction, prepareWalks, submitOrder } from './walks'

const { server, openPage, openAs } = prepareWalks()

/** The lists that the page asks for from now on. */
function countLoads(page: Page): () => number {
  let loads = 0
  page.on('request', (request) => (loads += Number(/type=listdata/.test(request.url()))))
  return () => loads
}

test('what waits for the user is seen by itself, once for each piece of news', async () => {
  const page = await openPage()
  // Installed before the page loads, so that the timers it starts can be run ahead by `runFor`.
  await page.clock.install()
  await page.goto(server.page('/login'))
  await signIn(page, 'zhangwei')
  const home = page.frameLocator('#frame_sys_homepage')
  await home
    .getByRole('row', { name: /订单|采购/ })
    .first()
    .waitFor()
  await openFunction(page, '待办审批')
  const tasks = page.frameLocator('iframe.zolva_fun_frame:not(.hidden)')
  await tasks.getByRole('row', { name: /SO/ }).first().getByRole('checkbox').check()
  await page.clock.runFor(31_000)

  const loads = countLoads(page)
  await page.clock.runFor(61_000)
  expect(loads(), 'without news').toBe(0)

  const before = await tasks.getByRole('row', { name: /SO/ }).count()
  // The second user has a separate page, whose requests `loads` does not count.
  await submitOrder(await openAs('sunyue', '/show?formid=order'), server, '700')
  await page.clock.runFor(31_000)
  await expect.poll(() => tasks.getByRole('row', { name: /SO/ }).count()).toBe(before + 1)
  await page.clock.runFor(61_000)
  // The tasks here, and the tasks and messages of the home page.
  expect(loads()).toBe(3)
  // The row ticked before the news is still ticked after the list was loaded again.
  expect(await tasks.getByRole('row').getByRole('checkbox', { checked: true }).count()).toBe(1)

  const bell = page.getByRole('button', { name: /消息/ })
  await bell.click()
  await page.frameLocator('#frame_webmsg').getByRole('row').nth(1).waitFor()
  await openFunction(page, '待办审批')
  await page.clock.runFor(31_000)
  // Counted afresh here, so that the second press of the bell must account for exactly one load.
  const answered = loads()
  await bell.click()
  await expect.poll(loads).toBe(answered + 1)
})
