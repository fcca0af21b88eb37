import { expect, test } from 'vitest'
import { prepareWalks } from './walks'

const { openAs } = prepareWalks()

test('a list is scrolled to its last row at any height, follows the arrows, and opens a record by keyboard', async () => {
  const page = await openAs('zhangwei', '/show?formid=order_list')
  const list = page.getByRole('group', { name: '销售订单列表' })
  const lines = list.locator('tbody tr:not(.gap)')
  await lines.first().waitFor()
  // One row more or less in sight.
  for (const height of [800, 768]) {
    await page.setViewportSize({ width: 1366, height })
    await list.evaluate((element) => (element.scrollTop = element.scrollHeight))
    await expect.poll(() => lines.last().locator('td').first().textContent()).toBe('50')
    const rest = () =>
      list.evaluate(({ scrollHeight, scrollTop, clientHeight }) => scrollHeight - scrollTop - clientHeight)
    await expect.poll(rest).toBeLessThan(1)
  }

  const code = await lines.last().locator('td').nth(1).textContent()
  await page.setViewportSize({ width: 1000, height: 768 })
  await lines.last().locator('td').nth(2).click()
  for (let step = 0; step < 8; step++) await page.keyboard.press('ArrowRight')
  const hidden = () =>
    list.evaluate(({ scrollWidth, scrollLeft, clientWidth }) => scrollWidth - scrollLeft - clientWidth)
  await expect.poll(hidden).toBeLessThan(1)
  const [order] = await Promise.all([page.context().waitForEvent('page'), page.keyboard.press('Enter')])
  await expect.poll(() => order.getByRole('textbox', { name: '订单号' }).inputValue()).toBe(code)
})

test('a page that does not come leaves the pager with the rows that are shown', async () => {
  const page = await openAs('zhangwei', '/show?formid=order_list')
  const second = page.getByRole('button', { name: '2', exact: true })
  await second.waitFor()
  await page.context().setOffline(true)
  await second.click()
  await page.getByText('无法连接服务器').first().waitFor()
  await expect.poll(() => page.locator('[aria-current=page]').innerText()).toBe('1')
})
