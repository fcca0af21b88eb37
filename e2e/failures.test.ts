/*
 * Drives an order form and some neighbouring pages through lost answers, dead connections and
 * changed sessions, and checks what is stored, what stays on the form and what the user reads.
 * Most tests share one page that beforeAll opens for zhangwei, so a test has to leave it in a
 * state from which the button 新增 can be pressed again; isStored or a reload sees to that.
 * Playwright routes spoil chosen requests, while an installed clock skips the waiting times. The
 * helpers build on each other: writeOrder fills a new order, save presses the button, and
 * saveForGood also waits until the record is being browsed.
 */
import { readFileSync } from 'node:fs'
import type { Page, Route } from 'playwright-core'
import { afterEach, beforeAll, expect, test } from 'vitest'
import { createCipher } from '@common/encoding'
import { write } from './hands'
import { password, signIn, signInAgain } from './harness'
import { button, field, prepareWalks } from './walks'

const { server, openAs } = prepareWalks()

let page: Page
/**
 * Collects uncaught exceptions of the shared page only. Pages that a test opens for itself are not
 * listened to here.
 */
const errors: Error[] = []
beforeAll(async () => {
  page = await openAs('zhangwei', '/show?formid=order')
  page.on('pageerror', (error) => errors.push(error))
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  // The clock is installed before the reload, so that the scripts of the page take their timers
  // from it from the start. Without it the fastForward calls in the helpers could not skip any
  // waiting time.
  await page.clock.install()
  await page.reload()
})
// splice(0) empties the list while it returns what was in it, so an error fails the test during
// which it happened and is not reported again after the next one.
afterEach(() => expect(errors.splice(0)).toEqual([]))

const rows = () => page.getByRole('group', { name: '订单明细' }).locator('tbody tr:not(.gap)')
/**
 * A locator looks the page up each time it is used, so one that is built before its message exists
 * still finds it later.
 */
const told = (text: string) => page.getByRole('alert').filter({ hasText: text })
const customerName = () => field(page, '客户名称').inputValue()

async function typeCustomer(code: string): Promise<void> {
  await write(field(page, '客户编码'), code)
  await page.keyboard.press('Enter')
}

/**
 * Pastes two order lines from the third cell of the first row onwards. Tabs part the cells, and
 * the empty ones between code and figures leave three columns blank. The amount proves that both
 * lines arrived: 4 × 400 + 5 × 500 = 1,600 + 2,500 = 4,100.00. The form must already be open for
 * editing.
 */
async function pasteLines(): Promise<void> {
  await rows().first().locator('td').nth(2).click()
  await page.evaluate(() => navigator.clipboard.writeText('P0201\t\t\t\t4\t400\r\nP0202\t\t\t\t5\t500'))
  await page.keyboard.press('Control+V')
  await expect.poll(() => field(page, '订单金额').inputValue()).toBe('4,100.00')
  // The table has the keyboard until then.
  await page.evaluate('activehost.pending.freed()')
}

async function writeOrder(): Promise<void> {
  await button(page, '新增').click()
  await typeCustomer('C0003')
  // The name comes from an answer of the server, so the walk waits for it before the paste begins.
  await expect.poll(customerName).toContain('远帆')
  await pasteLines()
}

/** A second press within half a second counts as a double click. */
async function save(): Promise<void> {
  await page.clock.fastForward(600)
  await button(page, '保存').click()
}

async function saveForGood(): Promise<void> {
  await save()
  await isStored()
}

/**
 * Waits until the form is back to browsing and its data is current. The two rows are those of
 * pasteLines, so this fits only orders that were filled by it.
 */
async function isStored(): Promise<void> {
  await page.waitForFunction('activehost.vostate === "browse" && !activehost.outdated')
  expect(await rows().count()).toBe(2)
  // What was said goes, so that the next walk reads its own messages.
  await page.mouse.move(0, 0)
  await page.clock.fastForward(9000)
}

/**
 * By the time this runs the server has already answered the save, and the test holds that answer
 * back. SIGKILL leaves the process no time to tidy up, so the record must have been written by
 * then. The request is aborted while the server is down, and the server is up again before the
 * order is saved a second time.
 */
