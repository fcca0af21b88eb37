/*
 * Checks that forms, lists, the designer and widgets keep what was entered when people click
 * twice, give up a word or a drag, or undo. Input comes from real key and mouse events and the
 * helpers in `hands`, since setting values directly would skip the steps under test. Tests of
 * forms mostly open a new record with `openNew`, end with `save` and compare through `record` what
 * the page has loaded again. Others compare a state that was read before the action with the one
 * after it.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { compose, doubleClick, dragBy, write } from './hands'
import { serveDesign } from './own-design'
import { button, dragTo, field, prepareWalks } from './walks'

const { server, openAs } = prepareWalks()

/**
 * Resolves only once the page's active host is in the state `add`; keys sent earlier could miss
 * the new record. The optional chaining lets the wait go on while there is no host yet.
 */
async function openNew(form: string, user = 'sunyue'): Promise<Page> {
  const page = await openAs(user, `/show?formid=${form}`)
  await button(page, '新增').click()
  await page.waitForFunction('window.activehost?.vostate === "add"')
  return page
}

/**
 * The button for editing is taken as the sign that saving is over, so a save that is refused ends
 * in a timeout here.
 */
async function save(page: Page): Promise<void> {
  await button(page, '保存').click()
  await button(page, '修改').waitFor()
}

/** After a save the page loads it again. */
const record = (page: Page) => expect.poll(() => page.evaluate('JSON.parse(JSON.stringify(activehost.data))'))

test('a cell that is clicked and typed anew holds the new value, and what is undone there changes no other field', async () => {
  const page = await openNew('order')
  const { keyboard } = page
  const cells = page
    .getByRole('group', { name: '订单明细' })
    .locator('tbody tr:not(.gap)')
    .first()
    .locator('td')
  const [address, remarks] = [field(page, '送货地址'), field(page, '备注')]
  const [payment, services, urgent] = [
    page.getByRole('combobox', { name: '付款方式' }),
    page.getByRole('combobox', { name: '附加服务' }),
    page.getByRole('switch', { name: '加急' }),
  ]
  await write(field(page, '客户编码'), 'C0001')
  await keyboard.press('Tab')
  // The customer's own contact comes into the field that the key has led to.
  await expect.poll(() => field(page, '联系人').inputValue()).not.toBe('')
  await keyboard.type('王晓萍')
  // The customer's own address is there by now.
  await address.click()
  // A click into plain text only places the caret, unlike one into a number or code, so the
  // customer's address is marked by hand to be replaced.
  await keyboard.press('Control+a')
  await keyboard.type('东门 5 号')
  // What is given up, by Escape or in the input method, leaves the choice there to be typed over.
  await payment.click()
  await keyboard.type('季')
  await keyboard.press('Escape')
  await keyboard.type('季结')
  await keyboard.press('Tab')
  // The second click falls on whatever the first one has opened, and the list of options must
  // still be there afterwards.
  await doubleClick(services)
  for (const name of ['上门安装', '旧物回收']) await page.getByRole('option', { name }).click()
  // Only the last one was a slip.
  for (const key of ['Backspace', 'Tab']) await keyboard.press(key)
  // Letters are composed and given up, then Enter is pressed. Neither may alter the choices, which
  // are compared after the save.
  for (const choice of [payment, services]) {
    await choice.click()
    await compose(page, 'yue')
    await keyboard.press('Enter')
  }
  // Both columns are filled twice, and the second entry must replace the first: typing 6 after 12
  // has to give 6, not 126. Leaving through the switch or the remarks ends the editing in between.
  for (const [column, typed] of [
    [2, 'P0102'],
    [2, 'P0101'],
    [6, '12'],
    [6, '6'],
  ] as const) {
    // The editor lies over the cell by now.
    for (let count = 0; count < 2; count++) {
      await cells.nth(column).click({ force: true })
      // Only the first click is followed by a word that is given up, so the second click meets an
      // editor that is already open.
      if (!count) await compose(page, 'liu')
    }
    await keyboard.type(typed)
    await (typed === '12' ? urgent : remarks).click()
  }
  // Enter leads from the quantity to the price. The undo there must not reach back to the
  // quantity: 6 stays, and 250 becomes the price.
  await cells.nth(6).click({ force: true })
  await keyboard.press('Enter')
  await keyboard.press('Control+z')
  await keyboard.type('250')
  await save(page)
  // Only the properties named here are compared, but `order_lines` must have exactly one line, as
  // arrays have to agree in length.
  await record(page).toMatchObject({
    ccontact: '王晓萍',
    caddress: '东门 5 号',
    cpayment: 'quarterly',
    cservices: ['install'],
    order_lines: [{ cproduct: 'P0101', iquantity: 6, iprice: 250 }],
  })
})

