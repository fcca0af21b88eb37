import { expect, it } from 'vitest'
import { button, field, prepareWalks, recordRoute } from './walks'

const { server, openAs } = prepareWalks({ COMPANY_DIR: 'server/odd-company' })

it('a record with its lines in cards is entered by keyboard alone, and stored as it was shown', async () => {
  const page = await openAs('bo', '/show?formid=trip_cards')
  const shown = () =>
    page.locator('.field input').evaluateAll((inputs) => inputs.map((input) => Reflect.get(input, 'value')))
  await button(page, '新增').click()
  await button(page, 'Two steps').click()
  await field(page, 'Name').focus()
  const entered = [
    ['Elbe, “by boat”', '0012', '2026-01-05', '1.25'],
    ['wash', 'A1', '2026-01-06', '1.2345', '12.50'],
    ['feed', '0010', '2026-01-07', '0.0001', '3.00'],
  ].flat()
  for (const text of entered) {
    await page.keyboard.type(text)
    await page.keyboard.press('Enter')
  }
  expect(await shown()).toEqual(entered)
  await button(page, '保存').click()
  await page.getByText('保存成功').waitFor()
  await page.goto(server.page(await recordRoute(page, 'trip_cards')))
  await page.reload()
  await expect.poll(shown).toEqual(entered)
})
