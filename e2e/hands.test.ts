import { expect, test } from 'vitest'
import { dragTo, field, prepareWalks } from './walks'

const { openAs } = prepareWalks()

test('what is undone on a canvas changes no property', async () => {
  const page = await openAs('sheji', '/formdesign?formid=customer')
  const canvas = page.getByRole('application', { name: '画布' })
  await canvas.getByRole('group', { name: '联系人' }).click()
  const hint = field(page.getByRole('tabpanel', { name: '属性' }), '提示信息')
  await hint.click()
  await page.keyboard.type('全称')
  await dragTo(canvas.getByRole('group', { name: '城市' }), canvas)
  await page.keyboard.press('Control+z')
  await canvas.getByRole('group', { name: '联系人' }).click()
  expect(await hint.inputValue()).toBe('全称')
})
