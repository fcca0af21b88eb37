/*
 * Uses finished pages as their readers do: home page, boards, printing, file comparison and forms
 * in dialogs. Several walks step in between page and server, either holding requests back to
 * answer them in a chosen order, cutting them off, or serving a design made up on the spot. They
 * then check which figures stand on the page and which places are marked as busy. Since data
 * arrives late, the walks poll for a state before they read or compare anything.
 */
import type { Locator } from 'playwright-core'
import { expect, test } from 'vitest'
import { serveDesign } from './own-design'
import { button, prepareWalks, sign } from './walks'

const { server, openAs } = prepareWalks()

const home = '/pshow?formid=52bdecf1-a193-4fa6-8ff1-c8468e1a116c'

test('the home page counts an order as sold as soon as it is approved', async () => {
  const page = await openAs('zhangwei', home)
  // Takes the number that stands before 张 in the card of the month's orders, so "12 张" gives 12.
  const count = async () =>
    Number(/(\d+)\s*张/.exec(await page.locator('.data-text', { hasText: '月订单' }).innerText())?.[1])
  const before = await count()
  await page
    .getByText(/^销售订单 SO/)
    .first()
    .click()
  await button(page, '审批').click()
  await sign(page)
  await button(page, '提交').click()
  await expect.poll(count).toBe(before + 1)
})

test('filters of the sales board drive its charts, and a bar leads to the orders behind it', async () => {
  const page = await openAs('zhangwei', '/pshow?formid=sales_board')
  const customers = page.getByRole('row')
  await expect.poll(() => customers.count()).toBeGreaterThan(10)
  // The text of a row is compared, since another filter may well leave the number of rows as it
  // is.
  const second = await customers.nth(2).innerText()
  await page.getByRole('combobox', { name: '业务员' }).click()
  await page.getByRole('option', { name: '何俊' }).click()
  await expect.poll(() => customers.nth(2).innerText()).not.toBe(second)

  // Sales by person stand below sales by month and by category.
  const chart = page.locator('canvas').nth(2)
  const dialog = page.getByRole('dialog', { name: /何俊 的订单/ })
  await chart.scrollIntoViewIfNeeded()
  // The bar grows for a moment.
  await expect
    .poll(async () => {
      // Measured anew on each try, with the click at a third of the width and half the height: a
      // box of 600 by 300 at 30, 100 is clicked at 230, 250.
      const { x = 0, y = 0, width = 0, height = 0 } = (await chart.boundingBox()) ?? {}
      // Once the dialog is open, another click would land on it or beside it instead of on the
      // bar.
      if (!(await dialog.isVisible())) await page.mouse.click(x + width / 3, y + height / 2)
      return dialog.isVisible()
    })
    .toBe(true)
  const orders = dialog.getByRole('row', { name: /SO/ })
  // Without an order on show, the count of zero below would hold for an empty list too.
  await orders.first().waitFor()
  expect(await orders.filter({ hasNotText: '何俊' }).count()).toBe(0)

  // As scripts do by `pop`.
  await page.evaluate(
    `Object.assign(activehost.parent.pop, { title: '说明', html: '按下单日期', Visible: true })`,
  )
  await page.getByRole('dialog', { name: '说明' }).getByText('按下单日期').waitFor()
})

test('a customer leads to the unpaid orders that make up its sum', async () => {
  const page = await openAs('zhangwei', '/pshow?formid=receivables')
  const customer = page.locator('tbody tr:not(.gap)').first()
  // The second cell holds the sum, which must come back in the total row of the dialog.
  const owed = await customer.locator('td').nth(1).innerText()
  await customer.click()
  const sums = page.getByRole('dialog', { name: /未收款的订单/ }).getByRole('row', { name: /^合计/ })
  await expect.poll(() => sums.innerText()).toContain(owed)
})

test.each([
  ['a board', '/pshow?formid=sales_board', 2],
  ['an order with its 50 lines', '/show?formid=order&key=order-2000', 4],
])('%s is printed as a whole', async (_, route, sheets) => {
  const page = await openAs('zhangwei', route)
  await expect.poll(() => page.getByRole('row').count()).toBeGreaterThan(10)
  // Counts the page objects in the PDF. The `\b` leaves out `/Type /Pages`, the node that holds
  // them together, and latin1 turns each byte into one character, so binary parts do no harm.
  const printed = async () => (await page.pdf()).toString('latin1').match(/\/Type \/Page\b/g)?.length
  expect(await printed()).toBe(sheets)
  // Whoever has opened something above it wants that.
  await page.evaluate(`Object.assign(activehost.pop, { title: '说明', html: '按下单日期', Visible: true })`)
  await page.getByRole('dialog', { name: '说明' }).waitFor()
  // Only what was opened on top is printed now, and it fits on one sheet.
  expect(await printed()).toBe(1)
})

