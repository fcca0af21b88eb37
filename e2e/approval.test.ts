/*
 * Walks records through their approval in a browser, as the people who submit them and those who
 * decide. `openTask` opens a request from its approver's task list and `agree` decides on it
 * there, so the two are used as a pair on one page. The other tests cover lost answers, a task
 * that ended before its approver came, a record opened twice and a task handed on. The temporary
 * folder holds the attachment and goes when all tests are over.
 */
import { randomBytes } from 'node:crypto'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, expect, test } from 'vitest'
import { write } from './hands'
import { approvalState, button, field, prepareWalks, recordRoute, sign, submitOrder } from './walks'

const { server, openAs } = prepareWalks()
const folder = mkdtempSync(join(tmpdir(), 'attached-'))
afterAll(() => rmSync(folder, { recursive: true }))

const taskOf = (page: Page, request: string) => page.locator('td', { hasText: request })

async function openTask(user: string, request: string): Promise<Page> {
  const page = await openAs(user, '/show?formid=my_task_list')
  await taskOf(page, request).dblclick()
  return page
}

/**
 * Expects the task to be open over the list that it came from. Its cell leaving that list shows
 * that the decision has been taken, so the next approver can be opened afterwards.
 */
async function agree(page: Page, request: string): Promise<void> {
  await page.getByRole('radio', { name: '同意' }).check()
  await write(field(page, '审批意见'), '价格合适')
  await button(page, '提交').click()
  await taskOf(page, request).waitFor({ state: 'detached' })
}

test('a request with a large attachment passes when all have agreed and signed', async () => {
  const page = await openAs('wufang', '/show?formid=request')
  await button(page, '新增').click()
  await write(page.getByLabel('需要日期'), '2027-01-31')
  await write(field(page, '申请原因'), '扩建仓库')
  const lines = page.getByRole('group', { name: '申请明细' })
  // The keyboard types into whatever has the focus, so the cell must be clicked first; Tab then
  // carries it on to the field that takes the 100.
  await lines.locator('tbody tr:not(.gap)').first().locator('td').nth(2).click()
  await page.keyboard.type('P0101')
  await page.getByRole('option', { name: 'P0101' }).click()
  await page.keyboard.press('Tab')
  await page.keyboard.type('100')

  const quote = join(folder, '报价.zip')
  // 21 * 2 ** 20 is 22,020,096 bytes. Random ones can't be compressed to a smaller upload, and a
  // lost or swapped piece shows in the comparison at the end.
  writeFileSync(quote, randomBytes(21 * 2 ** 20))
  await page.getByLabel('点击、拖入或粘贴文件').setInputFiles(quote)
  // The button bears the file's name, so it shows that the form has listed the attachment before
  // the record is saved.
  await button(page, '删除 报价.zip').waitFor()
  await button(page, '保存').click()
  await button(page, '提交').click()
  await button(page, '确定').click()
  await button(page, '撤销').waitFor()
  const request = await field(page, '申请单号').inputValue()

  await agree(await openTask('zhaolei', request), request)

  const director = await openTask('chenhai', request)
  await sign(director)
  await agree(director, request)

  await page.goto(server.page(await recordRoute(page, 'request')))
  // Going to an address that differs just behind its "#" loads nothing; the reload makes the page
  // read the record anew.
  await page.reload()
  await expect.poll(() => approvalState(page)).toBe('已通过')
  // The waiting starts before the click, or a quick download could be over before anybody listens.
  const [download] = await Promise.all([
    page.context().waitForEvent('download'),
    button(page, '下载 报价.zip').click(),
  ])
  expect(readFileSync(await download.path()).equals(readFileSync(quote))).toBe(true)
})

test('what was submitted, taken back and deleted is told as done when the answers are lost', async () => {
  const page = await openAs('sunyue', '/index')
  const lost: string[] = []
  await page.route(/flowcommit|deletevo/, async (route) => {
    // `route.fetch` lets the server do its work and keeps its answer here, while the page is told
    // of a failure with 502.
    lost.push(((await (await route.fetch()).json()) as { msg: string }).msg)
    await route.fulfill({ status: 502 })
  })
  await submitOrder(page, server, '10')
  for (const [name, text] of [
    ['撤销', '取消提交成功'],
    ['删除', '删除完毕'],
  ] as const) {
    await button(page, name).click()
    await button(page, '确定').click()
    await page.getByRole('alert').filter({ hasText: text }).waitFor()
  }
  await expect.poll(() => page.evaluate('activehost.data.keyid')).toBe('')
  // One entry each for submitting, taking back and deleting. A page that sent a request again
  // would add a fourth.
  expect(lost).toEqual(['', '', ''])
})

