import excel from 'exceljs'
import Database from 'libsql'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { button, prepareWalks } from './walks'

const { server, openAs } = prepareWalks()

const wanted = 6000

async function workbook(): Promise<Buffer> {
  const book = new excel.Workbook()
  const orders = Array.from({ length: wanted }, (_, place) => [place + 1, 'C0001', 'P0101', 1])
  book.addWorksheet('订单').addRows([['单据序号', '客户编码', '商品编码', '数量'], ...orders])
  return Buffer.from(await book.xlsx.writeBuffer())
}

function orderCount(): number {
  const db = new Database(server.file('platform.db'), { readonly: true })
  try {
    return (db.prepare('select count(*) as count from vo_order').get() as { count: number }).count
  } finally {
    db.close()
  }
}

const openImport = async (page: Page) => {
  await page.waitForFunction('window.activehost?.visible')
  await page.evaluate('activehost.batchImport()')
}

async function upload(page: Page): Promise<void> {
  await openImport(page)
  const file = { name: '订单.xlsx', mimeType: '', buffer: await workbook() }
  await page.locator('input[type=file][accept=".xlsx"]').setInputFiles(file)
  await page.getByText('P0101').first().waitFor()
}

test('an import goes on where its server ended, in another browser and after the page was loaded anew', async () => {
  const page = await openAs('sunyue', '/show?formid=order')
  await upload(page)
  await page.getByText('导入时不会计算').filter({ hasText: '订单金额' }).waitFor()
  const before = orderCount()
  await button(page, '数据保存').click()
  await expect.poll(orderCount, { interval: 20, timeout: 30_000 }).toBeGreaterThan(before)
  await server.stop('SIGKILL')
  const stored = orderCount() - before
  expect(stored).toBeLessThan(wanted)
  await button(page, '继续导入').waitFor()
  expect(await button(page, '数据保存').isDisabled()).toBe(true)

  await server.start()
  const other = await openAs('sunyue', '/show?formid=order')
  await upload(other)
  await button(other, '继续导入').click()
  await other.getByText(`这次共导入${wanted}张单据`).waitFor()
  expect(orderCount()).toBe(before + wanted)

  await upload(other)
  await button(other, '数据保存').click()
  await other.getByText(`导入过 ${wanted} 张单据，再次导入会使它们重复`).waitFor()
  await button(other, '取消').click()

  page.once('dialog', (dialog) => void dialog.accept())
  await page.reload()
  await openImport(page)
  await button(page, '继续导入').click()
  await page.getByText(`这次共导入${wanted}张单据`).waitFor()
  expect(orderCount()).toBe(before + wanted)
}, 120_000)