test('a board draws no figures of a filter that its user has gone on from, and says where it waits for others', async () => {
  const page = await openAs('zhangwei', '/pshow?formid=sales_board')
  const customers = page.getByRole('row')
  await expect.poll(() => customers.count()).toBeGreaterThan(10)
  const waiting = page.locator('[aria-busy="true"]')
  const charts = page.locator('canvas')
  /** A table and three charts. */
  const shown = async () => [
    (await customers.allInnerTexts()).join(),
    ...(await charts.evaluateAll((all: HTMLCanvasElement[]) => all.map((one) => one.toDataURL()))),
  ]
  // The callback of the second request runs only in the frame after the first, so by then one
  // frame has been drawn in full.
  const nextFrame = () =>
    page.evaluate('new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn)))')
  // Tells how many of the four views look different one frame later. Zero means that the charts
  // have stopped moving, without which no picture could be compared.
  const changes = async () => {
    const before = await shown()
    await nextFrame()
    return (await shown()).filter((one, at) => one !== before[at]).length
  }
  await expect.poll(() => charts.count()).toBe(3)
  await expect.poll(changes).toBe(0)

  // Each entry lets one stopped request go on, oldest first.
  const held: (() => Promise<void>)[] = []
  await page.route(/userdefdata/, (query) => void held.push(() => query.continue()))
  let answers = 0
  page.on('requestfinished', (request) => void (answers += Number(request.url().includes('userdefdata'))))
  // Done when the table and the three charts have all asked anew, which makes four more requests
  // held.
  const choose = async (name: string) => {
    const before = held.length
    await page.getByRole('combobox', { name: '业务员' }).click()
    await page.getByRole('option', { name }).click()
    await expect.poll(() => held.length).toBe(before + 4)
  }
  // Lets the four oldest requests go, so the first call answers the first choice and the second
  // call the next one. It waits until they have finished, as their effect is judged straight
  // afterwards.
  const answer = async () => {
    const expected = answers + 4
    await Promise.all(held.splice(0, 4).map((goOn) => goOn()))
    await expect.poll(() => answers).toBe(expected)
  }

  await choose('唐莉')
  expect(await waiting.count()).toBe(4)
  const before = await shown()
  // Chosen while the requests for 唐莉 are still open, which makes their answers outdated.
  await choose('何俊')
  await answer()
  await nextFrame()
  // The late answers must not change any of the four views, and all of them still wait for 何俊.
  expect((await shown()).map((one, at) => one === before[at])).toEqual([true, true, true, true])
  expect(await waiting.count()).toBe(4)

  await answer()
  await expect.poll(() => waiting.count()).toBe(0)
  // None of the four may keep its old picture once the answers for 何俊 are in.
  await expect.poll(async () => (await shown()).some((one, at) => one === before[at])).toBe(false)
})

test('a table that refreshes itself can be used as soon as the page has come that its user has asked for', async () => {
  const page = await openAs('zhangwei', home)
  const options = { autorefresh: true, seconds: 1 }
  // One row a page makes sure that there is a next page, and the refresh each second soon falls
  // into the wait for it.
  const paged = { datasource: 'my_task_list', pagetype: 'remote', pagesize: 1, options }
  const cols = [{ field: 'ctitle', label: '单据', visible: true }]
  await serveDesign(page, { list: [{ type: 'tableview', key: 'tasks', name: 'tasks', ...paged, cols }] })
  const held: (() => Promise<void>)[] = []
  await page.route(/type=listdata/, (query) => {
    // The first page starts at row 0 and is answered at once. Requests for later pages are held.
    const isFirst = new URLSearchParams(query.request().postData() ?? '').get('start') === '0'
    return isFirst ? query.continue() : void held.push(() => query.continue())
  })
  // The served design takes effect only when the page loads again.
  await page.reload()
  const row = page.locator('tbody tr:not(.gap)')
  const first = await row.innerText()
  await button(page, '下一页').click()
  // One request comes from the click and the other from the refresh, so both are open at the same
  // time.
  await expect.poll(() => held.length).toBe(2)
  expect(await page.locator('.grid[aria-busy="true"]').count()).toBe(1)
  // The second request stays held. The table must be free again nevertheless, since the page asked
  // for has come.
  await held[0]?.()
  await expect.poll(() => row.innerText()).not.toBe(first)
  expect(await page.locator('[aria-busy="true"]').count()).toBe(0)
  // Playwright clicks only what nothing else covers, so a veil left over the row would run into
  // the short timeout.
  await row.click({ timeout: 2000 })
})

