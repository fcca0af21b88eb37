import { expect, test } from 'vitest'
import { signIn } from './harness'
import { prepareWalks } from './walks'

const { server, openPage } = prepareWalks()

test('a phone asks before it leaves a record that is being filled in', async () => {
  const page = await openPage(390)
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
