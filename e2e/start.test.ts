/*
 * Checks how the client starts, signs people in and recovers when programs, style sheets or the
 * server itself cannot be had. Failures are made by aborting routes or stopping the server. Once
 * an aborted route is lifted, the page has to go on by itself, without being loaded again by the
 * test. The tests share one server, so whichever stops it must leave it running as before for
 * those that follow.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { password, signIn } from './harness'
import { prepareWalks } from './walks'

const { server, openPage } = prepareWalks()

/**
 * The default width is that of a desktop; the tests that pass 390 get the layout for phones.
 */
async function open(address: string, width = 1366): Promise<Page> {
  const page = await openPage(width)
  await page.goto(address)
  return page
}

test('people sign in with the right password only, and nothing typed is lost with the connection', async () => {
  const page = await open(server.page('/login'))
  expect(await page.title()).toBe('登录窗口')
  await signIn(page, 'zhangwei', 'wrong')
  await page.getByText('用户名或密码错误').waitFor()

  await server.stop()
  await signIn(page, 'zhangwei')
  await page.getByText('无法连接服务器').waitFor()
  expect(await page.inputValue('[name=password]')).toBe(password)

  await server.start()
  await page.route(/assets\/Index-/, (request) => request.abort())
  // Only the button is pressed: the name and password typed while the server was down must still
  // be there. Signing in then succeeds, but the program of the next page is held back.
  await page.getByRole('button', { name: '登录' }).click()
  await page.getByText('部分页面没有加载').waitFor()
  await page.unroute(/assets\/Index-/)
  // Nothing is clicked after the route is lifted, so the client itself must have tried again.
  await page.waitForURL(/#\/index$/)
  const keys = await page.evaluate(() => [
    localStorage.getItem('username'),
    localStorage.getItem('zolva_theme'),
  ])
  expect(keys).toEqual(['zhangwei', 'blue'])
})

test('all dates are those of the company, wherever its server stands', async () => {
  await server.stop()
  // This zone is 14 hours ahead of UTC, so for more than half of each day its date is not that of
  // UTC, and a time taken in the wrong zone shows.
  const timeZone = 'Pacific/Kiritimati'
  await server.start({ TZ: timeZone })
  const reply = await fetch(`${server.origin}/plat/systime`)
  // Below, the first 13 characters are compared, as in "2026-03-01 08": the date and the hour, so
  // that a few seconds between the two clocks rarely matter.
  const { time } = (await reply.json()) as { time: string }
  // The Swedish write dates as the platform does.
  expect(time.slice(0, 13)).toBe(new Date().toLocaleString('sv', { timeZone }).slice(0, 13))
  // Brings the server back without the special zone, for the tests that follow.
  await server.stop()
  await server.start()
})

test.each([
  ['/zolva/go.htm#/login', /assets\/go-/, '[name=username]'],
  ['/shell/', /assets\/index-.*js/, '.page'],
])(
  '%s without its program says so, and begins again once that can be had',
  async (path, program, content) => {
    // Begins on a blank page, so the route stands before the program is first asked for.
    const page = await open('about:blank')
    await page.route(program, (request) => request.abort())
    await page.goto(server.origin + path)
    await page.getByText('页面加载失败').waitFor()
    await page.unroute(program)
    await page.waitForSelector(content)
  },
)

test('a page that lost its style sheets shows when it has them, and icons come later', async () => {
  const page = await open('about:blank')
  // Holds the paths whose last request failed; a later success takes them out again. It therefore
  // shows what is missing at the moment, not what has ever failed.
  const lost = new Set<string>()
  page.on('requestfailed', (request) => lost.add(new URL(request.url()).pathname))
  page.on('requestfinished', (request) => lost.delete(new URL(request.url()).pathname))
  // The first group must be there before the page shows itself. The second, with the icons, may
  // still be missing then, and is expected to be fetched later.
  const [needed, others] = [/assets\/.*css$/, /zolva\/css\//]
  for (const sheets of [needed, others]) await page.route(sheets, (request) => request.abort())
  await page.goto(server.page('/login'))
  await page.getByText('部分页面没有加载').waitFor()
  await page.unroute(needed)
  await page.waitForSelector('[name=username]')
  expect([...lost].filter((path) => needed.test(path))).toEqual([])
  await expect.poll(() => [...lost]).toContain('/zolva/css/iconfont/iconfont.css')
  await page.unroute(others)
  await expect.poll(() => [...lost]).toEqual([])
})

test('the Back button never leaves the client on a desktop', async () => {
  const page = await open('about:blank')
  await page.goto(server.page('/login'))
  await page.waitForSelector('[name=username]')
  await page.evaluate(() => {
    // Three steps are more than the one blank page that lies behind this address.
    for (let press = 0; press < 3; press++) history.back()
  })
  // If the address rightly stays the same there is no event to wait for, so a fixed pause gives a
  // wrong step back the time to happen.
  await page.waitForTimeout(200)
  expect(page.url()).toBe(server.page('/login'))
})

test('the address chooses the language, and a phone gets its layout', async () => {
  const page = await open(server.page('/login?lang=clang1'), 390)
  await page.getByRole('button', { name: 'Sign in' }).waitFor()
  expect(await page.evaluate(() => document.body.className)).toBe('blue zolvamobile mobile')
})

test('whoever signs in at the home of a phone chooses the language there', async () => {
  const page = await open(server.page('/app'), 390)
  // The language is chosen before anybody has signed in and must still hold afterwards, when the
  // menu is drawn.
  await page.getByRole('combobox', { name: 'Language' }).selectOption('English')
  await page.getByRole('button', { name: 'Sign in' }).waitFor()
  await signIn(page, 'sunyue')
  await page.getByRole('button', { name: 'Sales orders' }).waitFor()
})

test('a link to another server is followed only when the user agrees, and ends the session', async () => {
  const page = await open(server.page('/login'))
  await signIn(page, 'zhangwei')
  await page.waitForURL(/#\/index$/)
  // A host named behind the # must not touch the session, nor may the server's own address two
  // lines below. The reload is needed because a change behind the # alone loads nothing.
  await page.goto(server.page('/login?host=http://127.0.0.1:9'))
  await page.reload()
  await page.goto(`${server.origin}/zolva/go.htm?host=${server.origin}#/index`)
  await page.getByRole('tab', { name: '首页' }).waitFor()
  expect(await page.evaluate(() => localStorage.getItem('info'))).not.toBe('')

  const asked: string[] = []
  // Gathers the port of each request, so that any contact with the other server, on port 9, is
  // noticed.
  page.on('request', (request) => asked.push(new URL(request.url()).port))
  const answerLink = async (button: string) => {
    await page.goto(`${server.origin}/zolva/go.htm?host=http://127.0.0.1:9&envtype=core#/index`)
    await page.getByRole('dialog').getByText('http://127.0.0.1:9/').waitFor()
    // The page before may have asked its visitor to hold this key.
    await page.keyboard.press('Enter')
    // Neither opening the link nor pressing Enter may count as consent: nothing may go to the
    // other server before a button is clicked.
    expect(asked).not.toContain('9')
    await page.getByRole('button', { name: button }).click()
  }
  await answerLink('取消')
  await page.getByRole('tab', { name: '首页' }).waitFor()
  // After the refusal, the foreign host is gone from the address as well.
  expect(page.url()).toBe(server.page('/index'))
  await answerLink('确定')
  await page.getByRole('dialog').waitFor({ state: 'hidden' })
  // After consent, the login page names the other server, which shows that the choice outlasts the
  // dialog.
  await page.goto(server.page('/login'))
  await page.getByText('http://127.0.0.1:9/').waitFor()
  expect(await page.evaluate(() => localStorage.getItem('info'))).toBe('')
})
