/*
 * Feeds workbooks to the import window of the order form and compares what the page reports with
 * what is stored. `read` goes to the database file itself, so orders can be counted while the
 * server is down. `upload` builds the workbook, hands it over and returns once a code of it is
 * shown; saving is left to the tests. The first test ends the server in the middle of an import
 * and takes it up again in two browsers, the others change columns and cells in the window.
 */
import excel from 'exceljs'
import Database from 'libsql'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { button, prepareWalks } from './walks'

const { server, openAs } = prepareWalks()

const wanted = 6000

/**
 * Every line has its own 单据序号, 1 to 6000, so 6000 lines become 6000 orders.
 */
const manyOrders = [
  ['单据序号', '客户编码', '商品编码', '数量'],
  ...Array.from({ length: wanted }, (_, place) => [place + 1, 'C0001', 'P0101', 1]),
]

async function workbook(rows: unknown[][]): Promise<Buffer> {
  const book = new excel.Workbook()
  book.addWorksheet('订单').addRows(rows)
  return Buffer.from(await book.xlsx.writeBuffer())
}

function read(sql: string): unknown[] {
  const db = new Database(server.file('platform.db'), { readonly: true })
  try {
    return db.prepare(sql).all()
  } finally {
    db.close()
  }
}

const orderCount = () => read('select keyid from vo_order').length

const openImport = async (page: Page) => {
  await page.waitForFunction('window.activehost?.visible')
  await page.evaluate('activehost.batchImport()')
}

async function upload(page: Page, rows: unknown[][] = manyOrders): Promise<void> {
  await openImport(page)
  const file = { name: '订单.xlsx', mimeType: '', buffer: await workbook(rows) }
  await page.locator('input[type=file][accept=".xlsx"]').setInputFiles(file)
  // Rows given to `upload` must contain P0101, or this waits until the time is up.
  await page.getByText('P0101').first().waitFor()
}

test('an import goes on where its server ended, in another browser and after the page was loaded anew', async () => {
  const page = await openAs('sunyue', '/show?formid=order')
  await upload(page)
  await page.getByText('导入时不会计算').filter({ hasText: '订单金额' }).waitFor()
  const before = orderCount()
  await button(page, '数据保存').click()
  // A short interval lets the kill follow soon after the first stored order, while the rest of the
  // 6000 is still to come.
  await expect.poll(orderCount, { interval: 20 }).toBeGreaterThan(before)
  await server.stop('SIGKILL')
  const stored = orderCount() - before
  expect(stored).toBeLessThan(wanted)
  await button(page, '继续导入').waitFor()
  expect(await button(page, '数据保存').isDisabled()).toBe(true)

  await server.start()
  const other = await openAs('sunyue', '/show?formid=order')
  // The same rows in a newly written workbook are recognised: had 40 orders been stored, 5960
  // would be added, and the message still counts all 6000.
  await upload(other)
  await button(other, '继续导入').click()
  await other.getByText(`这次共导入${wanted}张单据`).waitFor()
  expect(orderCount()).toBe(before + wanted)

  await upload(other)
  await button(other, '数据保存').click()
  await other.getByText(`导入过 ${wanted} 张单据，再次导入会使它们重复`).waitFor()
  await button(other, '取消').click()
  await button(other, '去除已导入的单据').click()
  await other.getByText('P0101').first().waitFor({ state: 'detached' })

  // The handler has to stand before the reload, which may ask whether to leave the page and waits
  // for the answer.
  page.once('dialog', (dialog) => void dialog.accept())
  await page.reload()
  await openImport(page)
  await button(page, '继续导入').click()
  await page.getByText(`这次共导入${wanted}张单据`).waitFor()
  expect(orderCount()).toBe(before + wanted)
})

test('a column that is pointed at a field while only errors are shown takes the values of all rows along', async () => {
  const page = await openAs('sunyue', '/show?formid=order')
  const header = ['客户编码', '商品编码', '找谁', '数量']
  await upload(page, [header, ['C0001', 'P0101', '甲', 1], ['C0001', 'P9999', '乙', 2]])
  await page.getByLabel('只显示错误').check()
  await page.getByText('P0101').first().waitFor({ state: 'detached' })
  // The first row is hidden by the filter at this point, yet its 甲 has to reach `ccontact` too.
  await page.getByRole('columnheader', { name: '找谁' }).getByLabel('指定列').selectOption('联系人')
  expect(await page.evaluate('activehost.batchimportdata.map(({ ccontact }) => ccontact)')).toEqual([
    '甲',
    '乙',
  ])
})

test('whoever corrects a code in an import keeps the price and the emptied cell beside it', async () => {
  const page = await openAs('sunyue', '/show?formid=order')
  await upload(page, [
    ['客户编码', '联系人', '电话', '商品编码', '数量', '单价'],
    ['C9999', '', '555 555', 'P9999', 9311, 11],
    ['C0001', '', '', 'P0101', 9311, 12],
  ])
  async function enter(old: string, text: string): Promise<void> {
    await page.locator('.batch td').getByText(old, { exact: true }).first().click()
    await page.keyboard.press('ControlOrMeta+a')
    await page.keyboard.type(text)
    // Typing an empty text presses no key, so the selected content is deleted instead.
    if (!text) await page.keyboard.press('Delete')
    await page.keyboard.press('Enter')
  }
  await enter('P9999', 'P0102')
  await enter('C9999', 'C0002')
  await page.getByText('侯小雨').waitFor()
  await enter('方晓彤', '')
  await button(page, '重新验证').click()
  await page.getByText('错误行数').waitFor({ state: 'detached' })
  await button(page, '数据保存').click()
  await page.getByText('这次共导入2张单据').waitFor()
  const stored = read(
    `select cproduct, ccontact, cphone, iprice from vo_order o join vb_order_lines on headid = o.keyid
     where iquantity = 9311 order by cproduct`,
  )
  // The corrected customer code filled the empty contact but left the typed phone and price alone.
  // The contact that was emptied by hand stays empty, while the phone beside it is filled in.
  expect(stored).toMatchObject([
    { cproduct: 'P0101', ccontact: '', cphone: '10000010001', iprice: 12 },
    { cproduct: 'P0102', ccontact: '侯小雨', cphone: '555 555', iprice: 11 },
  ])
})
