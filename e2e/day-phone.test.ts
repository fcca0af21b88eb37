/*
 * Follows one sales order through a working day on phones: a clerk enters a customer and writes
 * the order, a manager sends it back, she corrects it, he approves it and an owner exports the
 * month. The tests build on one another in the order in which they stand, since the pages in
 * `clerk` and `manager` stay open between them and `number`, read after the first submission,
 * finds the order again in messages, tasks and export. Each test therefore leaves its page where
 * the next one takes it up. The last test signs in anew, to the desktop frame, and needs none of
 * this.
 */
import ExcelJS from 'exceljs'
import type { FrameLocator, Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { pressBack, tapOn, write } from './hands'
import { password } from './harness'
import { approvalState, button, exportedRows, field, prepareWalks } from './walks'

const { server, openPhone } = prepareWalks()

type Place = Page | Locator | FrameLocator

const tap = (place: Place, name: string) => tapOn(button(place, name))
const dialog = (place: Place, name: string) => place.getByRole('dialog', { name })
const cards = (place: Place) => place.locator('.zolvamobile_row_card')

/** Back as often as a finger does it: the next press comes when the dialog has gone. */
async function backFrom(shown: Locator): Promise<void> {
  await shown.waitFor()
  await pressBack(shown.page())
  await shown.waitFor({ state: 'hidden' })
}

/**
 * Opens another phone at each call, so users signed in side by side do not share a page. All of
 * them have the same password. The address is given just where the main frame is wanted instead of
 * the server's origin.
 */
async function signIn(user: string, address = server.origin): Promise<Page> {
  const page = await openPhone()
  await page.goto(address)
  await write(page.locator('[name=username]'), user)
  await write(page.locator('[name=password]'), password)
  await tap(page, '登录')
  return page
}

/**
 * The menu is itself a dialog named 更多. The entry is looked for inside it, so a button of the same
 * name elsewhere on the page cannot be hit.
 */
async function tapInMore(place: Place, name: string): Promise<void> {
  await tap(place, '更多')
  await tap(dialog(place, '更多'), name)
}

/**
 * The quantity is a button until it is tapped, and the field to write in comes after that. The
 * button's name begins with 数量 and may go on, hence the pattern.
 */
async function typeQuantity(line: Locator, quantity: string): Promise<void> {
  await tapOn(line.getByRole('button', { name: /^数量/ }))
  await write(field(line, '数量'), quantity)
}

async function chooseFile(opener: Locator, name: string, buffer: Buffer): Promise<void> {
  // The wait has to be set up before the tap. Were the tap awaited first, the chooser could open
  // with nobody listening and the wait would run into its timeout.
  const [chooser] = await Promise.all([opener.page().waitForEvent('filechooser'), opener.tap()])
  await chooser.setFiles({ name, buffer, mimeType: 'application/octet-stream' })
}

async function signWithFinger(page: Page): Promise<void> {
  await tap(page, '签名')
  // A canvas without a width attribute is not ready to be drawn on, so the stroke waits for the
  // attribute.
  await page.locator('.sign-dialog canvas[width]').waitFor()
  const screen = await page.context().newCDPSession(page)
  // Draws the stroke as a real touch through the DevTools protocol, which ties this helper to
  // Chromium. The finger travels 200 pixels vertically from the point 200, 200, which must lie on
  // the canvas.
  await screen.send('Input.synthesizeScrollGesture', {
    x: 200,
    y: 200,
    yDistance: 200,
    gestureSourceType: 'touch',
  })
  await tap(page, '签名完成')
}

/** Twenty-six lines of one piece for 10 each. */
async function linesWorkbook(): Promise<Buffer> {
  const book = new ExcelJS.Workbook()
  // 26 lines of 1 × 10 make 260, the first part of the order amount that the manager checks later.
  const lines = Array.from({ length: 26 }, () => ['P0201', 1, 10])
  book.addWorksheet('订单明细').addRows([['商品编码', '数量', '单价'], ...lines])
  return Buffer.from(await book.xlsx.writeBuffer())
}

const comment = '第 27 行请改为 8 把'
let clerk: Page
let manager: Page
let number: string

test('the clerk enters a customer', async () => {
  clerk = await signIn('sunyue')
  await tap(clerk, '客户档案')
  await tap(clerk, '新增客户')
  const customer = dialog(clerk, '客户')
  await write(field(customer, '客户编码'), 'C0000')
  await write(field(customer, '客户名称'), '青禾书店')
  await tap(customer, '保存')
  // 修改 is offered once the record is stored and no longer being edited, so this waits for the save
  // to end.
  await button(customer, '修改').waitFor()
  await backFrom(customer)
  await button(clerk, '青禾书店').waitFor()
  // Leaves the customer list too, because the next test begins at the menu with the order list.
  await pressBack(clerk)
})

test('she writes an order of thirty lines, attaches a file and submits it', async () => {
  await tap(clerk, '销售订单列表')
  await tap(clerk, '新增销售订单')
  const order = dialog(clerk, '销售订单')
  await tapOn(button(order, '选取').first())
  await tap(dialog(clerk, '客户编码'), '青禾书店')

  await tapInMore(order, '导入明细')
  // Back must close the import alone. The order beneath has to stay, or the menu could not be
  // opened in it a second time.
  await backFrom(dialog(clerk, '数据导入'))
  await tapInMore(order, '导入明细')
  await chooseFile(button(clerk, '请选择导入excel'), '明细.xlsx', await linesWorkbook())
  await dialog(clerk, '数据导入').getByText('P0201').first().waitFor()
  await tap(clerk, '导入')

  // Adds a line below the 26th card. It becomes `nth(26)`, and the product choice is opened from
  // there.
  await tap(cards(order).nth(25), '增行')
  await tap(cards(order).nth(26), '选取')
  const products = dialog(clerk, '商品编码')
  // Three products are ticked, one by its box and two by their text. The first fills the line that
  // asked and the others get lines of their own, so places 26 to 28 are filled.
  await tapOn(products.getByRole('checkbox').first())
  await tapOn(products.getByText('P0102'))
  await tapOn(products.getByText('P0103'))
  await tap(products, '确定')
  for (const place of [26, 27, 28]) await typeQuantity(cards(order).nth(place), '5')
  await tap(cards(order).nth(28), '复制行')
  // 26 imported, 3 chosen and 1 copied line make 30. The copy has to be there before the order is
  // saved.
  await expect.poll(() => cards(order).count()).toBe(30)

  const files = order.getByRole('region', { name: '订单附件' })
  await chooseFile(button(files, '选择文件'), '合同.txt', Buffer.from('合同'))
  await button(files, '删除 合同.txt').waitFor()
  await tap(order, '保存')
  await tap(order, '提交')
  await tap(clerk, '确定')
  await button(order, '撤销').waitFor()
  number = await field(order, '订单号').inputValue()
  await backFrom(order)
  // The card's text runs over several lines, so the pattern needs the `s` flag for its dot to pass
  // the line breaks between number and state.
  await expect.poll(() => cards(clerk).first().innerText()).toMatch(new RegExp(`${number}.*提交`, 's'))
  await pressBack(clerk)
})

test('the manager finds it among his messages, reads its lines and sends it back', async () => {
  manager = await signIn('zhangwei')
  await tap(manager, '消息')
  await tapOn(cards(manager).getByText(number))
  const order = manager.getByRole('dialog').first()
  await expect.poll(() => cards(order).count()).toBe(30)
  // 260 for the imported lines and 6,604 for the four lines of 5 pieces, the copied one included.
  expect(await field(order, '订单金额').inputValue()).toBe('6,864.00')
  await button(order, '下载 合同.txt').waitFor()
  // Its text, because a card that is jumped to is empty for a frame.
  await tapOn(cards(order).nth(26).getByText('办公椅'))
  await dialog(manager, '明细信息').getByText('P0101').waitFor()
  await backFrom(dialog(manager, '明细信息'))

  await tap(order, '审批')
  // The choices must lie at a height where they can be seen and the opinion must fit the width. A
  // missing box gives undefined, which fails these comparisons too.
  const choices = await order.getByRole('radiogroup', { name: '审批' }).boundingBox()
  const opinion = await field(order, '审批意见').boundingBox()
  expect(choices?.y).toBeGreaterThan(100)
  expect(choices?.y).toBeLessThan(400)
  expect(opinion?.width).toBeLessThan(390)
  await tapOn(order.getByRole('radio', { name: '驳回' }))
  await write(field(order, '审批意见'), comment)
  await signWithFinger(manager)
  await tap(order, '提交')
  await expect.poll(() => approvalState(order)).toBe('已驳回')
  await backFrom(order)
})

test('the clerk reads why, corrects it and submits again', async () => {
  await tap(clerk, '消息')
  await tapOn(cards(clerk).getByText(number))
  const order = clerk.getByRole('dialog').first()
  await order.getByText(comment).first().waitFor()
  await tap(order, '修改')
  await typeQuantity(cards(order).nth(26), '8')
  await tap(order, '保存')
  await tap(order, '提交')
  await tap(clerk, '确定')
  await button(order, '撤销').waitFor()
})

test('the manager approves it with his finger', async () => {
  // Leaves the message list in which the manager's page was left two tests before.
  await pressBack(manager)
  await tap(manager, '待办审批')
  const task = cards(manager).getByText(number)
  await tapOn(task)
  await tap(manager, '审批')
  await tap(manager, '签名')
  // Back must close the signature and keep the approval open, because `signWithFinger` taps 签名
  // there again.
  await backFrom(manager.locator('.sign-dialog'))
  await signWithFinger(manager)
  await manager.getByRole('img', { name: '签名' }).waitFor()
  await tap(manager, '提交')
  // The task leaves the list when the approval has gone through, so its card must vanish from the
  // page and not just be covered.
  await task.waitFor({ state: 'detached' })
})

test('the owner filters the month, sorts it, reads its sum and exports it', async () => {
  const owner = await signIn('chenhai')
  await tap(owner, '销售订单列表')
  // While there is more than a page, the sum of the whole list stands behind that of the page.
  await owner.getByText(/^订单金额: [\d,.]+\/[\d,.]+$/).waitFor()
  const search = async () => {
    await write(owner.getByPlaceholder('过滤内容'), 'SO')
    await owner.keyboard.press('Enter')
  }
  const sort = async () => {
    await tap(owner, '排序')
    await tapOn(owner.getByRole('menuitem', { name: '金额从高到低' }))
  }
  // What she has read before hides neither the first hit nor the largest order.
  for (const ask of [search, sort]) {
    // Scrolling to the last card puts the first one above the window, where its y is negative. It
    // turns positive when the list has gone back to its top.
    await cards(owner).last().scrollIntoViewIfNeeded()
    await ask()
    await expect.poll(async () => (await cards(owner).first().boundingBox())?.y).toBeGreaterThan(0)
  }
  await tap(owner, '筛选')
  await backFrom(dialog(owner, '筛选'))
  await tap(owner, '筛选')
  await tapOn(owner.getByRole('combobox', { name: '月份' }))
  // Picks the month that the panel marks as current, which is the one the new order belongs to.
  await tapOn(owner.locator('.date-panel td[aria-current]'))
  await tap(dialog(owner, '筛选'), '查询')

  // The first row holds the titles. Columns are found by title, so their order in the export does
  // not matter.
  const [titles = [], ...rows] = await exportedRows(owner, () => tapInMore(owner, '导出'))
  // Rows without an order number, such as one for a sum, must not be added to the amounts.
  const orders = rows.filter((row) => String(row[titles.indexOf('订单号')]).startsWith('SO'))
  const column = (title: string) => orders.map((row) => row[titles.indexOf(title)])
  const totals = column('订单金额') as number[]
  // The list shows at most its first 50 orders and the export has them all, so just the beginning
  // of the export is compared, order included.
  await expect
    .poll(() => cards(owner).locator('.title .tmp_des').allTextContents())
    .toEqual(column('订单号').slice(0, 50))
  // SO and the six characters after it must be the same in all exported orders as in the new one.
  // An order of another month would add a second entry to the set.
  expect(new Set(column('订单号').map((code) => String(code).slice(0, 8)))).toEqual(
    new Set([number.slice(0, 8)]),
  )
  expect(totals).toEqual(totals.toSorted((a, b) => b - a))
  expect(orders.find((row) => row.includes(number))).toEqual(
    expect.arrayContaining(['青禾书店', 7644, '已通过']),
  )
  // Two decimals are forced so that 7644 reads 7,644.00 as on the page. `reduce` has no start
  // value and throws when the export is empty.
  const sum = totals.reduce((a, b) => a + b).toLocaleString('en', { minimumFractionDigits: 2 })
  expect(await owner.locator('.sums').innerText()).toContain(sum)
})

test('in the main frame, Back closes the menu and costs no tab', async () => {
  const page = await signIn('sunyue', server.page('/login'))
  // Until the first tab stands, no other opens.
  await page.getByRole('tab', { name: '首页' }).waitFor()
  await expect.poll(() => page.evaluate<unknown>('activehost.isloading')).toBe(false)
  await tapOn(page.getByRole('button', { name: /^消息/ }))
  await tap(page, '功能菜单')
  await backFrom(page.getByRole('navigation', { name: '功能菜单' }))
  // One step back to the sign-in page, and the frame's own step forward again.
  await page.evaluate(async () => {
    const step = () => new Promise((done) => addEventListener('popstate', done, { once: true }))
    history.back()
    await step()
    await step()
  })
  // The first tab and that of the messages. Closing the menu with Back must have taken neither.
  expect(await page.getByRole('tab').count()).toBe(2)
})
