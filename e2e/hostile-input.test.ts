/*
 * Types awkward texts into a page and follows them to the places that show them again: the
 * reloaded record, error messages, an alert, the filtered list, its export and an order that
 * refers to the customer. The steps of the first test build on the customer that it saves at its
 * start, and the second test uses the long text as a column title. `expectTame` measures whether a
 * text has kept to its place.
 */
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { shortened } from '../common/shortened'
import { write } from './hands'
import { button, exportedRows, field, prepareWalks, recordRoute } from './walks'

const { server, openAs } = prepareWalks()

const odd = ` '"\\ <img src=x onerror=ran=1></script><b>&amp; {{7*7}} \${x} $& % _ @@date ,; 👨‍👩‍👧 `
/** As long as a name may be. */
const word = '=1+1'.padEnd(1000, 'W')
/**
 * `words` is `odd` followed by 1400 times 7 characters, about 9800, so it exceeds the 4000 that a
 * cell of the list shows. `word` has no blank at which a line could break, and it begins like a
 * formula.
 */
const words = odd + '长 word '.repeat(1400)
const customer = { 客户编码: odd, 客户名称: word, 城市: words }
/** Nobody sees the blanks around a code. */
const stored = { ...customer, 客户编码: odd.trim() }

const rows = (page: Page) => page.locator('tbody tr:not(.gap)')

async function enterCustomer(page: Page): Promise<void> {
  await button(page, '新增').click()
  for (const [name, value] of Object.entries(customer)) await write(field(page, name), value)
  await button(page, '保存').click()
}

/** It is no wider than the page and leaves half of its height to others, and nothing in the page has run. */
async function expectTame(part: Locator): Promise<void> {
  // `scrollWidth` counts text that sticks out of the part as well. An `onerror=ran=1` that ran
  // would have left `ran` on `window`.
  const look = await part.evaluate((element) => ({
    isLow: element.getBoundingClientRect().height < innerHeight / 2,
    isNarrow: element.scrollWidth <= innerWidth,
    hasRun: 'ran' in window,
  }))
  expect(look).toEqual({ isLow: true, isNarrow: true, hasRun: false })
}

test('long and odd texts come back as they were typed, wherever they go, and keep to their place', async () => {
  const page = await openAs('admin', '/show?formid=customer')
  await enterCustomer(page)
  await button(page, '修改').waitFor()
  await page.goto(server.page(await recordRoute(page, 'customer')))
  await page.reload()
  for (const [name, value] of Object.entries(stored)) {
    await expect.poll(() => field(page, name).inputValue()).toBe(value)
  }

  // The code is taken by now, so the save is refused with a message that quotes the markup as text
  // and shortens it.
  await enterCustomer(page)
  await page.getByText(/<img src=x onerror=ran=1>.*…”已经存在/).waitFor()
  await write(field(page, '信用额度'), '1,5')
  await write(page.getByLabel('合作日期'), '2026/02/30')
  await page.keyboard.press('Tab')
  await page.getByText('“1,5” 不是有效的数字').waitFor()
  await page.getByText('“2026/02/30” 不是有效的日期').waitFor()
  await page.evaluate(`activehost.msg('${word.repeat(10)}', 4, 60000)`)
  await expectTame(page.getByRole('alert').filter({ hasText: word }))

  const list = await page.context().newPage()
  await list.goto(server.page('/show?formid=customer_list'))
  // At least two rows have to be there first; otherwise the count of one below would not show that
  // the filter worked.
  await rows(list).nth(1).waitFor()
  for (const [name, value] of Object.entries(stored)) await write(field(list, name), value)
  await list.keyboard.press('Enter')
  await expect.poll(() => rows(list).count()).toBe(1)
  const values = Object.values(stored)
  // A cell shows as much as somebody reads there.
  const shown = values.map((value) => shortened(value, 4000))
  expect(await rows(list).locator('td').allTextContents()).toEqual(expect.arrayContaining(shown))
  await expectTame(rows(list))

  // Unlike the cells, the export holds the texts uncut, and `=1+1…` as text rather than as a
  // result.
  const [, exported] = await exportedRows(list, () => button(list, '导出').click())
  expect(exported).toEqual(expect.arrayContaining(values))

  const order = await page.context().newPage()
  await order.goto(server.page('/show?formid=order'))
  await button(order, '新增').click()
  await write(field(order, '客户编码'), odd)
  await order.keyboard.press('Tab')
  await expect.poll(() => field(order, '客户名称').inputValue()).toBe(word)
})

test('a column with a long title leaves the list in sight', async () => {
  const page = await openAs('zhangwei', '/show?formid=order_list')
  await page.getByRole('columnheader', { name: '客户名称' }).hover()
  await button(page, '筛选 客户名称').click()
  await button(page.getByRole('form', { name: '筛选 客户名称' }), '设置列').click()
  await button(page, '添加列').click()
  await write(field(page, '列标题'), words)
  await page.getByText('行序号').click()
  await button(page, '确定').click()
  await button(page, '保存格式').click()
  await expectTame(page.getByRole('columnheader', { name: '<img src=x' }))
})