async function killServer(route: Route): Promise<void> {
  await server.stop('SIGKILL')
  await route.abort()
  await server.start()
}

/**
 * Leaves the route unanswered on purpose. Eleven seconds on the installed clock bring up the
 * button with which the user stops waiting.
 */
async function giveUpWaiting(): Promise<void> {
  await page.clock.fastForward(11_000)
  await button(page, '不再等待').click()
}

// Each case gives the end of the test name, the way in which the answer is spoilt, and a text that
// the message must hold. In all of them the server has carried out the save; only the page does
// not learn of it.
test.each<[string, (route: Route) => Promise<void>, string]>([
  ['dies with the server', killServer, '无法连接服务器'],
  ['never comes', giveUpWaiting, '服务器响应超时'],
  ['is a gateway error', (route) => route.fulfill({ status: 502 }), '服务器错误'],
  ['is some page', (route) => route.fulfill({ body: '<html>Welcome</html>' }), '无法识别'],
  ['names no record', (route) => route.fulfill({ json: { bsuc: true } }), '无法识别'],
])('an order is stored once when the answer to its save %s', async (_, spoil, text) => {
  await writeOrder()
  // The handler is the resolve function of the promise, so the request stays pending until the
  // test decides about it. It has to be in place before save, and it catches one request only, so
  // that the second save gets through.
  const saving = new Promise<Route>((caught) => void page.route(/savevodata/, caught, { times: 1 }))
  await save()
  const route = await saving
  // fetch passes the request on to the server and hands the answer to the test instead of the
  // page. From here on the order is stored, and its key is known here but not to the form.
  const { result } = (await (await route.fetch()).json()) as { result: { KeyID: string } }
  // The message is awaited alongside the spoiling, because killServer goes on to restart the
  // server after the page has already lost its answer.
  await Promise.all([spoil(route), told(text).filter({ hasText: '请再次保存' }).waitFor()])

  // A change between the two saves shows that the second one updates the stored record: the key
  // must be the one from the lost answer, and the new contact must be there as well.
  await write(field(page, '联系人'), '王经理')
  await saveForGood()
  expect(await page.evaluate('activehost.data.keyid')).toBe(result.KeyID)
  expect(await field(page, '联系人').inputValue()).toBe('王经理')
})

/**
 * Saves the order on the server but answers the page with a 502, and returns the key under which
 * the order was stored. The route serves one request, so a later save is answered as usual.
 */
async function loseSave(): Promise<string> {
  const lost = new Promise<string>((tell) => {
    const lose = async (route: Route) => {
      const { result } = (await (await route.fetch()).json()) as { result: { KeyID: string } }
      await route.fulfill({ status: 502 })
      tell(result.KeyID)
    }
    void page.route(/savevodata/, lose, { times: 1 })
  })
  await save()
  await told('请再次保存').waitFor()
  return lost
}

test('who leaves an order whose save got no answer reads that it may be stored, and is led to what a colleague has made of it', async () => {
  await writeOrder()
  const key = await loseSave()
  await button(page, '放弃').click()
  const question = page.getByRole('dialog').filter({ hasText: '数据可能已经保存' })
  // Cancelling keeps the order in the form, which is why it can be saved once more further down.
  // The same locator finds the dialog again when it is confirmed.
  await button(question, '取消').click()

  // Opening the order by the key from the lost answer works only because the server did store it.
  // The colleague then changes it before its writer tries again.
  const colleague = await openAs('sunyue', `/show?formid=order&key=${key}`)
  await button(colleague, '修改').click()
  await write(field(colleague, '联系人'), '孙经理')
  await button(colleague, '保存').click()
  await colleague.getByText('保存成功').waitFor()
  await colleague.context().close()
  // This second save is refused, since the stored record is no longer the one that its writer
  // sent. The message names the colleague, and giving up then shows the colleague's contact.
  await save()
  await told('已由孙悦').waitFor()
  await button(page, '放弃').click()
  await button(question, '确定').click()
  await expect.poll(() => field(page, '联系人').inputValue()).toBe('孙经理')

  // The second half leaves by a reload instead of the button. The warning must come after the
  // first reload and, once confirmed, stay away after the next one.
  await writeOrder()
  await loseSave()
  await page.reload()
  const warning = page.getByRole('dialog').filter({ hasText: '离开页面前的保存没有收到答复' })
  await button(warning, '确定').click()
  await page.reload()
  // count does not wait, and a page that is still loading has no dialog either. The button shows
  // that the page is ready before the dialogs are counted.
  await button(page, '新增').waitFor()
  expect(await warning.count()).toBe(0)
})

