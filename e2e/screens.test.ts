/*
 * Draws a screen whose widgets take their figures from a query, then writes an order elsewhere and
 * expects the open screen to count it. One user draws, a second watches and a third writes the
 * order, each on a page of their own. The query must be registered before a widget can be bound to
 * it, and the screen saved before it is opened for watching.
 */
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { write } from './hands'
import { button, dragTo, field, prepareWalks } from './walks'

const { openAs } = prepareWalks()

const dialog = (page: Page, name: string) => page.getByRole('dialog', { name, exact: true })
const canvasOf = (page: Page) => page.getByRole('application', { name: '画布' })
const properties = (page: Page) => page.getByRole('tabpanel', { name: '属性' })

/**
 * Ends with the toolbox in front, which `dropTool` relies on.
 */
async function addQuery(page: Page, code: string, query: string): Promise<void> {
  await page.getByRole('tab', { name: '数据集' }).click()
  await button(page.getByRole('toolbar', { name: '数据集' }), '数据集管理').click()
  await button(dialog(page, '数据集管理'), '添加').click()
  const editor = dialog(page, '添加数据集')
  await write(field(editor, '数据集编号'), code)
  await editor.getByRole('radio', { name: '自定义查询', exact: true }).check()
  await write(field(editor, '查询SQL'), query)
  await button(editor, '确 定').click()
  await dialog(page, '数据集管理').getByRole('cell', { name: code, exact: true }).waitFor()
  await button(dialog(page, '数据集管理'), '确 定').click()
  await page.getByRole('tab', { name: '工具箱' }).click()
}

const dropTool = (page: Page, title: string, to: Locator) =>
  dragTo(page.getByRole('tabpanel', { name: '工具箱' }).getByText(title, { exact: true }), to)

/** Binds the selected widget, which from then on asks for its rows each second. */
async function bind(page: Page, fields: Record<string, string>): Promise<void> {
  const panel = properties(page)
  await panel.getByRole('combobox', { name: '数据源', exact: true }).click()
  // The option carries the code of the query, so only one registered as `sales` can be bound.
  await page.getByRole('option', { name: '自定义查询:sales' }).click()
  for (const [name, value] of Object.entries(fields)) await write(field(panel, name), value)
  await panel.getByRole('switch', { name: '自动刷新' }).click()
  await write(panel.getByRole('textbox', { name: '刷新频率(秒)' }), '1')
}

async function writeOrder(page: Page): Promise<void> {
  await button(page, '新增').click()
  await write(field(page, '客户编码'), 'C0003')
  // Leaving the field makes the form take the code.
  await page.keyboard.press('Tab')
  const lines = page.getByRole('group', { name: '订单明细' })
  await lines.locator('tbody tr:not(.gap)').first().locator('td').nth(2).click()
  // Enter finishes a cell and moves on to the next one to be typed into.
  for (const text of ['P0101', '1', '10']) {
    await page.keyboard.type(text)
    await page.keyboard.press('Enter')
  }
  await button(page, '保存').click()
  // 修改 is offered only when the form has left editing, so the order is stored by then.
  await button(page, '修改').waitFor()
}

test('a screen is drawn on an empty canvas, and a new order changes its figures without a reload', async () => {
  const page = await openAs('sheji', '/scdesign?formid=walk')
  const canvas = canvasOf(page)
  await canvas.waitFor()
  // Counting without groups gives exactly one row, which is why row 0 is read below.
  await addQuery(page, 'sales', "select '订单' as name, count(*) as amount from vo_order")

  const column = (place: number) => canvas.locator('.droplist .droplist').nth(place)
  await dropTool(page, '边框', canvas)
  await dropTool(page, '双列布局', canvas)
  // What is no row has no place on the screen itself.
  await expect.poll(() => canvas.getByRole('group').count()).toBe(1)
  // The right column is filled first. The border dropped into the left one brings a drop area of
  // its own, which would then be number 1.
  await dropTool(page, '饼图', column(1))
  await bind(page, { 横坐标字段: 'name', 值字段: 'amount' })
  await dropTool(page, '边框', column(0))
  // Goes into the area inside the border, not into the column around it.
  await dropTool(page, '翻牌器', column(0).locator('.droplist'))
  await bind(page, { '*值字段': 'amount' })
  await button(page, '保存').first().click()
  await page.getByText('保存成功').waitFor()

  const screen = await openAs('zhangwei', '/scshow?formid=walk')
  const chart = screen.locator('canvas').last()
  // With the chart drawn, the rows of the query are there to be read.
  await chart.waitFor()
  const orders = () => screen.evaluate<unknown>('activehost.remotedata.sales[0].amount')
  const before = Number(await orders())
  expect(before).toBeGreaterThan(0)

  await writeOrder(await openAs('sunyue', '/show?formid=order'))
  // The screen is never loaded again here, so the higher count can come only from its own refresh.
  await expect.poll(orders).toBe(before + 1)
})
