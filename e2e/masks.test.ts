/*
 * Puts the loading mask over forms while somebody is typing, and checks where the keys go: nowhere
 * while it is there, and on in the same field once it has gone. Most of the walks use a pair of
 * helpers that keep the open masks in a list in the page. One adds to its end and the other closes
 * the oldest, so each uncovering needs a covering before it.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { write } from './hands'
import { signIn } from './harness'
import { button, field, prepareWalks } from './walks'

const { server, openPhone, openAs } = prepareWalks()

const newCustomer = '/show?formid=customer&isnew=1'
/**
 * The list begins with the first mask. The final 0 gives `evaluate` a plain value to bring back
 * instead of the masks with their functions.
 */
const cover = (page: Page) =>
  page.evaluate('window.masks = [...(window.masks ?? []), activehost.loading("忙")], 0')
/** The cursor comes back with the next task: one mask often follows the other at once. */
const uncover = (page: Page) =>
  page.evaluate('masks.shift().close(), new Promise((next) => setTimeout(next))')

test('nothing is entered while a save is under way', async () => {
  const page = await openAs('sunyue', newCustomer)
  await write(field(page, '客户编码'), 'C0062')
  const name = field(page, '客户名称')
  await write(name, '甲')
  let answer: () => void = () => undefined
  const isAnswered = new Promise<void>((resolve) => (answer = resolve))
  // The save is held here until `answer` is called, which keeps the form in the middle of saving
  // for as long as the checks need.
  await page.route(/savevodata/, async (route) => (await isAnswered, route.continue()))
  const sent = page.waitForRequest(/savevodata/)
  // Without `void` this would wait for the save to end, which can't happen before `answer()`
  // further down.
  await page.evaluate('void activehost.saveVoucher()')
  await sent
  await page.keyboard.press('Tab')
  await page.keyboard.type('乙')
  expect(await page.evaluate('document.activeElement.localName')).toBe('body')
  expect(await name.inputValue()).toBe('甲')
  answer()
  await button(page, '修改').click()
})

test('masks that overlap lend the cursor once, from a dialog too, and a question over them can be answered', async () => {
  const page = await openAs('sunyue', newCustomer)
  await button(page, '保存').waitFor()
  await page.evaluate(
    `activehost.showDialog({ id: 'd', name: 'customer', title: '客户', formpara: { isnew: 1 } })`,
  )
  const name = field(page.getByRole('dialog'), '客户名称')
  await write(name, '甲丙')
  // Leaves the cursor between the two characters, so the final 甲乙丙 shows that its place came back
  // too, and not just the focus.
  await name.press('ArrowLeft')
  await cover(page)
  await cover(page)
  await uncover(page)
  await page.keyboard.type('x')
  // Not awaited yet: the promise settles with the Enter on the next line. One mask is still open,
  // so the x after the question has to get lost like the one before it.
  const answer = page.evaluate('activehost.confirm("继续?")')
  await button(page, '确定').press('Enter')
  expect(await answer).toBe(true)
  await page.keyboard.type('x')
  await uncover(page)
  await page.keyboard.type('乙')
  expect(await name.inputValue()).toBe('甲乙丙')
})

test('what was begun before a mask goes on behind it, and Escape takes back all of it', async () => {
  const page = await openAs('sunyue', '/show?formid=order&isnew=1')
  // Until then its fields are closed.
  await page.waitForFunction("window.activehost?.vostate === 'add'")
  const typeAroundMask = async (begun: string, rest: string) => {
    await page.keyboard.type(begun)
    await cover(page)
    await uncover(page)
    await page.waitForFunction('document.activeElement !== document.body')
    await page.keyboard.type(rest)
  }
  const shown = () => page.evaluate<string>('document.activeElement.value')
  // Each value is cut where it isn't complete: '2026-1' and '1-05' have to join to 2026-11-05.
  // Tidying up the first half when the mask comes would spoil that.
  for (const [name, begun, rest] of [
    ['折扣率', '0.', '85'],
    ['要求交货日期', '2026-1', '1-05'],
    ['付款方式', '款到', '发'],
  ] as const) {
    const box = page.getByLabel(name, { exact: true })
    const before = await box.inputValue()
    await box.click()
    await typeAroundMask(begun, rest)
    await expect.poll(shown).toBe(begun + rest)
    await page.keyboard.press('Escape')
    // Escape has to lead back to the value from before the first key, not to what stood there when
    // the mask came. The text is then typed again for the check of the data at the end.
    await expect.poll(shown).toBe(before)
    await typeAroundMask(begun, rest)
  }
  const line = page.getByRole('group', { name: '订单明细' }).locator('tbody tr:not(.gap)').first()
  await line.locator('td').nth(7).click()
  await typeAroundMask('0.', '85')
  // Who goes elsewhere meanwhile has left it.
  await cover(page)
  // The click falls on the mask, yet it counts as leaving the cell: 0.85 is entered instead of
  // staying open for more keys.
  await page.mouse.click(5, 5)
  await uncover(page)
  await expect.poll(() => line.locator('td').nth(7).innerText()).toBe('0.85')
  expect(await page.evaluate('[activehost.data.idiscount, activehost.data.ddelivery]')).toEqual([
    0.85,
    '2026/11/05',
  ])
})

test("a phone's keyboard goes and stays away, and nobody has left the field", async () => {
  const page = await openPhone()
  await page.goto(server.page('/login'))
  await signIn(page, 'sunyue')
  await page.waitForURL(/#\/(app|index)/)
  await page.goto(server.page(newCustomer))
  await field(page, '客户名称').tap()
  await cover(page)
  await uncover(page)
  // Focus on a field would bring the keyboard up again, so here, unlike at a desk, the cursor
  // isn't given back. The field is empty, and the count below shows that it wasn't checked as if
  // she had left it.
  expect(await page.evaluate('document.activeElement.localName')).toBe('body')
  expect(await page.getByText('不能为空').count()).toBe(0)
})
