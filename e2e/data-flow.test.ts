/*
 * Draws a data process in the browser the way a designer would, and checks its trial run against
 * the same figures taken straight from the server's database. The nodes are placed and linked in
 * the order the rows run through them: two inputs, a join, a filter, a sum by customer and a
 * result. Each is named before the next link is drawn, because links find nodes by that name. A
 * second, shorter walk double-clicks a node whose settings open over it.
 */
import Database from 'libsql'
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { doubleClick, write } from './hands'
import { button, field, link, prepareWalks } from './walks'

const { server, openAs } = prepareWalks()

const dialog = (page: Page, name: string) => page.getByRole('dialog', { name, exact: true })
/**
 * The name is the label until a description is given, then both, as in '表/视图输入 订单'. As the match
 * is exact, the bare label finds just the node that hasn't been described yet, even when two have
 * the same label.
 */
const node = (page: Page, name: string) => page.getByRole('group', { name, exact: true })

/** Drags an entry of the palette to a place of the window. */
async function drop(page: Page, group: string, entry: string, [x, y]: [number, number]): Promise<void> {
  const pressed = button(page, entry)
  // The group is clicked only while its entry is hidden, since a click on an open group could fold
  // it.
  if (!(await pressed.isVisible())) await page.getByText(group, { exact: true }).click()
  await pressed.hover({ position: { x: 10, y: 10 } })
  await page.mouse.down()
  // Moves in several steps with the button held, so that the page sees a drag under way and not a
  // single jump.
  await page.mouse.move(x - 20, y, { steps: 4 })
  await page.mouse.move(x, y)
  await page.mouse.up()
}

/** Opens the settings of a new node and names it. */
async function settingsOf(page: Page, label: string, desc: string, alias: string): Promise<Locator> {
  await node(page, label).locator('.title').click()
  const settings = dialog(page, '属性设定')
  await write(field(settings, '描述信息'), desc)
  await write(field(settings, '*别名'), alias)
  return settings
}

/** Fetches the fields, and keeps those that are named. */
async function onlyFields(fields: Locator, names: string[]): Promise<void> {
  await button(fields, '刷新字段').click()
  // Row 0 is the header, so this waits for three fields; ticking all any sooner could miss some.
  await fields.getByRole('row').nth(3).waitFor()
  await fields.getByRole('checkbox', { name: '全选' }).check()
  for (const name of names) {
    // Everything is ticked and the kept ones are unticked, so the delete below spares them. The
    // text matches as a part, and the first row that has it wins.
    await fields.getByRole('row').filter({ hasText: name }).getByRole('checkbox').first().uncheck()
  }
  await button(fields, '删行').click()
  // One more for the header: two names leave three rows.
  await expect.poll(() => fields.getByRole('row').count()).toBe(names.length + 1)
}

async function confirm(opened: Locator): Promise<void> {
  await button(opened, '确 定').click()
  await opened.waitFor({ state: 'hidden' })
}

async function choose(box: Locator, option: string): Promise<void> {
  await box.click()
  // Looked up on the whole page, because the list needn't lie within the box.
  await box.page().getByRole('option', { name: option, exact: true }).click()
}