test('a search for another customer or product that is given up leaves all as it was', async () => {
  const page = await openAs('sunyue', '/show?formid=order&key=order-2000')
  const { keyboard } = page
  const code = page.getByRole('group', { name: '订单明细' }).locator('tbody td').filter({ hasText: 'P1504' })
  await button(page, '修改').click()
  // The contact now differs from the customer's own, so that customer data loaded anew would show
  // in `state`.
  await write(field(page, '联系人'), '王晓萍')
  const state = () =>
    page.evaluate(
      'JSON.stringify([activehost.data.ccontact, activehost.data.cphone, activehost.data.order_lines[0].iamount])',
    )
  const before = await state()
  for (const [box, text] of [
    [field(page, '客户编码'), '松澜'],
    [code, 'P0'],
  ] as const) {
    await box.click()
    await keyboard.type(text)
    await keyboard.press('Tab')
    const list = page.getByRole('dialog').filter({ visible: true })
    // The second row is awaited because the first may be the heading; Escape is thus pressed over
    // a list that has been filled.
    await list.getByRole('row').nth(1).waitFor()
    await keyboard.press('Escape')
    await list.waitFor({ state: 'detached' })
    await expect.poll(state).toBe(before)
  }
})

test('a code that was begun and taken back leaves the price that somebody has agreed on', async () => {
  const page = await openNew('request', 'wufang')
  const { keyboard } = page
  await write(field(page, '申请原因'), '补充库存')
  await write(page.getByRole('combobox', { name: '需要日期' }), '2099-1-4')
  const line = page.getByRole('group', { name: '申请明细' }).locator('tbody tr:not(.gap)').first()
  // The editor may lie over the cell by now.
  const press = (place: number) => line.locator('td').nth(place).click({ force: true })
  await press(2)
  await keyboard.type('P0101')
  await keyboard.press('Tab')
  // The product's data must have arrived before the price is typed, or it could overwrite the 99.
  await line.getByText('办公椅').waitFor()
  await press(6)
  await keyboard.type('2')
  await press(7)
  await keyboard.type('99')
  // The code is P0101 again after `x` and the undo. Were Tab to load the product once more, its
  // own price would replace the 99.
  await press(2)
  await keyboard.press('x')
  await keyboard.press('Control+z')
  await keyboard.press('Tab')
  await save(page)
  await record(page).toMatchObject({ request_lines: [{ cproduct: 'P0101', iprice: 99 }] })
})

test('a field that is clicked and typed anew holds the new value, and a word that is written again', async () => {
  const page = await openNew('customer')
  const { keyboard } = page
  const limit = field(page, '信用额度')
  const since = page.getByRole('combobox', { name: '合作日期' })
  await write(field(page, '客户编码'), 'H0001')
  // The second click goes into a field that already has the keyboard. If it dropped the selection,
  // the second round would give 5000060000 instead of 60000.
  for (const typed of ['50000', '60000']) {
    await limit.click()
    await limit.click()
    await keyboard.type(typed)
    await keyboard.press('Tab')
  }
  // A word that is given up has changed nothing: what was marked is typed over, or stays.
  for (const typed of ['80000', '70000']) {
    await limit.click()
    await compose(page, 'song la')
    // The first round types straight on after the word is given up, the second clicks once more
    // before it.
    if (typed === '70000') await limit.click()
    await keyboard.type(typed)
    await keyboard.press('Tab')
  }
  // After Enter the next number takes its place, too. One digit may be corrected all the same.
  await limit.click()
  for (const typed of ['80000', '90000']) {
    await keyboard.type(typed)
    await keyboard.press('Enter')
  }
  // Marks the 9 of 90000 alone. The word composed over it is given up, and the 7 then replaces
  // just that digit, which gives the 70000 that is expected after the save.
  for (const key of ['Home', 'Shift+ArrowRight']) await keyboard.press(key)
  await compose(page, 'liu')
  await keyboard.type('7')
  for (const typed of ['2023-6-12', '2020-3-4']) {
    await since.click()
    await since.click()
    await keyboard.type(typed)
    await keyboard.press('Tab')
  }
  // The word given up in the date must leave 2020-3-4 standing, which is saved as 2020/03/04.
  await since.click()
  await compose(page, 'song la')
  const name = field(page, '客户名称')
  await write(name, '松澜公司')
  await keyboard.press('Tab')
  // Two characters are deleted from the end and the same two composed again, so the name ends as
  // it began and still has to be saved whole.
  await name.press('End')
  for (const key of ['Backspace', 'Backspace']) await keyboard.press(key)
  await compose(page, 'gongsi', '公司')
  const contact = field(page, '联系人')
  await write(contact, 'feed')
  await contact.press('Control+a')
  // The whole contact is marked when the word is given up, and `feed` must come back in its place.
  await compose(page, 'f')
  await keyboard.press('Tab')
  await save(page)
  await record(page).toMatchObject({
    cname: '松澜公司',
    ccontact: 'feed',
    icredit: 70000,
    dsince: '2020/03/04',
  })
})

