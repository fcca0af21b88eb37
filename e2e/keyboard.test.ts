/*
 * Presses keys in lists, filters, editors, forms and dialogs and checks where the keyboard ends up
 * and what the record then holds. A list keeps the focus itself and only points at the cell under
 * its cursor, so `cell` follows the ids in its attributes, while `focused` names the element that
 * has the focus in a page or frame. Focus and cells may change a moment after the key, which is
 * why results are often polled. Scripts given as text reach `activehost`, the object of the open
 * form, in the page.
 */
import type { Frame, Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { write } from './hands'
import { signIn } from './harness'
import { button, field, openFunction, prepareWalks } from './walks'

const { server, openAs, openPage } = prepareWalks()

/** What the keyboard is at. */
const focused = (page: Page | Frame) =>
  page.evaluate(() => {
    const { activeElement: element } = document
    return element?.matches('input, form') ? element.localName : element?.textContent?.trim()
  })

/** What assistive technology reads of the cell under the cursor. */
const cell = (list: Locator) =>
  list.evaluate((element) => {
    const active = document.getElementById(element.getAttribute('aria-activedescendant') ?? '')
    // The cell is labelled by several ids, say those of its heading and its value, which gives
    // `订单号 SO…`. Without a cursor the result is an empty string.
    const names = active?.getAttribute('aria-labelledby')?.split(' ') ?? []
    return names.map((id) => document.getElementById(id)?.textContent).join(' ')
  })

async function openOrders() {
  const page = await openAs('sunyue', '/show?formid=order_list')
  const list = page.getByRole('group', { name: '销售订单列表' })
  await list.locator('td.value').first().waitFor()
  return { page, list }
}

test('the cursor goes along with the page, to the ends of a row, and through groups', async () => {
  const { page, list } = await openOrders()
  const press = (key: string) => page.keyboard.press(key)
  await list.focus()
  await press('ArrowDown')
  const first = await cell(list)
  await press('Space')
  expect(await list.evaluate(({ scrollTop }) => scrollTop)).toBe(0)
  // PageDown changes the row and keeps the column: again an order number, but another one. End,
  // Home and PageUp then lead back to the first cell.
  await press('PageDown')
  await expect.poll(() => cell(list)).toMatch(/^订单号 SO/)
  expect(await cell(list)).not.toBe(first)
  await press('End')
  await expect.poll(() => cell(list)).toMatch(/^备注/)
  await press('Home')
  await press('PageUp')
  await expect.poll(() => cell(list)).toBe(first)

  await button(page, '分组显示').click()
  await page.getByRole('dialog').getByText('城市').click()
  await page
    .getByRole('dialog')
    .getByRole('button', { name: /确\s*定/ })
    .click()
  await list.locator('tr.group').first().waitFor()
  await list.focus()
  await press('Control+Home')
  await expect.poll(() => cell(list)).toMatch(/^城市 \S+, 订单金额 [\d,.]+$/)
  // Without group and gap rows only orders are counted, none as long as the groups are closed. The
  // last key leaves the first group open, so ArrowDown below enters an order, and ArrowLeft there
  // goes back to the group.
  const records = list.locator('tbody tr:not(.gap, .group)')
  for (const [key, isOpen] of [
    ['ArrowRight', true],
    ['ArrowLeft', false],
    ['Enter', true],
  ] as const) {
    await press(key)
    await expect.poll(async () => (await records.count()) > 0).toBe(isOpen)
  }
  await press('ArrowDown')
  await expect.poll(() => cell(list)).toMatch(/SO/)
  await press('ArrowLeft')
  await expect.poll(() => cell(list)).toMatch(/^城市/)
})

test('a header filter closes behind whoever walks out of it', async () => {
  const { page, list } = await openOrders()
  const sign = list.getByRole('button', { name: '筛选 订单日期' })
  await sign.focus()
  await page.keyboard.press('Enter')
  const filter = page.getByRole('form', { name: '筛选 订单日期' })
  await filter.waitFor()
  // 搜索 is the last stop of the filter, so one Tab leads out. The focus then has to be on the sign
  // that opened it, not lost with the removed form.
  await filter.getByRole('button', { name: '搜索' }).focus()
  await page.keyboard.press('Tab')
  await filter.waitFor({ state: 'detached' })
  expect(await sign.evaluate((element) => element === document.activeElement)).toBe(true)
})

test('a formula stands as it was typed, and its writer is told when it can not run', async () => {
  const { page } = await openOrders()
  await button(page, '设置列').first().click()
  await page.getByRole('textbox', { name: '订单号 宽度' }).waitFor()
  await button(page, '添加列').click()
  await page.getByLabel('公式列').check()
  await button(page, '编辑公式').click()
  const lines = page.locator('.monaco-editor .view-lines')
  await lines.click()
  const formula = 'return "["+数据列.城市+"]"'
  await page.keyboard.type(formula)
  // The editor draws blanks as other space characters, so they are evened out before the
  // comparison. Brackets and quotes that it added by itself would show here.
  await expect.poll(async () => (await lines.innerText()).replace(/\s/g, ' ')).toBe(formula)
  // These two characters close nothing and open a new text, so the formula can not be parsed. Two
  // Backspaces at its end take them away again.
  await page.keyboard.type(']"')
  const confirm = page.getByRole('dialog', { name: '公式编写' }).getByRole('button', { name: '确定' })
  await confirm.click()
  await page.getByText('公式无法执行').waitFor()
  await lines.click()
  await page.keyboard.press('Control+End')
  for (const key of ['Backspace', 'Backspace']) await page.keyboard.press(key)
  await confirm.click()
  await expect.poll(() => page.locator('pre').innerText()).toBe(formula)
})

test('number and date boxes show what the record holds, whichever keys were pressed before', async () => {
  const page = await openAs('sunyue', '/show?formid=order')
  await button(page, '新增').click()
  await page.waitForFunction('window.activehost?.vostate === "add"')
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key)
  }
  const held = (name: string) => page.evaluate<unknown>(`activehost.data.${name}`)
  const discount = field(page, '折扣率')
  await write(discount, '0.9')
  // In the browser's own number box ArrowUp would step the value; here it has to stay 0.9, shown
  // as 0.90.
  await press('ArrowUp', 'Tab')
  expect([await discount.inputValue(), await held('idiscount')]).toEqual(['0.90', 0.9])

  const delivery = page.getByRole('combobox', { name: '要求交货日期' })
  await write(delivery, '2027/1/5')
  await press('Tab')
  await delivery.focus()
  // Typing a digit and taking it back must leave the same day in the record. The record writes
  // dates with slashes, the box with dashes.
  await press('End', '1', 'Backspace', 'Tab')
  expect(await held('ddelivery')).toBe('2027/01/05')
  await page.evaluate('activehost.data.ddelivery = "2027/02/06"')
  await expect.poll(() => delivery.inputValue()).toBe('2027-02-06')

  // A key may save before the box is left.
  await write(discount, '0.8')
  // No Tab comes before this: the box still has the focus, and settling alone has to bring 0.8
  // into the record.
  await page.evaluate('activehost.pending.settled()')
  expect(await held('idiscount')).toBe(0.8)
})

