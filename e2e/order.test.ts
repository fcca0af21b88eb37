/*
 * Writes, copies, filters and saves orders as people at a desk do, with keyboard, clipboard and
 * two users at once, and compares the totals on the form with the lines that are stored. Totals,
 * lines and focus change some time after the key or click that causes them, so the checks mostly
 * poll. The tests open pages of their own, and within each the steps build on one another: amounts
 * expected late include lines entered early.
 */
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { doubleClick, write } from './hands'
import { button, field, prepareWalks, recordRoute } from './walks'

const { server, openAs } = prepareWalks()

const lines = (page: Page) => page.getByRole('group', { name: '订单明细' })
/**
 * Reads the amount once, as the formatted text in the field, such as '7,780.00'. Wrap it in a poll
 * where the sum may still be on its way.
 */
const total = (page: Page) => field(page, '订单金额').inputValue()
const hasFocus = (target: Locator) => target.evaluate((element) => element === document.activeElement)

/** Goes to a control as people without a mouse do. */
async function walkTo(target: Locator, key: 'Tab' | 'Shift+Tab'): Promise<void> {
  const page = target.page()
  await page.waitForFunction('window.activehost?.visible')
  // What comes with the page covers it once more, maybe just before the next key.
  await page.evaluate('activehost.whenReady()')
  // Focus is checked before a key is pressed, so a control that already has it costs no step.
  // After 60 keys the walk gives up with a message that names the key, instead of going round the
  // page until the test times out.
  for (let steps = 0; !(await hasFocus(target)); steps++) {
    if (steps === 60) throw new Error(`The ${key} key doesn't lead there`)
    // A mask keeps the keyboard.
    await page.locator('.page-mask').waitFor({ state: 'hidden' })
    await page.keyboard.press(key)
  }
}

test('a new order opens at its top, also in a low window', async () => {
  const page = await openAs('zhangwei', '/show?formid=order')
  await page.setViewportSize({ width: 1366, height: 560 })
  await page.waitForFunction('window.activehost?.visible')
  // The box is measured from the window's edge, so any scrolling shows as another `y`. That is how
  // the check after the new order finds that giving focus to a field hasn't moved the page.
  const place = () => field(page, '订单号').boundingBox()
  const before = await place()
  await button(page, '新增').click()
  await lines(page).locator('tbody tr:not(.gap)').first().waitFor()
  await expect.poll(() => hasFocus(field(page, '客户编码'))).toBe(true)
  await page.evaluate('activehost.whenReady()')
  expect(await place()).toEqual(before)

  // As when the order can't be saved: a cell that takes no typing doesn't bring itself into sight.
  await page.evaluate("activehost.tbrefs.order_lines.leadTo(activehost.data.order_lines[2], 'cproductname')")
  await expect.poll(async () => (await place())?.y).toBeLessThan(before?.y ?? 0)
})

/**
 * Rows as a spreadsheet puts them on the clipboard: tabs between cells, line breaks between rows.
 * The three empty cells keep the places of columns that lie between code and quantity.
 */
const copied = ['P0201\t\t\t\t4\t400', 'P0202\t\t\t\t5\t500', 'P0203\t\t\t\t6\t600'].join('\r\n')

