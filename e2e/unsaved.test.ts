import type { Browser } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openPage, signIn, startBrowser, TestServer } from './harness'

const server = new TestServer()
let browser: Browser

beforeAll(async () => {
  await server.start()
  browser = await startBrowser()
})

afterAll(async () => {
  await browser.close()
  await server.remove()
})

test('a phone asks before it leaves a record that is being filled in', async () => {
  const page = await openPage(browser, 390)
  const click = (name: string) => page.getByRole('button', { name, exact: true }).click()
  const answer = async (name: string) => {
    await click(name)
    await page.getByText('数据未保存').waitFor({ state: 'hidden' })
  }
  const back = () => page.evaluate(() => history.back())
  await page.goto(server.page('/app'))
  await signIn(page, 'zhangwei')
  await click('客户档案')

  await click('新增客户')
  const inDialog = page.getByRole('dialog').getByRole('textbox', { name: '客户编码' })
  await inDialog.fill('C1')
  await back()
  await answer('取消')
  expect(await inDialog.inputValue()).toBe('C1')
  await back()
  await answer('确定')

  // The browser asks by itself only when it loads another page.
  await page.goto(server.page('/show?formid=customer&isnew=1'))
  const field = page.getByRole('textbox', { name: '客户编码' })
  await field.fill('C2')
  await page.goto(server.page('/app'))
  await answer('取消')
  expect(await field.inputValue()).toBe('C2')
})