test('commands of a form hand the keyboard on', async () => {
  const page = await openAs('sunyue', '/show?formid=customer_list')
  const [form] = await Promise.all([
    page.context().waitForEvent('page'),
    page.locator('tbody button.link').first().click(),
  ])
  await button(form, '修改').waitFor()
  await expect.poll(() => focused(form)).toBe('form')
  // Each step needs the state that the one before leaves: 修改 starts editing, 放弃 drops it after a
  // question, and 新增 starts a new record.
  for (const [name, next] of [
    ['修改', 'input'],
    ['放弃', '新增'],
    ['新增', 'input'],
  ] as const) {
    await button(form, name).focus()
    await form.keyboard.press('Enter')
    if (name === '放弃') await button(form, '确定').press('Enter')
    await expect.poll(() => focused(form)).toBe(next)
  }
})

test('a record that a list opens in a tab has the keyboard', async () => {
  const page = await openAs('sunyue', '/index')
  await openFunction(page, '客户档案')
  // The `&` tells the record from `customer_list`. The frame does not exist at once, so it is
  // looked up on each try.
  const tab = () => page.frames().find((frame) => /formid=customer&/.test(frame.url()))
  await page.frameLocator('iframe:not(.hidden)').locator('tbody button.link').first().click()
  await expect.poll(async () => tab() && focused(tab() as Frame)).toBe('form')
  // The focused form inside the frame gets keys only if the frame itself is the active element of
  // the page around it.
  expect(await page.evaluate(() => document.activeElement?.localName)).toBe('iframe')
})

