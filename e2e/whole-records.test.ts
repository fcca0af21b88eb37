/*
 * Checks that a record is saved whole, and that nothing strays into the next one, while scripts,
 * look-ups, pastes and questions are still at work. Each walk takes the demo order form, gives it
 * scripts through `orderDesign` and has `openOrder` open a new order with it. Delays of `slow`
 * milliseconds make a save or a new record meet work that is only half done. `record` and `lines`
 * then read the data of the page's `activehost`, not what its fields show.
 */
import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { write } from './hands'
import { serveDesign, type StoredDesign } from './own-design'
import { button, field, prepareWalks } from './walks'

const { openAs } = prepareWalks()

const slow = 700
/**
 * Source text, not a promise: it is spliced into the scripts of a design and waits in the page,
 * when the script runs.
 */
const later = `await new Promise((goOn) => setTimeout(goOn, ${slow}))`

/** The order form, with a slow script after an entry into the head and buttons of its own. */
function orderDesign(headChange: string, buttons: Record<string, string>): StoredDesign {
  // Read from the disk at each call, so the changes that one walk makes to its design cannot reach
  // another.
  const { design } = JSON.parse(readFileSync('server/demo/forms/order.json', 'utf8')) as {
    design: StoredDesign
  }
  // Each entry becomes a button: its key serves as label and name, its value is the script that a
  // click runs.
  const made = Object.entries(buttons).map(([text, clickevent]) => {
    return { type: 'button', key: text, name: text, text, btnfun: 'custom', clickevent }
  })
  design.form = { ...design.form, headChange }
  design.list.unshift({ type: 'btngroup', key: 'own', name: 'own', cols: made })
  return design
}

