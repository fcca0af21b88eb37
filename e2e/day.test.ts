/*
 * Plays the same kind of day at desktop size in a single test: a clerk enters a customer and an
 * order of thirty lines, a manager returns it, the clerk corrects it, the manager approves it and
 * an owner finds it in the exported list. The three pages stay open side by side. Business pages
 * live in iframes, one to a tab, and the helpers reach them through `tabOf`, which is resolved
 * anew at each use and so follows whichever tab is in front. The amounts tie the steps together:
 * 46,500 as entered and 47,500 after the correction.
 */
import type { FrameLocator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { swipe, write } from './hands'
import { approvalState, button, exportedRows, field, openFunction, prepareWalks, sign } from './walks'

const { openAs } = prepareWalks()

/** The page in the tab that is in front. */
const tabOf = (page: Page) => page.frameLocator('iframe:not(.hidden)')
const linesOf = (order: FrameLocator) => order.getByRole('group', { name: '订单明细' })
/**
 * Line and column count from 0. Rows of class `gap` hold no order line and are skipped, and just
 * rows present in the document count, so the index fits the line number when the table stands at
 * its top.
 */
const cellOf = (order: FrameLocator, line: number, column: number) =>
  linesOf(order).locator('tbody tr:not(.gap)').nth(line).locator('td').nth(column)
/**
 * Returns the poll without a matcher. Callers must add one and await it, or nothing is checked.
 */
const valueOf = (form: FrameLocator, name: string) => expect.poll(() => field(form, name).inputValue())
const bell = (page: Page) => page.getByRole('button', { name: /^消息/ })

/**
 * Four products to a group: place 0 gives P0101, place 3 P0104, place 4 P0201 and place 29 P0802.
 * The quantities run from 1 to 30 and add up to 465, at 100 each 46,500.
 */
const lines = Array.from({ length: 30 }, (_, place) => ({
  product: `P0${1 + Math.floor(place / 4)}0${1 + (place % 4)}`,
  quantity: place + 1,
}))

async function openMessage(page: Page, text: string): Promise<void> {
  await bell(page).click()
  // The message tab may be open from before, so its list is read again.
  await button(tabOf(page), '刷新').click()
  // The manager gets two messages about the same number. Asking for an unread one leaves out the
  // message that was opened on the first round.
  const message = tabOf(page)
    .getByRole('row')
    .filter({ hasText: text, has: tabOf(page).getByText('未读') })
  await message.getByRole('button').click()
  await page.getByRole('tab', { name: /销售订单 SO\d+/, selected: true }).waitFor()
}

async function saveAndSubmit(order: FrameLocator): Promise<void> {
  await button(order, '保存').click()
  await button(order, '提交').click()
  await button(order, '确定').click()
  // The state is polled because the submission goes on after the confirming click.
  await expect.poll(() => approvalState(order)).toBe('已提交')
}

async function decide(page: Page, decision: string, opinion: string): Promise<void> {
  const order = tabOf(page)
  await button(order, '审批').click()
  // Names match by substring unless `exact` is set, so a choice whose caption contains this one
  // could be taken as well.
  await order.getByRole('radio', { name: decision, exact: true }).check()
  await write(field(order, '审批意见'), opinion)
  await sign(order)
  await button(order, '提交').click()
  await order.getByText('审批完毕').waitFor()
}

async function enterCustomer(clerk: Page): Promise<void> {
  const tab = tabOf(clerk)
  await openFunction(clerk, '客户档案')
  await button(tab, '新增客户').click()
  // The form opens in a tab of its own. From here on `tab` means that form and no longer the list.
  await button(tab, '保存').waitFor()
  await write(field(tab, '客户编码'), 'C0061')
  await write(field(tab, '客户名称'), '青屿市海风书店')
  await button(tab, '保存').click()
  await button(tab, '修改').waitFor()
  // Delete on the selected tab closes it and brings the list back to the front. Its count of 61
  // shows that it has taken in the new customer.
  await clerk.getByRole('tab', { selected: true }).press('Delete')
  await tab.getByText('共 61 条').waitFor()
}

/** Gives the order's number. */
async function enterOrder(clerk: Page): Promise<string> {
  const { keyboard } = clerk
  const order = tabOf(clerk)
  await openFunction(clerk, '销售订单录入')
  // The form is ready when this placeholder stands in the number field. The real number takes its
  // place on saving, which is why it is read at the very end.
  await valueOf(order, '订单号').toBe('自动编号')
  await write(field(order, '客户编码'), 'C0061')
  // Enter makes the form look up the code. The name that appears proves it was found before any
  // line is entered.
  await keyboard.press('Enter')
  await valueOf(order, '客户名称').toBe('青屿市海风书店')

  await cellOf(order, 0, 2).click()
  for (const { product, quantity } of lines.slice(0, 15)) {
    // Six Enters to a line: product, quantity and price, then three fields left as they are, after
    // which the cursor stands in the next line's product.
    for (const text of [product, String(quantity), '100', '', '', '']) {
      await keyboard.type(text)
      await keyboard.press('Enter')
    }
  }
  // Pasted text has to name the columns that Enter skips while typing. Product is column 2, three
  // empty ones follow, quantity is column 6 and price column 7.
  const sheet = lines.slice(15).map(({ product, quantity }) => `${product}\t\t\t\t${quantity}\t100`)
  await clerk.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  // The page may write to the clipboard only with the permission granted just before.
  await clerk.evaluate((text) => navigator.clipboard.writeText(text), sheet.join('\r\n'))
  await keyboard.press('Control+V')
  await valueOf(order, '订单金额').toBe('46,500.00')

  const contract = { name: '合同.txt', mimeType: 'text/plain', buffer: Buffer.from('三十种商品') }
  await order.getByLabel('点击、拖入或粘贴文件').setInputFiles(contract)
  await button(order, '删除 合同.txt').waitFor()
  await saveAndSubmit(order)
  return field(order, '订单号').inputValue()
}

test('an order goes from the clerk to the manager, back, through, and into the owner’s report', async () => {
  const clerk = await openAs('sunyue', '/index')
  await enterCustomer(clerk)
  const number = await enterOrder(clerk)

  const manager = await openAs('zhangwei', '/index')
  await manager.getByText(`孙悦提交了销售订单 ${number}`).waitFor()
  await openMessage(manager, number)
  // P0802 stands in the thirtieth line, so seeing it proves that the swipe reached the end of the
  // table.
  await swipe(linesOf(tabOf(manager)), 2000)
  await linesOf(tabOf(manager)).getByText('P0802').waitFor()
  // Being in the document is enough here, since the button may lie outside the visible part.
  await button(tabOf(manager), '下载 合同.txt').waitFor({ state: 'attached' })
  await decide(manager, '退回', '第一行应是 11 把')

  await openMessage(clerk, '被退回。张唯一：第一行应是 11 把')
  const order = tabOf(clerk)
  await order.getByRole('status').getByText('第一行应是 11 把').waitFor()
  await button(order, '修改').click()
  await cellOf(order, 0, 6).click()
  await clerk.keyboard.press('Delete')
  await linesOf(order).evaluate((lines) => (lines.scrollTop = lines.scrollHeight))
  await button(order, '保存').click()
  // A refused save leads to the cell that it names.
  await order.getByText('第1行[数量]不能为空').waitFor()
  await field(linesOf(order), '数量').waitFor()
  // Typed without a click: the refused save must have put the cursor into the cell already.
  await clerk.keyboard.type('11')
  await clerk.waitForTimeout(500) // A second save within this time counts as a double click.
  await saveAndSubmit(order)

  await openMessage(manager, number)
  await valueOf(tabOf(manager), '订单金额').toBe('47,500.00')
  await decide(manager, '同意', '可以发货')
  await expect.poll(() => approvalState(tabOf(manager))).toBe('已通过')
  await bell(manager).click()
  await button(tabOf(manager), '全部标为已读').click()
  await button(manager, '消息').waitFor()

  // The first seven characters are year and month with a slash, as the list's month field takes
  // them.
  const month = (await order.getByLabel('订单日期').inputValue()).slice(0, 7)
  const owner = await openAs('chenhai', '/index')
  const list = tabOf(owner)
  await openFunction(owner, '销售订单列表')
  await write(list.getByLabel('月份'), month)
  await owner.keyboard.press('Enter')
  await button(list, '查询 更多').click()
  // Chooses from the menu by keyboard the entry that stores the current filter, which then asks
  // for a name.
  for (const key of ['ArrowDown', 'ArrowDown', 'Enter']) await owner.keyboard.press(key)
  await write(list.getByPlaceholder('名称'), '本月')
  await owner.keyboard.press('Enter')
  await list.getByText('保存成功').waitFor()
  await button(list, '设置列').click()
  await list.getByRole('listitem').filter({ hasText: '城市' }).getByRole('switch').uncheck()
  await button(list, '保存格式').click()
  await list.getByText('设置成功').waitFor()

  // The next morning, filter and columns are still there.
  await owner.reload()
  await openFunction(owner, '销售订单列表')
  await button(list, '查询 更多').click()
  await list.getByText('本月').click()
  const amounts = list.getByRole('columnheader', { name: '订单金额' })
  // The first click sorts upwards and the second downwards. Waiting for `aria-sort` in between
  // keeps the clicks apart, and the export below relies on the downward order.
  for (const direction of ['ascending', 'descending']) {
    await button(amounts, '订单金额').click()
    await expect.poll(() => amounts.getAttribute('aria-sort')).toBe(direction)
  }
  const [titles = [], ...rows] = await exportedRows(owner, () => button(list, '导出').click())
  const column = (title: string) => rows.map((row) => row[titles.indexOf(title)])
  expect(titles).not.toContain('城市')
  expect(rows.find(([code]) => code === number)).toEqual(expect.arrayContaining([47500, '孙悦', '已通过']))
  // The export holds real dates, whose ISO form has a hyphen between year and month. The slash of
  // the form is replaced to match.
  expect(new Set(column('订单日期').map((day) => (day as Date).toISOString().slice(0, 7)))).toEqual(
    new Set([month.replace('/', '-')]),
  )
  const sums = column('订单金额').map(Number)
  expect(sums).toEqual(sums.toSorted((a, b) => b - a))
  const total = sums.reduce((sum, amount) => sum + amount).toLocaleString('en', { minimumFractionDigits: 2 })
  // The text gives the sum of the page and then that of the whole list, so the exported total must
  // stand at its end.
  expect(await list.getByTitle('本页合计/全部合计').innerText()).toMatch(new RegExp(`${total}$`))
})