test('the advice to save again goes with the save that succeeds', async () => {
  await writeOrder()
  await loseSave()
  await save()
  // isStored would move the clock on by nine seconds, after which the message might go by its age.
  // Waiting for the state alone shows that the successful save removes it.
  await page.waitForFunction('activehost.vostate === "browse"')
  await expect.poll(() => told('请再次保存').count()).toBe(0)
  await isStored()
})

test('a slow double click on 保存 does not reach the button that takes its place', async () => {
  await writeOrder()
  await page.clock.fastForward(1000)
  await saveForGood()
  await button(page, '新增').hover()
  // A click count of 2 marks this press as the second one of a double click. isStored has moved
  // the clock on by nine seconds since the save, so the count is all that ties the press to an
  // earlier one. Had the button taken it, the form would no longer be browsing.
  await page.mouse.down({ clickCount: 2 })
  await page.mouse.up({ clickCount: 2 })
  expect(await page.evaluate('activehost.vostate')).toBe('browse')
})

test('codes that are typed and pasted without a connection get their names before the save', async () => {
  await button(page, '新增').click()
  await typeCustomer('C0003')
  // The first customer gets a name while the connection works, so that the empty name after C0002
  // shows that the old one was cleared and not left beside a new code.
  await expect.poll(customerName).toContain('远帆')
  await page.route(/refercheck/, (route) => route.abort())
  await typeCustomer('C0002')
  await expect.poll(customerName).toBe('')
  await pasteLines()
  await told('保存时会再核对').waitFor()

  await page.unroute(/refercheck/)
  await saveForGood()
  expect(await customerName()).toContain('三叶草')
  // every is also true for an empty list, but saveForGood has already counted two rows by now.
  expect(await page.evaluate('activehost.data.order_lines.every((line) => line.cproductname)')).toBe(true)
})

test('a calendar whose code did not arrive comes when the connection is back', async () => {
  await page.route(/DatePanel/, (route) => route.abort())
  // After a reload the page has to fetch the code of the calendar again, so the route can stop it
  // even if an earlier test had loaded it.
  await page.reload()
  await writeOrder()
  await page.getByRole('combobox', { name: '订单日期' }).click()
  await told('部分页面没有加载').waitFor()
  await page.unroute(/DatePanel/)
  // Nothing is clicked again after the route is gone: the panel has to come by itself.
  await page.locator('.date-panel').waitFor()
  await page.keyboard.press('Escape')
  await saveForGood()
})

test('functions of the platform that did not arrive can be loaded again', async () => {
  const other = await page.context().newPage()
  // Only the first request fails, so the press on 重新加载 is the one that gets its answer.
  await other.route(/sysrun_platmenu/, (request) => request.abort(), { times: 1 })
  await other.goto(server.page('/settings?mcode=02'))
  await button(other, '重新加载').click()
  await other.getByRole('heading').first().waitFor()
  expect(await button(other, '重新加载').count()).toBe(0)
  await other.close()
})

test('a text editor whose code did not arrive comes when the connection is back, and what the server no longer has is told', async () => {
  const reader = await openAs('sunyue', '/show?formid=order&key=order-2000')
  await reader.route(/assets\/editor-/, (route) => route.abort())
  // The two files fail in different ways. An aborted request looks like a broken connection and is
  // worth another try, whereas a 404 is an answer from a server that no longer has the file, so
  // the user is told to refresh instead.
  await reader.route(/DatePanel/, (route) => route.fulfill({ status: 404 }))
  await reader.reload()
  await field(reader.locator('.comments'), '请输入评论内容').click()
  await reader.getByText('部分页面没有加载').waitFor()
  await reader.unroute(/assets\/editor-/)
  await reader.locator('.comments .ql-editor[contenteditable=true]').waitFor()

  await button(reader, '新增').click()
  await reader.getByRole('combobox', { name: '订单日期' }).click()
  await reader.getByText('有新版本，请保存后刷新页面').waitFor()
})

