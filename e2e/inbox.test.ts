/*
 * Works through the list at `/mywork` with taps on a phone: a reason that is written and kept,
 * several requests agreed to at once, and an order that is read, signed and then found again.
 * `openInbox` returns only when a first card is there, so its user needs an open task. The first
 * test submits nothing, while the other two take what they settle off the list.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { pressBack, write } from './hands'
import { signIn } from './harness'
import { button, field, prepareWalks, sign } from './walks'

const { server, openPhone } = prepareWalks()

const tasks = (page: Page) => page.locator('.work-card')
const dialog = (page: Page, name: string) => page.getByRole('dialog', { name })

async function openInbox(user: string): Promise<Page> {
  const page = await openPhone()
  await page.goto(server.page('/mywork'))
  await signIn(page, user)
  await tasks(page).first().waitFor()
  return page
}

test('a reason that somebody has written stays when they choose to reject, and when they nearly close the window', async () => {
  const page = await openInbox('chenhai')
  await button(tasks(page).first(), '审 批').tap()
  const window = dialog(page, '审批窗口')
  const opinion = field(window, '审批意见')
  const choose = (decision: string) => window.getByRole('radio', { name: decision }).tap()
  await choose('驳回')
  // Choosing fills an empty opinion with the name of the decision. Once a reason is written, 同意
  // and 驳回 in turn must not overwrite it.
  expect(await opinion.inputValue()).toBe('驳回')
  await write(opinion, '价格太贵')
  await choose('同意')
  await choose('驳回')
  await pressBack(page)
  await button(dialog(page, '提示'), '取消').tap()
  expect(await opinion.inputValue()).toBe('价格太贵')
})

test('on a phone the owner agrees to several requests at once', async () => {
  const page = await openInbox('chenhai')
  await page.getByRole('navigation').getByRole('button', { name: '加急' }).tap()
  // One card is ticked here; it has to stay ticked after the change to 普通, where two more make the
  // three of the window.
  await tasks(page).getByRole('checkbox').tap()
  await page.getByRole('navigation').getByRole('button', { name: '普通' }).tap()
  await page.getByRole('checkbox', { name: '采购申请', exact: true }).tap()
  await button(page, '审批').tap()
  await expect.poll(() => dialog(page, '审批窗口').getByRole('listitem').count()).toBe(3)
  await button(page, '提交').tap()
  await page.getByText('暂无事项').waitFor()
})

test('the manager reads an order, goes back, signs it in its form and finds it among what is done', async () => {
  const page = await openInbox('zhangwei')
  const first = tasks(page).first()
  // Read now, because the card is gone once the order is signed.
  const order = /SO\d+/.exec(await first.innerText())?.[0] ?? ''
  const record = dialog(page, '销售订单')
  await button(first, '详情查看').tap()
  await button(record, '审批').waitFor()
  await pressBack(page)
  await record.waitFor({ state: 'hidden' })

  await button(first, '详情查看').tap()
  await button(record, '审批').tap()
  // The phone is turned in between.
  await sign(page, async () => {
    const pad = page.getByLabel('在此手写签名')
    const before = await pad.getAttribute('width')
    // Turning the phone gives the pad another width; going on only after that makes sure the new
    // size is in use.
    await page.setViewportSize({ width: 844, height: 390 })
    await expect.poll(() => pad.getAttribute('width')).not.toBe(before)
  })
  const hasInk = await page
    .getByRole('img', { name: '签名' })
    .first()
    .evaluate((picture: HTMLImageElement) => {
      const pen = new OffscreenCanvas(picture.naturalWidth, picture.naturalHeight).getContext('2d')
      pen?.drawImage(picture, 0, 0)
      const pixels = pen?.getImageData(0, 0, picture.naturalWidth, picture.naturalHeight).data
      // Four bytes make a pixel, so places 0, 4, 8 and so on hold its red; a value below 50 counts
      // as ink.
      return pixels?.some((value, at) => at % 4 === 0 && value < 50)
    })
  expect(hasInk).toBe(true)
  await page.setViewportSize({ width: 390, height: 844 })
  await button(record, '提交').tap()
  await record.waitFor({ state: 'hidden' })
  await expect.poll(() => tasks(page).filter({ hasText: order }).count()).toBe(0)

  await button(page, '已办').tap()
  await button(page, '检索').tap()
  await tasks(page).filter({ hasText: order }).waitFor()

  // The list follows an emptied box late, and takes no key of the next word.
  let answer = () => {}
  // Holds back each answer for the list until `answer` is called, so the word is typed while the
  // reload for the emptied box is still open.
  const held = new Promise<void>((resolve) => (answer = resolve))
  await page.route(/sysrun_jwspdata/, (route) => held.then(() => route.continue()))
  const search = page.getByRole('searchbox', { name: '单据信息' })
  await write(search, 'x')
  await search.press('Backspace')
  await page.keyboard.type(order)
  expect(await search.inputValue()).toBe(order)
  answer()
  await tasks(page).filter({ hasText: order }).waitFor()
})