test('an order is written by keyboard, goes on from a spreadsheet, and others do not save over it', async () => {
  const page = await openAs('zhangwei', '/show?formid=order')
  const { keyboard } = page
  await walkTo(button(page, '新增'), 'Tab')
  await keyboard.press('Enter')
  await expect.poll(() => hasFocus(field(page, '客户编码'))).toBe(true)
  await keyboard.type('C0003')
  await walkTo(lines(page), 'Tab')
  await keyboard.press('ArrowDown')
  await keyboard.press('Enter')
  // Six entries make up the first line, and an empty one passes over its cell with Enter alone.
  // The total is then 2 × 10 + 3 × 20 = 80.
  for (const text of ['P0101', '2', '10', '', '急用', '', 'P0102', '3', '20']) {
    await keyboard.type(text)
    await keyboard.press('Enter')
  }
  await keyboard.press('Escape')
  await walkTo(button(page, '保存'), 'Shift+Tab')
  await keyboard.press('Enter')
  await button(page, '修改').waitFor()
  expect(await total(page)).toBe('80.00')

  const order = await recordRoute(page, 'order')
  // The second user opens the order for editing before the first one changes it again, so her copy
  // is out of date by the time she saves at the end.
  const other = await openAs('sunyue', order)
  await button(other, '修改').click()
  await write(field(other, '联系人'), '王经理')

  await page.goto(server.page(order))
  await button(page, '修改').click()
  // The first of them has the keyboard then.
  await button(page, '增行').click()
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await page.evaluate((text) => navigator.clipboard.writeText(text), copied)
  await keyboard.press('Control+V')
  await expect.poll(() => total(page)).toBe('7,780.00')
  await lines(page).getByRole('checkbox', { name: '5', exact: true }).check()
  await button(page, '复制行').click()
  await expect.poll(() => total(page)).toBe('11,380.00')
  await button(page, '删行').click()
  await expect.poll(() => total(page)).toBe('7,780.00')
  await button(page, '保存').click()
  await button(page, '修改').waitFor()
  await page.reload()
  await lines(page).getByText('P0203').waitFor()
  const rows = await lines(page).locator('tbody tr:not(.gap)').allInnerTexts()
  // The text of a table row has tabs between its cells, so these are positions of cells: code,
  // quantity, price and remark. Comparing the whole list also shows that no empty line was stored.
  const written = rows.map((row) => row.split('\t').filter((_, place) => [2, 6, 7, 10].includes(place)))
  expect(written).toEqual([
    ['P0101', '2', '10.00', '急用'],
    ['P0102', '3', '20.00', ''],
    ['P0201', '4', '400.00', ''],
    ['P0202', '5', '500.00', ''],
    ['P0203', '6', '600.00', ''],
  ])

  // Her save has to be refused with a message about the other user's change, and what she typed
  // has to stay in the field.
  await button(other, '保存').click()
  await other.getByText('已由张唯一').waitFor()
  expect(await field(other, '联系人').inputValue()).toBe('王经理')
})

test('a copy is put aside, given up, taken up again and saved as an order of its own', async () => {
  const page = await openAs('sunyue', '/show?formid=order')
  const contact = field(page, '联系人')
  const tool = async (name: string) => {
    await button(page, '工具').click()
    await button(page, name).click()
  }
  await button(page, '上一张').click()
  // The fields are empty until the record has come. Its route and amount, read next, are what the
  // copy is compared with.
  await expect.poll(() => field(page, '客户编码').inputValue()).not.toBe('')
  const original = await recordRoute(page, 'order')
  const amount = await total(page)

  await button(page, '复制').click()
  await expect.poll(() => total(page)).toBe(amount)
  // The Swedish format gives year, month and day in the local time zone, with dashes that become
  // slashes. A copy takes today's date and drops the delivery date.
  const today = new Date().toLocaleDateString('sv').replaceAll('-', '/')
  await expect
    .poll(() => page.evaluate('[activehost.data.ddate, activehost.data.ddelivery]'))
    .toEqual([today, ''])
  await write(field(page, '折扣率'), '0.95')
  await write(contact, '副本联系人')
  // Times 95, rounded, then divided by 100 gives whole cents: 1,234.50 becomes 117,277.5, then
  // 117,278 and at last 1,172.78.
  const reduced = Math.round(Number(amount.replaceAll(',', '')) * 95) / 100
  const owed = reduced.toLocaleString('en-US', { minimumFractionDigits: 2 })
  await expect.poll(() => total(page)).toBe(owed)
  await tool('暂存数据')
  await page.getByText('暂存完成').waitFor()
  await button(page, '放弃').click()
  await button(page, '确定').click()
  await button(page, '修改').waitFor()
  expect(await recordRoute(page, 'order')).toBe(original)

  await page.goto(server.page('/show?formid=order&isnew=1'))
  // The draft can be taken up only once the form is ready for a new record.
  await page.waitForFunction("activehost.vostate === 'add'")
  await tool('打开暂存')
  await expect.poll(() => contact.inputValue()).toBe('副本联系人')
  await button(page, '保存').click()
  await page.getByText('保存成功').waitFor()
  const copy = await recordRoute(page, 'order')
  expect(copy).not.toBe(original)
  await page.reload()
  await expect.poll(() => contact.inputValue()).toBe('副本联系人')
  expect(await total(page)).toBe(owed)

  await button(page, '复制').click()
  await write(contact, '第二个副本')
  await button(page, '保存').click()
  await page.getByText('保存成功').waitFor()
  await button(page, '上一张').click()
  await expect.poll(() => contact.inputValue()).not.toBe('第二个副本')
  const before = await recordRoute(page, 'order')
  // Paging to another order has to change the address as well, or loading again would bring back
  // the copy that was saved before.
  await page.reload()
  await page.waitForFunction('window.activehost?.data.keyid')
  expect(await recordRoute(page, 'order')).toBe(before)

  await button(page, '复制').click()
  // With this third copy saved, the order that the task names is no longer the one last shown.
  await write(contact, '第三个副本')
  await button(page, '保存').click()
  await page.getByText('保存成功').waitFor()
  // Loaded again, a task that was opened in the same place is still one.
  const task = server.page(`${copy}&node=task`)
  await page.goto(task)
  await expect.poll(() => contact.inputValue()).toBe('副本联系人')
  expect(page.url()).toBe(task)
})

