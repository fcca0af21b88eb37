/*
 * Fills in an order by way of its reference fields, mostly by keyboard: a known code is taken at
 * once, anything else opens a list to pick from. The same list serves the cells of the order
 * lines, where several rows can be picked together. The steps build on each other within one new
 * order, so their sequence matters.
 */
import { expect, test } from 'vitest'
import { write } from './hands'
import { button, prepareWalks } from './walks'

const { openAs } = prepareWalks()

test('references are typed, searched and picked by keyboard alone', async () => {
  const page = await openAs('zhangwei', '/show?formid=order')
  await page.getByRole('button', { name: '新增' }).click()
  const field = (name: string) => page.getByRole('textbox', { name, exact: true })
  const list = page.getByRole('dialog')
  const valueOf = (name: string) => field(name).inputValue()

  await write(field('客户编码'), 'C0003')
  await page.keyboard.press('Enter')
  await expect.poll(() => valueOf('客户名称')).toContain('远帆')

  // What is no code opens the list, searched by it.
  await write(field('客户编码'), '三叶草')
  await page.keyboard.press('Enter')
  await list.getByText('C0002').waitFor()
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await expect.poll(() => valueOf('客户编码')).toBe('C0002')

  // Several rows picked for a cell fill the rows below it.
  const lines = page.getByRole('group', { name: '订单明细' })
  // Row and column count from 0, so `cell(0, 2)` is the third cell of the first line.
  const cell = (row: number, column: number) =>
    lines.locator('tbody tr:not(.gap)').nth(row).locator('td').nth(column)
  await cell(0, 2).click()
  await page.keyboard.press('Alt+ArrowDown')
  await list.getByText('P0101').waitFor()
  // Somebody changes a price while the list stands open.
  await page.route(/referdata/, async (route) => {
    const response = await route.fetch()
    await route.fulfill({ response, body: (await response.text()).replace('"iprice":260', '"iprice":299') })
  })
  // Moves to the first row and ticks it, does the same with the second, and takes both: P0101 goes
  // into the line where the list was opened, P0102 into the one below.
  for (const key of ['ArrowDown', 'Space', 'ArrowDown', 'Space', 'Enter']) await page.keyboard.press(key)
  await expect.poll(() => cell(1, 2).textContent()).toBe('P0102')
  expect(await cell(0, 2).textContent()).toBe('P0101')
  // The list was opened with 260, so 299 shows that the picked rows are fetched again when they
  // are taken.
  expect(await page.evaluate('activehost.data.order_lines[0].iprice')).toBe(299)

  // What was picked and given up is not taken the next time.
  for (const end of ['取消', '确定']) {
    // Opens the list twice from the same cell: P0103 is ticked and cancelled, then P0104 is ticked
    // and confirmed. Had the first tick been kept, P0103 would turn up among the lines.
    await cell(2, 2).click()
    await page.keyboard.press('Alt+ArrowDown')
    const tick = (code: string) => list.getByRole('row', { name: code }).getByRole('checkbox').click()
    await tick(end === '取消' ? 'P0103' : 'P0104')
    await button(list, end).click()
    await list.waitFor({ state: 'hidden' })
  }
  await expect.poll(() => cell(2, 2).textContent()).toBe('P0104')
  expect(await lines.getByText('P0103').count()).toBe(0)
})
