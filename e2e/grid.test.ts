/*
 * Walks through record lists in a real browser: scrolling, keys, paging, filters, sorting and the
 * quick search. Each test opens a page of its own through `openAs` and waits for rows or a button
 * before it acts. Results that arrive later are polled, and rows of the class `gap` are left out
 * wherever rows are counted or read.
 */
import { expect, test } from 'vitest'
import { write } from './hands'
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
    // The list may follow the window's height only after somebody has scrolled.
    const rest = () =>
      list.evaluate((element) => {
        // The browser limits `scrollTop` to what can be scrolled: of 2000 pixels with 600 in sight
        // it becomes 1400, and 0 are left. Fractions of a pixel may remain, hence the comparison
        // with 1.
        element.scrollTop = element.scrollHeight
        return element.scrollHeight - element.scrollTop - element.clientHeight
      })
    // Each attempt reads the last row before it scrolls, so a row that is drawn by the scrolling
    // is seen by the next attempt.
    await expect
      .poll(() =>
        lines
          .last()
          .locator('td')
          .first()
          .textContent()
          .then(async (text) => [text, (await rest()) < 1]),
      )
      .toEqual(['50', true])
  }

  const code = await lines.last().locator('td').nth(1).textContent()
  // The browser's search finds rows out of sight.
  await list.evaluate((element) => (element.scrollTop = 0))
  // Row 1 has to be back before the search, or the last row might still be drawn from before.
  await expect.poll(() => lines.first().locator('td').first().textContent()).toBe('1')
  await expect.poll(() => page.evaluate(`find('${code}')`)).toBe(true)

  await page.setViewportSize({ width: 1000, height: 768 })
  await lines.last().locator('td').nth(2).click()
  // From the third cell, eight steps of one column lead to the eleventh, and the list has to
  // scroll sideways with them.
  for (let step = 0; step < 8; step++) await page.keyboard.press('ArrowRight')
  const hidden = () =>
    list.evaluate(({ scrollWidth, scrollLeft, clientWidth }) => scrollWidth - scrollLeft - clientWidth)
  await expect.poll(hidden).toBeLessThan(1)
  // The wait for the new tab begins before Enter is pressed; a tab that opened earlier than the
  // wait would be missed.
  const [order] = await Promise.all([page.context().waitForEvent('page'), page.keyboard.press('Enter')])
  await expect.poll(() => order.getByRole('textbox', { name: '订单号' }).inputValue()).toBe(code)
})

test('a page that does not come leaves the pager with the rows that are shown', async () => {
  const page = await openAs('zhangwei', '/show?formid=order_list')
  const second = page.getByRole('button', { name: '2', exact: true })
  await second.waitFor()
  // The connection is cut only after the first page and its pager have come.
  await page.context().setOffline(true)
  await second.click()
  await page.getByText('无法连接服务器').first().waitFor()
  await expect.poll(() => page.locator('[aria-current=page]').innerText()).toBe('1')
})

test('a column is filtered by what was entered last, and a click on its arrows sorts', async () => {
  const page = await openAs('zhangwei', '/show?formid=order_list')
  const openFilter = async () => {
    await page.getByRole('columnheader', { name: '城市' }).hover()
    await page.getByRole('button', { name: '筛选 城市' }).click()
  }
  // Without duplicates, a list of one city proves that each row drawn has it, and that there is at
  // least one row.
  const cities = async () => [
    ...new Set(await page.locator('tbody tr:not(.gap) td:nth-child(5)').allInnerTexts()),
  ]
  await openFilter()
  await page.getByRole('checkbox', { name: '松澜市' }).check()
  await page.keyboard.press('Enter')
  await expect.poll(cities).toEqual(['松澜市'])
  await openFilter()
  await page.keyboard.type('临汐市')
  await page.keyboard.press('Enter')
  await expect.poll(cities).toEqual(['临汐市'])

  const head = page.getByRole('columnheader', { name: '订单金额' })
  // The range measures the words alone, as the element around them may be wider. If they end at x
  // 300, from y 100 with a height of 20, the click goes to 310, 110.
  const arrows = await head.getByText('订单金额').evaluate((name) => {
    const range = document.createRange()
    range.selectNodeContents(name)
    const { right, top, height } = range.getBoundingClientRect()
    return { x: right + 10, y: top + height / 2 }
  })
  await head.hover()
  await page.mouse.click(arrows.x, arrows.y)
  await expect.poll(() => head.getAttribute('aria-sort')).toBe('ascending')
})

test('a quick search that is emptied shows the whole list again, also when it is opened later', async () => {
  const page = await openAs('zhangwei', '/show?formid=product_list')
  const rows = () => page.locator('tbody tr:not(.gap)').count()
  const text = page.getByRole('search').getByRole('searchbox')
  // More than five rows must be there first, so that the later count of exactly 5 is the work of
  // the search.
  await expect.poll(rows).toBeGreaterThan(5)
  await write(text, 'P01')
  await text.press('Enter')
  await expect.poll(rows).toBe(5)
  await page.getByRole('search').getByRole('button', { name: '清空' }).click()
  await expect.poll(rows).toBeGreaterThan(5)
  await page.reload()
  await expect.poll(rows).toBeGreaterThan(5)
  expect(await text.inputValue()).toBe('')
})

test('a button over a list takes the click that leads out of a filter, and goes by what was typed there', async () => {
  const page = await openAs('sunyue', '/show?formid=order_list')
  await page.locator('tbody tr:not(.gap)').first().waitFor()
  // Set up after the first rows have come, this holds back only later requests for the list, by
  // half a second, so that the click happens while they are under way.
  await page.route(/typeid=order_list/, async (route) => {
    await new Promise((later) => setTimeout(later, 500))
    await route.continue()
  })
  await write(page.getByLabel('城市'), '南岭')
  const analysis = page.waitForEvent('popup')
  // The delay lies between press and release: leaving the filter has time to take effect before
  // the click is complete.
  await page.getByRole('button', { name: '多维分析' }).click({ delay: 100 })
  await (await analysis).getByText('南岭').first().waitFor()
})