test('what is done to filtered or ticked lines leaves the others alone, and the next order has all its lines', async () => {
  const page = await openAs('sunyue', '/show?formid=order')
  const rows = lines(page).locator('tbody tr:not(.gap)')
  await button(page, '上一张').click()
  await button(page, '复制').click()
  await lines(page).getByRole('columnheader', { name: '单位' }).hover()
  await button(page, '筛选 单位').click()
  await page.getByRole('checkbox', { name: '把', exact: true }).check()
  await page.keyboard.press('Enter')
  await page.getByText('表头筛选隐藏了').waitFor()
  const count = await rows.count()
  expect(count).toBeGreaterThan(1)
  // Joins the units of the lines that have the new remark. A changed line that the filter hides
  // would add its own unit, so the result is right only as 把 once per visible line.
  const units = () =>
    page.evaluate<string>(
      `activehost.data.order_lines.filter((line) => line.cmemo === '今天发货').map((line) => line.cunit).join('')`,
    )

  await button(page, '批改').click()
  const dialog = page.getByRole('dialog', { name: '批改' })
  await dialog.getByText(`共 ${count} 条`).waitFor()
  await write(dialog.getByRole('combobox', { name: '修改字段' }), '备注')
  await page.keyboard.press('Enter')
  await write(field(dialog, '值'), '今天发货')
  await button(dialog, '确 定').click()
  await expect.poll(units).toBe('把'.repeat(count))
  // The undo key works on the lines only while the focus is among them, and closing the dialog
  // gives it back with some delay.
  await lines(page).and(page.locator(':focus-within')).waitFor()
  await page.keyboard.press('Control+z')
  await expect.poll(units).toBe('')

  await lines(page).getByRole('checkbox', { name: '1', exact: true }).click()
  await lines(page)
    .getByRole('checkbox', { name: String(count), exact: true })
    .click({ modifiers: ['Shift'] })
  await page.getByText(`已选 ${count} 条`).waitFor()
  // The second click comes when the ticked lines may already be gone, and must not lead to the
  // message that asks to choose some.
  await doubleClick(button(page, '删行'))
  await expect.poll(units).toBe('')
  expect(await page.getByText('请选择需要删除的行').count()).toBe(0)

  await button(page, '放弃').click()
  await button(page, '确定').click()
  await button(page, '上一张').click()
  await expect.poll(() => page.getByText('表头筛选隐藏了').count()).toBe(0)
})

test('lines that stand ready are none, whatever a script does to all of them, and begin with their defaults', async () => {
  const page = await openAs('sunyue', '/show?formid=order')
  const { keyboard } = page
  await page.waitForFunction('window.activehost?.visible')
  // Set before the new order is begun, because its lines take their defaults from here.
  await page.evaluate(`{
    const { iquantity, iprice } = activehost.bodyitems.order_lines.items
    iquantity.value = '3'
    iprice.value = '9'
    for (const column of activehost.gridControls[0].cols) column.allownull = true
  }`)
  // Adds up what scripts see. It has to be 0 while the lines just stand ready, although each would
  // begin with a quantity of 3.
  const sum = () =>
    page.evaluate('activehost.data.order_lines.reduce((sum, line) => sum + Number(line.iquantity || 0), 0)')
  await button(page, '新增').click()
  await expect.poll(() => hasFocus(field(page, '客户编码'))).toBe(true)
  await keyboard.type('C0001')
  await walkTo(lines(page), 'Tab')
  expect(await sum()).toBe(0)
  await keyboard.type('P0101')
  await keyboard.press('Enter')
  // The product's price, and not what the line would have begun with.
  await expect.poll(() => total(page)).toBe('780.00')
  await keyboard.press('Escape')
  // Writes to all the lines and replaces them with plain copies, as scripts of a form may do. The
  // lines that stand ready still have to be told apart from the one that was entered.
  await page.evaluate(`{
    const { data } = activehost
    for (const line of data.order_lines) line.iamount = (line.iquantity || 0) * (line.iprice || 0) * 0.9
    data.order_lines = data.order_lines.map((line) => ({ ...line }))
  }`)
  expect(await sum()).toBe(3)
  await button(page, '保存').click()
  const amounts = () => page.evaluate('activehost.data.order_lines.map((line) => line.iamount)')
  // One line is left, with the amount that the script gave it: 3 × 260 × 0.9 = 702.
  await expect.poll(amounts).toEqual([702])
})