// Each case has a way to disturb the session from another page and a way to finish the order after
// signing in again. Pages of one context share cookies and localStorage, which is how the other
// page can reach the session of the first.
test.each<[string, (other: Page) => Promise<unknown>, () => Promise<void>]>([
  // The save that was refused goes on by itself.
  ['ends', (other) => other.request.post(server.origin + '/plat/sysrun_loginout').then(save), isStored],
  ['becomes that of somebody else', signInAsClerk, saveForGood],
  ['is given up for that of a link', followClerksLink, saveForGood],
])('an order is kept for its writer when the session %s', async (_, disturb, finish) => {
  await writeOrder()
  const other = await page.context().newPage()
  await disturb(other)
  await other.close()
  await page.getByRole('dialog', { name: '重新登录' }).waitFor()
  await signInAgain(page)
  await told('连接成功').waitFor()
  await finish()
})

test('a component is kept for its designer, and saved by nobody else, when the session becomes that of somebody else', async () => {
  // The name is typed before the session changes hands and saved only after the designer has
  // signed in again, so the value must outlast both the clerk's sign-in and the dialog.
  const designer = await openAs('sheji', '/usertmp?formid=order_summary')
  await write(field(designer, '组件css名称'), 'summary')
  const other = await designer.context().newPage()
  await signInAsClerk(other)
  await other.close()
  await designer.getByRole('dialog', { name: '重新登录' }).waitFor()
  await signInAgain(designer)
  await designer.getByText('连接成功').waitFor()
  await button(designer, '保存').click()
  await designer.getByText('保存成功').waitFor()
  expect(await field(designer, '组件css名称').inputValue()).toBe('summary')
})