async function openOrder(design: StoredDesign): Promise<Page> {
  const page = await openAs('sunyue', '/index')
  await serveDesign(page, design)
  // Only the part behind the # changes, which loads nothing by itself. The reload makes the page
  // start again with the served design.
  await page.goto(page.url().replace(/#.*/, '#/show?formid=order'))
  await page.reload()
  await button(page, '新增').click()
  await write(field(page, '客户编码'), 'C0003')
  await page.keyboard.press('Tab')
  // The name comes from the look-up of the code. Waiting for it keeps that look-up out of what the
  // walk is about to test.
  await expect.poll(() => field(page, '客户名称').inputValue()).toContain('远帆')
  return page
}

/**
 * The expression is text that runs in the page with `data` at hand: 'data.caddress' becomes `(({
 * data }) => data.caddress)(activehost)`.
 */
const record = <Value>(page: Page, expression: string) =>
  page.evaluate<Value>(`(({ data }) => ${expression})(activehost)`)

const lines = (page: Page) =>
  record<unknown[]>(
    page,
    'data.order_lines.map(({ cproduct, iquantity, cmemo }) => [cproduct, iquantity, cmemo])',
  )

async function save(page: Page): Promise<void> {
  // A second press in quick succession counts as a slip.
  await expect.poll(() => page.evaluate('activehost.savtimer')).toBe(false)
  await button(page, '保存').click()
  // As long as `outdated` is truthy it is what the poll sees, so 'browse' alone is not enough: the
  // record must be up to date as well.
  await expect.poll(() => page.evaluate('activehost.outdated || activehost.vostate')).toBe('browse')
}

/** Presses again where the first press came too soon after another one. */
const edit = (page: Page) =>
  expect
    .poll(async () => {
      await button(page, '修改').click()
      return page.evaluate('activehost.vostate')
    })
    .toBe('edit')

test('what scripts write into lines is saved, whichever event they follow', async () => {
  const row = '{ cproduct: "P0101", cproductname: "A", iquantity: 3, iprice: 2, cmemo: "" }'
  const page = await openOrder(
    orderDesign(
      `if (field === 'cmemo') { ${later}; for (const line of this.data.order_lines) if (line.cproduct) line.cmemo = value }`,
      {
        填入: `await this.form.addRow('order_lines', 2, -1, (rows) => rows.forEach((row) => Object.assign(row, ${row})))`,
        清零: 'for (const row of this.form.data.order_lines) if (row.cproduct) row.iquantity = 0',
        去掉: 'this.form.data.order_lines = this.form.data.order_lines.slice(1)',
      },
    ),
  )
  await button(page, '填入').click()
  // The script copies this remark into the lines only after 700 ms. The save is asked for before
  // that, and must still contain 急 in both.
  await write(field(page, '备注').first(), '急')
  await save(page)
  expect(await lines(page)).toEqual([
    ['P0101', 3, '急'],
    ['P0101', 3, '急'],
  ])
  // The scripts write straight into the data, once into the rows and once by replacing the whole
  // array. Two lines of 3 become two of 0, and `slice(1)` leaves one.
  await edit(page)
  await button(page, '清零').click()
  await save(page)
  await edit(page)
  await button(page, '去掉').click()
  await save(page)
  expect(await lines(page)).toEqual([['P0101', 0, '急']])
})

test('a late script reaches its own record alone, and what was typed goes only when the user says so', async () => {
  const page = await openOrder(
    orderDesign(`if (field === 'caddress') { ${later}; this.data.cphone = value }`, {
      再新增: 'await this.form.addVoucher(); this.form.data.ccontact = "新"',
    }),
  )
  await write(field(page, '送货地址'), '旧地址')
  await button(page, '再新增').click()
  await page.getByText('当前数据未保存').waitFor()
  await button(page, '取消').click()
  expect(await field(page, '送货地址').inputValue()).toBe('旧地址')
  // The refused question has not stopped the late script: the record is still the same, so its
  // phone number arrives.
  await expect.poll(() => field(page, '电话').inputValue()).toBe('旧地址')

  await write(field(page, '送货地址'), '另一个')
  await button(page, '再新增').click()
  await button(page, '确定').click()
  // A script that rightly changes nothing here gives no sign of its end. Waiting 1400 ms, twice
  // its delay, makes sure that it would have shown.
  await page.waitForTimeout(2 * slow)
  expect(await record(page, '[data.caddress, data.cphone, data.ccontact]')).toEqual(['', '', '新'])
})

test('a draft waits for a look-up, and a save by a timer for the paste that it meets', async () => {
  const page = await openOrder(
    orderDesign('', {
      稍后保存: `setTimeout(() => this.form.saveVoucher(), ${slow})`,
      暂存: 'await this.form.saveTempData()',
      取回: 'await this.form.loadTempData()',
    }),
  )
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  // Both the search while typing and the look-up of a code.
  await page.context().route(/sysdesign_refercheck|referdata/, async (route) => {
    await new Promise((goOn) => setTimeout(goOn, slow))
    await route.continue()
  })

  // The draft is stored while the look-up of C0002 is held back. If it did not wait, it would lack
  // the name 三叶草 that is expected once it is fetched again.
  await write(field(page, '客户编码'), 'C0002')
  await button(page, '暂存').click()
  await page.getByText('暂存完成').waitFor()
  await write(field(page, '联系人'), '别人')
  await button(page, '取回').click()
  await button(page, '确定').click()
  await expect.poll(() => field(page, '客户名称').inputValue()).toContain('三叶草')

  // The save starts 700 ms after this press, and the look-ups of the pasted codes are held back
  // for as long, so the two are meant to overlap.
  await button(page, '稍后保存').click()
  const cells = page
    .getByRole('group', { name: '订单明细' })
    .locator('tbody tr:not(.gap)')
    .first()
    .locator('td')
  await cells.nth(2).click()
  // Tabs part the cells: code, three left empty, quantity, price. The first row reads P0101,
  // quantity 1, price 10, and the third P0201, quantity 3.
  const copied = ['P0101', 'P0102', 'P0201'].map((code, place) =>
    [code, '', '', '', place + 1, 10].join('\t'),
  )
  await page.evaluate((text) => navigator.clipboard.writeText(text), copied.join('\r\n'))
  await page.keyboard.press('Control+V')
  await expect.poll(() => page.evaluate('activehost.outdated || activehost.vostate')).toBe('browse')
  expect(await lines(page)).toEqual([
    ['P0101', 1, ''],
    ['P0102', 2, ''],
    ['P0201', 3, ''],
  ])
  // The names were not pasted. That every line has one shows that the save waited for the
  // look-ups.
  expect(await record(page, 'data.order_lines.every((line) => line.cproductname)')).toBe(true)
})

/** Pastes products into the first lines, each with a quantity and a price of 10. */
async function pasteLines(page: Page, quantities: readonly number[]): Promise<void> {
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  const lines = page.getByRole('group', { name: '订单明细' })
  await lines.locator('tbody tr:not(.gap)').first().locator('td').nth(2).click()
  const copied = quantities.map((quantity) => ['P0101', '', '', '', quantity, 10].join('\t'))
  await page.evaluate((text) => navigator.clipboard.writeText(text), copied.join('\r\n'))
  await page.keyboard.press('Control+V')
}

test('a question of a script can be answered under any mask, and the save waits for what the user decides', async () => {
  const design = orderDesign(
    `if (field === 'caddress') this.confirm('真的?', () => {}, () => { this.data.caddress = '没有' })`,
    {},
  )
  // The grid of the lines is not at the top level of the design but among the `cols` of one of its
  // parts.
  const grid = design.list
    .flatMap(({ cols = [] }) => cols as StoredDesign['list'])
    .find(({ name }) => name === 'order_lines')
  Object.assign(grid ?? {}, {
    valuechanged: `if (field === 'iquantity' && value > 100 && !(await this.confirm('真要' + value + '?'))) row.iquantity = 100`,
  })
  const page = await openOrder(design)
  await pasteLines(page, [200, 300, 5])
  // Only quantities above 100 are asked about, one after the other. Escape means no, so 200 and
  // 300 both become 100, while 5 passes without a question.
  for (const quantity of [200, 300]) {
    await page.getByText(`真要${quantity}?`).waitFor()
    // A mask would come by now.
    await page.waitForTimeout(300)
    await page.keyboard.press('Escape')
  }
  // The address raises the next question. The save is then started with `void`, since `evaluate`
  // would otherwise wait for its promise, which in turn waits for the answer given below.
  await write(field(page, '送货地址'), '东街 1 号')
  // No button can be pressed once the question stands.
  await page.evaluate('void activehost.saveVoucher()')
  await page.getByText('真的?').waitFor()
  await page.waitForTimeout(300)
  // The no runs the second callback, which writes 没有. The save has to wait for that and not store
  // the street that was typed.
  await button(page, '取消').click()
  await expect.poll(() => page.evaluate('activehost.outdated || activehost.vostate')).toBe('browse')
  expect(await record(page, 'data.caddress')).toBe('没有')
  expect((await lines(page)).map((line) => (line as unknown[])[1])).toEqual([100, 100, 5])
})

test("a menu's late script reaches its own record alone, and a connected device works on in the next", async () => {
  // The handler outlives the click that sets it, and looks up `this.form.data` only when a code
  // arrives. It therefore has to find the record that is open by then.
  const design = orderDesign('', {
    连接: 'window.device = { onmessage: (code) => { this.form.data.cphone = code } }',
  })
  design.list.unshift({
    type: 'menu',
    key: 'menu',
    name: 'menu',
    clickevent: `${later}; this.form.data.caddress = item.title`,
    options: { options: [{ code: 'stock', title: '库存' }] },
  })
  const page = await openOrder(design)
  await button(page, '连接').click()
  await pasteLines(page, [1])
  // The menu's script writes the title of its item after 700 ms, and the save that follows at once
  // must include it.
  await page.getByText('库存', { exact: true }).click()
  await save(page)
  expect(await record(page, 'data.caddress')).toBe('库存')

  await edit(page)
  // Now a new record is opened while the script still waits. Its title belongs to the record it
  // was started from, so the new address stays empty, while the code of the device, sent
  // afterwards, goes into the new one.
  await page.getByText('库存', { exact: true }).click()
  await page.evaluate('void activehost.addVoucher()')
  await expect.poll(() => page.evaluate('activehost.vostate')).toBe('add')
  await page.evaluate('device.onmessage("P1")')
  await page.waitForTimeout(2 * slow)
  expect(await record(page, '[data.caddress, data.cphone]')).toEqual(['', 'P1'])
})