test('what is undone on a canvas is what was done there, and changes no property', async () => {
  const page = await openAs('sheji', '/formdesign?formid=customer')
  const canvas = page.getByRole('application', { name: '画布' })
  await canvas.getByRole('group', { name: '联系人' }).click()
  const hint = field(page.getByRole('tabpanel', { name: '属性' }), '提示信息')
  await hint.click()
  await page.keyboard.type('全称')
  // The labels joined in the order of the page make a move visible as a different string.
  const names = () =>
    canvas.getByRole('group').evaluateAll((all) => all.map(({ ariaLabel }) => ariaLabel).join())
  const before = await names()
  await canvas.getByRole('group', { name: '城市' }).click()
  await dragTo(canvas.getByTitle('拖动'), canvas)
  await expect.poll(names).not.toBe(before)
  await page.keyboard.press('Control+z')
  await expect.poll(names).toBe(before)
  // Selecting the field again shows its properties. The hint was typed before the move, so an undo
  // that went too far would have emptied it.
  await canvas.getByRole('group', { name: '联系人' }).click()
  expect(await hint.inputValue()).toBe('全称')
})

test('in a calendar and a tree, only a drag that is meant moves something, and every click counts', async () => {
  const page = await openAs('sunyue', '/index')
  const { keyboard, mouse } = page
  const escape = () => keyboard.press('Escape')
  // Takes the pointer to the corner of the window, away from calendar and tree, before the button
  // is released.
  const leave = () => mouse.move(5, 5, { steps: 3 })
  // The handlers write to `window.told`, whose order is compared later, so a handler that ran once
  // too often is noticed, too.
  const calendar = {
    ...{ type: 'calendar', key: 'c', name: 'c', height: 640, datasource: 'calendar_visits' },
    ...{ idfield: 'id', titlefield: 'title', startfield: 'from', endfield: 'to' },
    ...{ defview: 'timeGridWeek', displayeventtime: true, alloweventmove: true, alloweventresize: true },
    eventdragevent: "(window.told ??= []).push('moved')",
    eventresize: "(window.told ??= []).push('resized')",
    eventclickevent: "(window.told ??= []).push('clicked')",
    selectevent: "(window.told ??= []).push('selected')",
  }
  const options = { datasource: 'regions', valuename: 'value', labelname: 'label', childrenname: 'children' }
  const tree = {
    ...{ type: 'tree', key: 't', name: 't' },
    options: { ...options, allowdrag: true, expandall: true },
  }
  await serveDesign(page, { list: [calendar, tree] })
  await page.goto(server.page('/show?formid=gallery'))
  const visit = page.locator('.ec-event', { hasText: '拜访华东客户' })
  await visit.waitFor()
  // Neither drag may leave an entry in `told`, although both went as far as the one that counts
  // later.
  for (const giveUp of [escape, leave]) await dragBy(visit, [0, 64], giveUp)
  // Seven pixels are too few for a drag and have to arrive as a click.
  await dragBy(visit, [0, 7])
  await dragBy(visit.locator('.ec-resizer'), [0, 32])
  await visit.getByText('09:00–11:00').waitFor()
  const hour = page.locator('.ec-body .ec-day').first()
  // An hour is 64 pixels high, as the later move from 09:00 to 10:00 shows, so this point lies
  // eight hours below the top of the day.
  const position = { x: 40, y: 8 * 64 }
  // Two clicks in quick succession on the same spot must both be reported, hence `selected` twice.
  for (let count = 0; count < 2; count++) await hour.click({ position })
  await dragBy(visit, [0, 64])
  await visit.getByText('10:00–12:00').waitFor()
  expect(await page.evaluate('told')).toEqual(['clicked', 'resized', 'selected', 'selected', 'moved'])

  const names = page.locator('.zolvatree .label')
  const town = names.getByText('云砚市')
  for (const giveUp of [escape, leave]) await dragBy(town, [0, 40], giveUp)
  expect(await names.allInnerTexts()).toEqual(['华东', '云砚市', '华南', '南岭市'])
  // The same 40 pixels, now released in place, carry the town from the first region to the second,
  // where it becomes the first child.
  await dragBy(town, [0, 40])
  await expect.poll(() => names.allInnerTexts()).toEqual(['华东', '华南', '云砚市', '南岭市'])
})