test('an approver who comes too late reads who had submitted the record, and again before they submit it themselves', async () => {
  const seller = await openAs('sunyue', '/index')
  const route = `/show?formid=order&key=${await submitOrder(seller, server, '10')}`
  const approver = await openAs('zhangwei', route)
  await button(approver, '审批').waitFor()
  // Read while the task still waits, because the address below has to name a step that has ended
  // by then.
  const node = await approver.evaluate('activehost.nodeid')
  await button(seller, '撤销').click()
  await button(seller, '确定').click()
  // The seller's button comes back once the record is withdrawn; the approver must not arrive
  // earlier.
  await button(seller, '提交').waitFor()

  await approver.goto(server.page(`${route}&type=1&node=${String(node)}`))
  await approver.reload()
  const end = /孙悦提交的销售订单 SO\d+已被撤销/
  await approver.getByRole('alert').filter({ hasText: end }).waitFor()
  // The approver is told the same once more, in a dialog this time, and the test leaves that
  // unanswered.
  await button(approver, '提交').click()
  await approver.getByRole('dialog').getByText(end).waitFor()
})

test('an approver who opens a record again in its dialog still decides on it', async () => {
  const page = await openAs('chenhai', '/show?formid=request_list')
  await page.waitForFunction('window.activehost?.visible')
  const dialog = page.getByRole('dialog', { name: '采购申请' })
  const tasks: unknown[] = []
  // The first round closes the dialog, so that the second opens the same record again; the second
  // goes on to edit it.
  for (const next of ['关闭此对话框', '修改']) {
    await page.evaluate(
      `activehost.showDialog({ id: 'r', name: 'request', title: '采购申请', formpara: { key: 'request-57' } })`,
    )
    // Offered for a waiting task, so by now the dialog has found the step. The call passes nothing
    // but `key`: node and detail id are added on opening.
    await button(dialog, '转审').waitFor()
    tasks.push(await page.evaluate('(({ formpara }) => [formpara.node, formpara.detailid])(activehost)'))
    await button(dialog, next).click()
    if (next === '关闭此对话框') await dialog.waitFor({ state: 'hidden' })
  }
  expect(tasks[1]).toEqual(tasks[0])
  // The step opens nothing but what its approver may change.
  await expect.poll(() => page.evaluate('activehost.vostate')).toBe('edit')
  expect(await field(dialog, '申请原因').isEditable()).toBe(false)
})

test('a task that was handed on leaves the home page at once', async () => {
  const page = await openAs('zhangwei', '/index')
  const home = page.frameLocator('iframe').first()
  const task = home.locator('td', { hasText: /SO\d+/ }).first()
  // Kept from before, because `task` means whichever cell comes first at the moment it is asked.
  const name = await task.innerText()
  await task.click()
  const dialog = home.getByRole('dialog').first()
  await button(dialog, '审批').click()
  await button(dialog, '转审').click()
  const people = home.getByRole('dialog', { name: '人员选择' })
  // Those who were found before can't be meant any more.
  await page.route(/getpersonjson/, (route) => setTimeout(() => void route.continue(), 500), { times: 1 })
  await write(people.getByRole('searchbox'), '李')
  await page.keyboard.press('Enter')
  await people.getByRole('checkbox').nth(1).click()
  // The name among the chosen shows that the tick went to a person of the new search.
  await people.getByRole('button', { name: /李娜娜/ }).waitFor()
  await button(people, '确 定').click()
  await dialog.waitFor({ state: 'hidden' })
  // With the task gone the next one moves up, and the first cell reads differently. The page isn't
  // reloaded, and has five seconds for it.
  await expect.poll(() => task.innerText(), { timeout: 5000 }).not.toBe(name)
})
