import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { write } from './hands'
import { signIn } from './harness'
import { button, field, prepareWalks } from './walks'

const { server, openPhone, openAs } = prepareWalks()

const newCustomer = '/show?formid=customer&isnew=1'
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
  await page.route(/savevodata/, async (route) => (await isAnswered, route.continue()))
  const sent = page.waitForRequest(/savevodata/)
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
  await name.press('ArrowLeft')
  await cover(page)
  await cover(page)
  await uncover(page)
  await page.keyboard.type('x')
  const answer = page.evaluate('activehost.confirm("继续?")')
  await button(page, '确定').press('Enter')
  expect(await answer).toBe(true)
  await page.keyboard.type('x')
  await uncover(page)
  await page.keyboard.type('乙')
  expect(await name.inputValue()).toBe('甲乙丙')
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
  expect(await page.evaluate('document.activeElement.localName')).toBe('body')
  expect(await page.getByText('不能为空').count()).toBe(0)
})