test('a board without a connection shows no figures of another filter, and loads the right ones when asked to', async () => {
  const page = await openAs('zhangwei', '/pshow?formid=sales_board')
  const customers = page.getByRole('row')
  await expect.poll(() => customers.count()).toBeGreaterThan(10)
  const choose = async (city: string) => {
    await page.getByRole('combobox', { name: '城市' }).click()
    await page.getByRole('option', { name: city }).click()
  }
  // Fails the requests in the browser, as a lost connection would.
  await page.route(/userdefdata/, (request) => request.abort())
  await choose('云砚市')
  const again = button(page, '重新加载')
  await expect.poll(() => again.count()).toBe(4)
  // The row left is the heading. The customers of the former filter must not stay under the new
  // one.
  expect(await customers.count()).toBe(1)

  await page.unroute(/userdefdata/)
  // Each click loads one view and takes its button away, so the first button is another one each
  // time and the count goes 3, 2, 1, 0.
  for (let left = 3; left >= 0; left--) {
    await again.first().click()
    await expect.poll(() => again.count()).toBe(left)
  }
  await expect.poll(() => customers.nth(2).innerText()).toContain('云砚市')
})

test('two files are compared', async () => {
  const page = await openAs('sunyue', '/pan')
  for (const text of ['三元', '四元']) {
    const file = { name: `${text}.txt`, mimeType: 'text/plain', buffer: Buffer.from(text) }
    await page.locator('input[type=file]').first().setInputFiles(file)
    // The second file is put in only after the first is listed, so both are there when the
    // comparison starts.
    await page.getByText(file.name).waitFor()
  }
  await button(page, '开始对比').click()
  const shown = page.frameLocator('iframe[title=对比结果]')
  // The texts differ in one character but count as replaced as a whole.
  expect([await shown.locator('del').innerText(), await shown.locator('ins').innerText()]).toEqual([
    '三元',
    '四元',
  ])
})

test('the styles of a form in a dialog hold for what it draws and for its own dialogs', async () => {
  const page = await openAs('sunyue', '/err')
  // Makes a button that opens the customer form in a dialog titled with the id, by which the walk
  // finds it later.
  const open = (text: string, id: string) => ({
    type: 'button',
    key: id,
    name: id,
    text,
    clickevent: `this.form.showDialog({ id: '${id}', name: 'customer', title: '${id}' })`,
  })
  // Leaves the application, so that the address below loads it afresh with the served design
  // already in place.
  await page.goto('about:blank')
  await serveDesign(page, { list: [open('客户', 'first')] })
  await page.goto(server.page('/show?formid=customer'))
  await button(page, '客户').waitFor()

  const css = 'button { color: rgb(255, 0, 0) !important } body { letter-spacing: 3px }'
  // From here on an opened form gets this design. The page keeps the first one, which has no
  // styles, while both dialogs are drawn from the second.
  await serveDesign(page, { form: { css }, list: [open('联系人', 'second')] })
  await button(page, '客户').click()
  await button(page, '联系人').click()
  const second = page.getByRole('dialog', { name: 'second' })
  await button(second, '联系人').waitFor()

  const colour = (place: Locator) => place.evaluate((element) => getComputedStyle(element).color)
  const red = 'rgb(255, 0, 0)'
  const close = (name: string) => page.getByRole('dialog', { name }).locator('header button').first()
  expect(await colour(close('second'))).toBe(red)
  // The frame of a dialog belongs to the form that opened it. The page without styles opened
  // `first`, so its close button stays plain, and the styled form opened `second`, so that one is
  // red.
  for (const outside of [button(page, '客户'), close('first')]) expect(await colour(outside)).not.toBe(red)
  const spacing = (place: Locator) => place.evaluate((element) => getComputedStyle(element).letterSpacing)
  // The `body` rule must reach the form in the dialog but not the real body of the page.
  expect([await spacing(second.locator('form')), await spacing(page.locator('body'))]).toEqual([
    '3px',
    'normal',
  ])
})