test('a process is drawn from an empty canvas, tried, published and chained in a task flow', async () => {
  const page = await openAs('sheji', '/etl')
  await button(page, '属性').click()
  const header = dialog(page, '属性设定')
  await write(field(header, '*编号'), 'large_orders')
  await write(field(header, '*名称'), '大额订单')
  await confirm(header)

  for (const [desc, alias, y, fields] of [
    ['订单', 'orders', 80, ['customer', 'total']],
    ['客户', 'customers', 200, ['code', 'name']],
  ] as const) {
    await drop(page, '输入输出组件', '表/视图输入', [240, y])
    const settings = await settingsOf(page, '表/视图输入', desc, alias)
    await choose(settings.getByRole('combobox', { name: '数据连接编号' }), '销售数据库')
    // The alias is also the table's name here, so it has to exist in the database.
    await write(field(settings, '表/视图名称'), alias)
    await button(settings, '字段集合').click()
    await onlyFields(dialog(page, '字段设定-表'), [...fields])
    await confirm(dialog(page, '字段设定-表'))
  }

  await drop(page, '数据组件', '数据库表关联', [400, 140])
  await link(node(page, '表/视图输入 订单'), node(page, '数据库表关联'))
  await link(node(page, '表/视图输入 客户'), node(page, '数据库表关联'))
  await button(await settingsOf(page, '数据库表关联', '关联', 'joined'), '关联设置').click()
  const join = dialog(page, '关联设定')
  await join.getByRole('radio', { name: '内连接' }).check()
  await join.getByRole('button', { name: '添加条件' }).click()
  await choose(join.getByRole('combobox').first(), 'customer')
  await choose(join.getByRole('combobox').last(), 'code')
  await confirm(join)

  await drop(page, '数据组件', '内存过滤', [560, 140])
  await link(node(page, '数据库表关联 关联'), node(page, '内存过滤'))
  await button(await settingsOf(page, '内存过滤', '较大的订单', 'large'), '过滤设置').click()
  const filter = dialog(page, '过滤设定')
  await button(filter, '字段选择').click()
  const choice = dialog(page, '字段选择')
  // Behind the join a field carries the alias of its input: total of orders is orders_total.
  await choice.getByRole('row').filter({ hasText: 'orders_total' }).getByRole('checkbox').check()
  await confirm(choice)
  await choose(filter.getByRole('combobox').nth(1), '>=')
  await write(field(filter, '请输入内容'), '10000')
  await confirm(filter)

  await drop(page, '数据组件', '内存聚合', [720, 140])
  await link(node(page, '内存过滤 较大的订单'), node(page, '内存聚合'))
  await button(await settingsOf(page, '内存聚合', '按客户', 'by_customer'), '聚合设置').click()
  const sums = dialog(page, '聚合设定')
  await onlyFields(sums, ['orders_total', 'customers_name'])
  const rowOf = (name: string) => sums.getByRole('row').filter({ hasText: name })
  await rowOf('customers_name').getByRole('checkbox', { name: '分组字段' }).check()
  // The box for the kind of sum is reached through a click on the last cell.
  await rowOf('orders_total').getByRole('gridcell').last().click()
  await choose(sums.getByRole('combobox', { name: '聚合方式' }), '合计')
  await confirm(sums)

  await drop(page, '输入输出组件', '结果集输出', [880, 140])
  await link(node(page, '内存聚合 按客户'), node(page, '结果集输出'))
  await button(await settingsOf(page, '结果集输出', '结果', 'result'), '字段设置').click()
  const results = dialog(page, '字段设置')
  await button(results, '刷新字段').click()
  await results.getByRole('row').nth(2).waitFor()
  await confirm(results)

  await button(page, '保存').click()
  await page.getByText('保存成功').last().waitFor()
  await button(page, '流程测试').click()
  await button(page, '结果 数据显示').click()
  const rows = dialog(page, '数据显示').getByRole('row')
  await rows.nth(1).waitFor()
  // This doesn't wait for rows by itself, hence the wait for the first one below the header.
  const shown = await rows.allInnerTexts()
  const trade = new Database(server.file('connections/trade.db'))
  // The same join, limit and grouping as drawn above. The limit applies to single orders before
  // they are summed.
  const byHand = trade
    .prepare(
      `select round(sum(total), 2) as total, name from orders join customers on customers.code = customer
       where total >= 10000 group by name`,
    )
    .all() as { total: number; name: string }[]
  trade.close()
  expect(byHand.length).toBeGreaterThan(2)
  for (const text of shown.slice(1)) {
    // Cells are split at tabs or line breaks and the first piece is skipped: '1, 25000.5, Name'
    // gives 25000.5 and Name.
    const [, total, name] = text.split(/\s*\t\s*|\n+/).filter(Boolean)
    expect(byHand).toContainEqual({ total: Number(Number(total).toFixed(2)), name })
  }
  await page.keyboard.press('Escape')

  await button(page, '关闭预览').click()
  await button(page, '发布').click()
  await page.getByText('发布成功').waitFor()

  await page.goto(server.page('/taskflow?code=monthly_sales'))
  await button(page, '大额订单').waitFor()
  await drop(page, '任务组件', '大额订单', [700, 400])
  await link(node(page, '邮件发送 通知销售经理'), node(page, '大额订单'))
  await button(page, '保存').click()
  await page.getByText('保存成功').waitFor()
  // After a reload only what was stored can show the node.
  await page.reload()
  await node(page, '大额订单').waitFor()
})

test('a double click on a node opens its settings and leaves them as they are', async () => {
  const page = await openAs('sheji', '/etl')
  await button(page, '表输出').waitFor()
  // Here the settings will cover it with another way to store rows.
  await drop(page, '输入输出组件', '表输出', [1080, 430])
  await settingsOf(page, '表输出', '汇总', 'sums')
  const settings = dialog(page, '属性设定')
  const append = settings.getByRole('radio', { name: '追加' })
  await append.check()
  await button(settings, '关闭').click()
  await doubleClick(node(page, '表输出 汇总'))
  // The second click may land on the settings that the first one opened; 追加 still being chosen
  // shows that it changed nothing there.
  expect(await append.isChecked()).toBe(true)
})