test('columns and dialogs whose drag is given up stay as they were', async () => {
  const page = await openAs('sunyue', '/show?formid=order_list')
  const escape = () => page.keyboard.press('Escape')
  const heading = page.getByRole('columnheader', { name: /^客户名称/ })
  await button(page, '设置列').first().waitFor()
  const before = await heading.boundingBox()
  await dragBy(heading.locator('.edge'), [60, 0], escape)
  expect(await heading.boundingBox()).toEqual(before)

  await button(page, '设置列').first().click()
  const dialog = page.getByRole('dialog', { name: '设置列' })
  const columns = () => dialog.getByRole('listitem').allInnerTexts()
  await dialog.getByRole('listitem').first().waitFor()
  // It opens slowly.
  await dialog.locator('header').hover()
  // `hover` returns only when the header has stopped moving, so the place measured here is the
  // final one.
  const [order, place] = [await columns(), await dialog.locator('header').boundingBox()]
  await dragBy(button(dialog, '拖动排序 订单号'), [0, 90], escape)
  await dragBy(dialog.locator('header'), [60, 20], escape)
  expect([await columns(), await dialog.locator('header').boundingBox()]).toEqual([order, place])
})

test('keys that end a word belong to the input method', async () => {
  const page = await openNew('order')
  const boxes = [
    field(page, '送货地址'),
    page.getByRole('combobox', { name: '业务员' }),
    field(page, '客户编码'),
    page.getByRole('group', { name: '订单明细' }).locator('tbody tr:not(.gap)').first().locator('td').nth(10),
  ]
  const written: unknown[] = []
  // Three browsers and four boxes make the twelve values compared at the end.
  for (const browser of ['Windows', 'Mac', 'Safari'] as const) {
    for (const box of boxes) {
      await box.click({ force: true })
      await page.keyboard.press('Control+a')
      await page.keyboard.type('ab')
      // Escape gives its word up, the other three keys each end one with `c`, so `ab` becomes
      // `abccc`. A key that the page took for itself could move the focus or change the choice,
      // and the element read next would hold something else.
      for (const key of ['Escape', 'Enter', 'ArrowDown', 'Tab'])
        await compose(page, 'lian', key === 'Escape' ? '' : 'c', { key, browser })
      written.push(await page.evaluate('document.activeElement.value'))
      // What stands for nothing would be asked about.
      for (const key of ['Control+a', 'Delete']) await page.keyboard.press(key)
    }
  }
  expect(written).toEqual(Array(12).fill('abccc'))
})

test('a wheel scrolls a page past a graph, and zooms in the graph once the pointer has moved there', async () => {
  const page = await openAs('sheji', '/show?formid=gallery')
  const root = page.locator('.relation-graph').getByText('销售部', { exact: true })
  const size = async () => (await root.boundingBox())?.width
  const below = page.getByText('低于安全库存的商品', { exact: true })
  // The pointer rests here while the page moves beneath it, so the graph comes under it without
  // any movement of the mouse.
  await page.mouse.move(640, 300)
  await page.getByText('项目进度', { exact: true }).scrollIntoViewIfNeeded()
  await root.waitFor()
  const before = await size()
  // The turns add up to 1200 pixels. The pauses let the page scroll in between, so that later
  // turns can meet the graph.
  for (let turn = 0; turn < 12; turn++) {
    await page.mouse.wheel(0, 100)
    await page.waitForTimeout(50)
  }
  expect(await size()).toBe(before)
  // The text below has come up into view, which proves that the wheel moved the page and was not
  // just ignored.
  expect((await below.boundingBox())?.y).toBeLessThan(700)
  await root.hover()
  await page.mouse.wheel(0, 100)
  // If no size was measured before, the comparison is with 0 and fails, as no width is less.
  await expect.poll(size).toBeLessThan(before ?? 0)
})
