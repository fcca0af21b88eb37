/*
 * Walks the shell at tablet size, where an opened task stands beside its list. One page is signed
 * in before the first walk and shared by them all, so their order matters: the second decides the
 * task that the first leaves open, the third uses the entry that then stands there, and the fourth
 * closes it. The locators are functions, evaluated at each call, so they can be written before
 * `tablet` has its page and follow whichever entry is in front.
 */
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import { pressBack, write } from './hands'
import { password } from './harness'
import { button, field, prepareWalks } from './walks'

const { server, openPhone } = prepareWalks()

let tablet: Page
const list = () => tablet.locator('.page.is-list')
/**
 * An entry that is fading out is still in the page. Without the `:not`, two entries could match
 * for a moment, and Playwright refuses to act on a locator that finds two.
 */
const entry = () => tablet.locator('.page.is-entry:not(.page-leave-active)')
const shown = () => entry().locator('iframe').contentFrame()
const rows = () => list().locator('.work-row')
const tapTab = (name: string) => tablet.locator('.tab-bar').getByText(name).tap()

beforeAll(async () => {
  tablet = await openPhone()
  await tablet.setViewportSize({ width: 1024, height: 768 })
  await tablet.goto(`${server.origin}/shell/`)
  await button(tablet, '确定').tap()
  await write(tablet.locator('[name=username]'), 'zhaolei')
  await write(tablet.locator('[name=password]'), password)
  await button(tablet, '登录').tap()
  await tapTab('工作')
})

test('tasks open beside their list, which stays in use; what was changed is asked about', async () => {
  await rows().nth(0).tap()
  await button(shown(), '修改').waitFor()
  const number = await field(shown(), '申请单号').inputValue()
  await rows().nth(1).tap()
  await expect.poll(() => field(shown(), '申请单号').inputValue()).not.toBe(number)

  await button(shown(), '修改').tap()
  const urgent = shown().getByRole('radio', { name: '加急' })
  await urgent.check()
  // Both ways out, another row and another tab, must ask. After 取消 the radio is still checked, so
  // the second way starts from the same changed task.
  for (const leave of [() => rows().nth(0).tap(), () => tapTab('应用')]) {
    await leave()
    await button(tablet, '取消').tap()
    expect(await urgent.isChecked()).toBe(true)
  }
  await rows().nth(0).tap()
  await button(tablet, '确定').tap()
  await expect.poll(() => field(shown(), '申请单号').inputValue()).toBe(number)
  expect(await entry().count()).toBe(1)
})

test('a decision that is under way keeps its task until it is made', async () => {
  const number = () => field(shown(), '申请单号').inputValue()
  const decided = await number()
  // Holds the decision back for a second, so that the next row is tapped while it is still on its
  // way.
  await tablet.context().route(/flowvery/, async (route) => {
    await new Promise((later) => setTimeout(later, 1000))
    await route.continue().catch(() => undefined)
  })
  const sent = tablet.waitForRequest(/flowvery/)
  await button(shown(), '审批').tap()
  await button(shown().getByRole('region', { name: '审批' }), '提交').tap()
  await sent
  await rows().filter({ hasNotText: decided }).first().tap()
  await expect.poll(number).not.toBe(decided)
  // The row goes only once the decision has got through, although another task is open by then.
  await rows().filter({ hasText: decided }).waitFor({ state: 'detached' })
})

test('keys lead into a sheet, and Escape back to its button', async () => {
  const more = entry().getByRole('button', { name: '更多', exact: true })
  await more.press('Enter')
  const sheet = tablet.getByRole('dialog').filter({ hasText: '刷新' })
  await expect.poll(() => sheet.evaluate((popup) => popup.contains(document.activeElement))).toBe(true)
  await tablet.keyboard.press('Escape')
  await expect.poll(() => more.evaluate((opener) => opener === document.activeElement)).toBe(true)
})

test('Back closes the entry, and on a narrow screen it covers the list', async () => {
  await tablet.setViewportSize({ width: 768, height: 1024 })
  await tablet.locator('.page.is-under[inert] .work-row').first().waitFor({ state: 'hidden' })
  await pressBack(tablet)
  await tablet.locator('.page:not([inert]) .work-row').first().waitFor()
})

test('Back leads out of a page that has the layout of the desktop', async () => {
  await tablet.setViewportSize({ width: 1366, height: 900 })
  await tapTab('应用')
  await button(tablet, '待办审批').tap()
  await tablet.locator('iframe').contentFrame().getByText('采购申请').first().waitFor()
  await pressBack(tablet)
  await tablet.locator('iframe').waitFor({ state: 'detached' })
})
