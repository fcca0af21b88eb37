/*
 * Walks through the main frame, where each tab holds a page in a frame of its own, and checks
 * which pages live on, which start anew and what a lost session leaves alone. Most tests begin
 * with openFrame, which signs in and waits until framehost can open further tabs. To tell a page
 * that lived on from one that was loaded again, some tests set a property on the window of its
 * frame, since a new load gives a window without it.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { write } from './hands'
import { signIn, signInAgain } from './harness'
import { prepareWalks } from './walks'

const { server, openPage } = prepareWalks()

async function openFrame(): Promise<Page> {
  const page = await openPage()
  // Installed before the first page is loaded, so that the timers of the frame run on this clock
  // and a test can skip ahead.
  await page.clock.install()
  await page.goto(server.page('/login'))
  await signIn(page, 'zhangwei')
  await page.getByRole('tab', { name: '首页' }).waitFor()
  // Until then the frame opens no other tab.
  await page.waitForFunction('!framehost.isloading')
  return page
}

/** Opens one of the user's own pages, which holds input fields. */
async function openPasswordPage(page: Page): Promise<void> {
  await page.getByRole('button', { name: /用户/ }).click()
  await page.getByText('修改密码').click()
}

const oldPassword = (page: Page) => page.frameLocator('#frame_changpwd').locator('[type=password]').first()

test('tabs keep their pages while others open and close', async () => {
  const page = await openFrame()
  await openPasswordPage(page)
  await write(oldPassword(page), 'typed')
  await page.getByRole('button', { name: '控制面板' }).click()
  await page.frameLocator('#frame_02').getByText('日常办公').waitFor()
  expect(await page.getByRole('tab', { selected: true }).textContent()).toContain('控制面板')

  // Two of the three tabs are closed in different ways, one by its button and one by the Delete
  // key. The tab that is left must still hold what was typed, which a reload of its frame would
  // have emptied.
  await page.getByRole('tab', { name: '首页' }).getByRole('button').click()
  await page.getByRole('tab', { name: '控制面板' }).press('Delete')
  expect(await page.getByRole('tab').count()).toBe(1)
  expect(await oldPassword(page).inputValue()).toBe('typed')
})

test('a click on the modules opens their tab, and the list of them stays open', async () => {
  const page = await openFrame()
  const modules = page.getByRole('button', { name: /^模块选择/ })
  await modules.click()
  await page.getByRole('tab', { name: '功能导航', selected: true }).waitFor()
  await page.waitForFunction('!framehost.isloading')
  expect(await modules.getAttribute('aria-expanded')).toBe('true')
})

test('a tab starts in the page that stood by, as things are by then', async () => {
  const page = await openPage()
  await page.goto(server.page('/login'))
  await signIn(page, 'zhangwei')
  // The spare frame is ready once its window offers startPage.
  await page.waitForFunction(`document.querySelector('.spare')?.contentWindow.startPage`)
  const spare = page.frame({ url: /#standby/ })
  const asked = `performance.getEntriesByType('resource').filter((entry) => entry.initiatorType === 'xmlhttprequest')`
  // While it stands by, the page must not have asked the server for anything. If the frame were
  // missing, the value would be undefined and the comparison would fail too.
  expect(await spare?.evaluate(asked)).toEqual([])
  await spare?.evaluate('window.stoodBy = true')

  // The font size changes after the spare page has loaded. The class zolva_large on the rows shows
  // that the setting is read when the tab starts and not when the page was prepared.
  await page.evaluate(`localStorage.setItem('zolva_fontsize', 'zolva_large')`)
  // In front of the others: a page that was moved there would start again.
  await page.evaluate(`framehost.openTab({ ccode: 'a', cname: 'a', cpage: '#/show?formid=order_list' }, 0)`)
  const rows = page.frameLocator('#frame_a').locator('.zolva_large tbody tr:not(.gap)').first()
  await rows.waitFor()
  // The mark is still there, so the tab took over the waiting page instead of loading one, and its
  // path is now that of the function.
  expect(await spare?.evaluate('[stoodBy, activehost.getPath()]')).toEqual([true, '#/show?formid=order_list'])
  expect(await page.evaluate('framehost.isloading')).toBe(false)

  await page.evaluate('framehost.refresh()')
  // A refresh does load the page again, so here the mark must be gone.
  await page.waitForFunction(`!document.querySelector('#frame_a').contentWindow.stoodBy`)
  await rows.waitFor()
})

test('a function that is closed and opened again is a new page, also at the same address', async () => {
  const page = await openFrame()
  const open = `framehost.openTab({ ccode: 'a', cname: 'a', cpage: '#/show?formid=order_list' })`
  const rows = page.frameLocator('#frame_a').locator('tbody tr:not(.gap)').first()
  await page.evaluate(open)
  await rows.waitFor()
  await page.evaluate(`document.querySelector('#frame_a').contentWindow.isOld = true`)
  // Closing and opening happen in one call, so the frame gets no pause between them, and the
  // address stays the same. The new page must nevertheless come without the mark, and the frame
  // must not be left loading.
  await page.evaluate(`framehost.removeTab('a'); ${open}`)
  await rows.click()
  expect(
    await page.evaluate(`[framehost.isloading, document.querySelector('#frame_a').contentWindow.isOld]`),
  ).toEqual([false, undefined])
})

test('a lost session leaves unsaved input where it is', async () => {
  const page = await openFrame()
  await openPasswordPage(page)
  await write(oldPassword(page), 'typed')
  // What a form tells of itself while its record is being edited.
  await page
    .frame({ url: /#\/pwd/ })
    ?.evaluate(() => void Object.assign(window, { activehost: { vostate: 'edit' } }))

  const other = await page.context().newPage()
  await other.request.post(server.origin + '/plat/sysrun_loginout')
  // Nothing is clicked after the session has ended: the frame has to notice by itself within these
  // 31 seconds.
  await page.clock.fastForward(31_000)
  await page.getByText('重新登录').first().waitFor()
  await signInAgain(page)
  await page.getByText('连接成功').waitFor()
  // The frame was neither reloaded nor emptied while the user signed in again, so the typed text
  // is still in it.
  expect(await oldPassword(page).inputValue()).toBe('typed')
})

test('a phone shows its own home', async () => {
  const page = await openPage(390)
  await page.goto(server.page('/app'))
  await signIn(page, 'zhangwei')
  await page.getByRole('button', { name: '更多' }).click()
  // Going back from 更多 must lead to the page that offers it again.
  await page.getByRole('button', { name: '返回' }).click()
  await page.getByText('更多').waitFor()
})