async function signInAsClerk(other: Page): Promise<void> {
  // localStorage belongs to an origin, so a page of the server has to be open before the entry can
  // be removed.
  await other.goto(server.page('/pop'))
  await other.evaluate(() => localStorage.removeItem('info'))
  await other.goto(server.page('/login'))
  await signIn(other, 'sunyue')
  await other.waitForURL(/#\/index$/)
}

/** The link names its sender, as the phone app's pages name their user. */
async function followClerksLink(other: Page): Promise<void> {
  // The key comes from the server's own file, so the server can read what is encoded here. The
  // password is encoded by itself first and then once more with the name and the time, and the
  // result is escaped to fit into an address.
  const { encode } = createCipher(readFileSync(server.file('encoding.key'), 'utf8'))
  const time = new Date().toLocaleString('ja-JP')
  const token = encodeURIComponent(encode(`sunyue&${encode(password)}&${time}`))
  const question = other.getByRole('dialog').getByText('此链接要求改用另一用户登录：sunyue')
  // The link is followed twice. Refusing it must leave zhangwei signed in, and agreeing must
  // switch to sunyue. Before either answer the stored name is still zhangwei, so the link alone
  // changes nothing.
  for (const [answer, reader] of [
    ['取消', 'zhangwei'],
    ['确定', 'sunyue'],
  ] as const) {
    await other.goto(server.page(`/mywork?userinfo=${token}`))
    await question.waitFor()
    expect(await other.evaluate(() => localStorage.getItem('username'))).toBe('zhangwei')
    await button(other, answer).click()
    await question.waitFor({ state: 'detached' })
    await other.waitForFunction((name) => localStorage.getItem('username') === name, reader)
  }
}

test('in a tab of the main frame a file whose answer was lost is attached once, and a lost session is noticed at once', async () => {
  // Going by way of an empty page forces a full load, even where the next address would differ
  // from the current one only after the hash.
  await page.goto('about:blank')
  await page.goto(server.page('/index'))
  await page.getByRole('tab').first().waitFor()
  await page.waitForFunction('!framehost.isloading')
  await page.evaluate("AddTab('#/show?formid=request', '申请', 'walk')")
  const tab = page.frameLocator('#frame_walk')
  await button(tab, '新增').click()
  // A route can't pass a file on, so the browser itself drops the answers.
  const network = await page.context().newCDPSession(page)
  network.on('Fetch.requestPaused', ({ requestId }) => {
    void network.send('Fetch.failRequest', { requestId, errorReason: 'ConnectionReset' })
  })
  // Pausing at the response stage means that the server has already handled the upload when the
  // request is failed. The file is therefore stored although the page sees a broken connection.
  await network.send('Fetch.enable', { patterns: [{ urlPattern: '*savefile*', requestStage: 'Response' }] })
  const file = { name: '报价.txt', mimeType: 'text/plain', buffer: Buffer.from('100') }
  await tab.getByLabel('点击、拖入或粘贴文件').setInputFiles(file)
  await button(tab, '重试 报价.txt').waitFor()
  await network.send('Fetch.disable')
  await button(tab, '重试 报价.txt').click()
  await button(tab, '删除 报价.txt').waitFor()
  // Runs inside the frame of the tab, because activehost belongs to that window. It loads the list
  // anew before counting, so a second copy left by the retry would show up as 2.
  const stored = `(async () => {
    const control = Object.values(activehost.attachment).find((one) => one.loadImageList)
    await control.loadImageList()
    return control.fileList.length
  })()`
  expect(await tab.locator('body').evaluate(stored)).toBe(1)

  await page.request.post(server.origin + '/plat/sysrun_loginout')
  // void drops the promise, so evaluate returns without waiting for a save that the lost session
  // holds up. The dialog is then looked for in the main page and not in the tab.
  await tab.locator('body').evaluate('void activehost.saveTempData()')
  await page.getByRole('dialog', { name: '重新登录' }).waitFor()
})

test('an order is no empty form while its data or the functions of its scripts have not come', async () => {
  const reader = await openAs('sunyue', '/pop')
  // Each round loses another request on a fresh page. The form must stay hidden meanwhile, and a
  // retry must bring the order with its number.
  for (const lost of [/publicfun/, /voucherdata/]) {
    // Nothing of the page before is there any more.
    await reader.goto('about:blank')
    await reader.route(lost, (route) => route.abort())
    await reader.goto(server.page('/show?formid=order&key=order-2000'))
    const retry = button(reader, '重试')
    await retry.waitFor()
    expect(await reader.locator('form').isVisible()).toBe(false)
    await reader.unroute(lost)
    await retry.click()
    await expect.poll(() => field(reader, '订单号').inputValue()).toMatch(/^SO/)
    expect(await retry.count()).toBe(0)
  }
})

test('a comment whose answer was lost stands there once, and comments that did not arrive are no empty list', async () => {
  const reader = await openAs('sunyue', '/show?formid=order&key=order-2000')
  const comments = reader.locator('.comments')
  const heading = comments.getByRole('heading')
  await expect.poll(() => heading.innerText()).toBe('评论(2)')
  const text = comments.locator('.ql-editor[contenteditable=true]')
  await field(comments, '请输入评论内容').click()
  await text.click()
  await reader.keyboard.type('可以')
  // Both the sending and the loading of comments reach the server, but the page gets a 502 for
  // each. The comment is thus stored while the page knows neither that nor the current list.
  await reader.route(/(save|get)comment&/, async (route) => {
    await route.fetch()
    await route.fulfill({ status: 502 })
  })
  await button(comments, '发送').click()
  await button(comments, '重新加载').waitFor()
  // Without a list there is no number to show, so the heading must not claim zero comments.
  expect(await heading.innerText()).toBe('评论')

  await reader.unroute(/(save|get)comment&/)
  await button(comments, '发送').click()
  // Two comments were there and one was added, so sending it twice must give 3; a repeated one
  // would give 4.
  await expect.poll(() => heading.innerText()).toBe('评论(3)')
  expect(await comments.locator('.content').first().innerText()).toBe('可以')
})