test('审批 leads into the decision', async () => {
  const page = await openAs('zhangwei', '/show?formid=my_task_list')
  await page.locator('tbody td.value').first().waitFor()
  await page.locator('.scroller[role=group]').focus()
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await button(page, '审批').click()
  await expect.poll(() => page.evaluate(() => !!document.activeElement?.closest('.decisions'))).toBe(true)
})

test('each Escape closes one thing alone, and a note only when its writer lets it go', async () => {
  const page = await openAs('zhangwei', '/show?formid=my_task_list')
  const press = () => page.keyboard.press('Escape')
  const dialog = (name: RegExp) => page.getByRole('dialog', { name })
  await page.locator('td', { hasText: 'SO2026' }).first().dblclick()
  const order = dialog(/^销售订单/)
  // Who only looks at a decision has written nothing.
  await order.getByRole('radio', { name: '驳回' }).check()
  await button(order, '工具').click()
  await press()
  await button(order, '功能说明').waitFor({ state: 'detached' })
  await page.evaluate('activehost.imgVisible = true')
  await page.locator('dialog.image-viewer').waitFor()
  await press()
  await page.locator('dialog.image-viewer').waitFor({ state: 'detached' })

  await button(order, '转审').click()
  const people = dialog(/^人员选择$/)
  const [search, note] = [people.getByRole('searchbox'), field(people, '转发说明')]
  await write(note, '请看价格')
  await write(search, '陈')
  // The first Escape brings up the question, the second closes only that and keeps both texts, and
  // the third asks again, to be confirmed with 确定.
  await press()
  await dialog(/^提示$/).waitFor()
  await press()
  await dialog(/^提示$/).waitFor({ state: 'detached' })
  expect([await note.inputValue(), await search.inputValue()]).toEqual(['请看价格', '陈'])
  await press()
  await button(dialog(/^提示$/), '确定').click()
  await people.waitFor({ state: 'hidden' })
  // No question this time: 驳回 was chosen in the order, but nothing was written.
  await press()
  await order.waitFor({ state: 'hidden' })
})

test('the editor of a cell that has to be filled says so', async () => {
  const page = await openAs('sunyue', '/show?formid=order')
  await button(page, '新增').click()
  const lines = page.getByRole('group', { name: '订单明细' })
  await lines.locator('td.value').first().click()
  await expect.poll(() => field(lines, '商品编码').getAttribute('aria-required')).toBe('true')
})

test('on a narrow page the settings of a form open with their panel', async () => {
  const page = await openAs('sheji', '/formdesign?formid=customer')
  await page.setViewportSize({ width: 390, height: 844 })
  await page.reload()
  await button(page, 'Form属性').click()
  await page.getByText('标签宽度').waitFor()
})

test('the page of the menu speaks the language of its user', async () => {
  const page = await openPage()
  await page.goto(server.page('/login?lang=clang1'))
  await signIn(page, 'sunyue')
  await page.waitForURL(/#\/index$/)
  await page.goto(server.page('/menu'))
  await page.getByText('Purchasing', { exact: true }).waitFor()
  expect(await page.getByText('销售管理').count()).toBe(0)
})

test('what Tab or the mouse selects in an amount is replaced by what is typed', async () => {
  const page = await openAs('sunyue', '/show?formid=order')
  await button(page, '新增').click()
  await page.waitForFunction('window.activehost?.vostate === "add"')
  const box = field(page, '折扣率')
  const fill = async () => {
    await page.evaluate('activehost.data.idiscount = 50000')
    await expect.poll(() => box.inputValue()).toBe('50,000.00')
  }
  await box.focus()
  // The amount is set while the focus is elsewhere, so Tab enters a filled box and selects it: 7
  // has to replace 50,000.00, not be added to it.
  await page.keyboard.press('Shift+Tab')
  await fill()
  await page.keyboard.press('Tab')
  await page.keyboard.type('7')
  expect(await box.inputValue()).toBe('7')

  await page.keyboard.press('Shift+Tab')
  await fill()
  const { x, y, width, height } = (await box.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 }
  await page.mouse.move(x + 1, y + height / 2)
  await page.mouse.down()
  // The drag runs from just inside the left edge to just inside the right one, so it takes in the
  // whole amount.
  await page.mouse.move(x + width - 2, y + height / 2, { steps: 5 })
  await page.mouse.up()
  await page.keyboard.type('8')
  expect(await box.inputValue()).toBe('8')
})
