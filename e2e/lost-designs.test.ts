/*
 * Checks in the browser that designers can simply press again when an answer is lost. `loseAnswer`
 * lets the server do its work once and puts an error in place of its reply, and `pressTwice`
 * presses, waits for that error, changes something and presses again. What is there at the end
 * must match the last state of the page, without leftovers of the first press.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { write } from './hands'
import { button, field, prepareWalks } from './walks'

const { openAs } = prepareWalks()

const dialog = (page: Page, name: string) => page.getByRole('dialog', { name, exact: true })

/** The server works, and a gateway answers in its place. */
const loseAnswer = (page: Page, operation: string) =>
  page.route(
    new RegExp(operation),
    async (route) => {
      // Without this the server would never get the request, and nothing would have been made that
      // a repeat could double.
      await route.fetch()
      await route.fulfill({ status: 502 })
    },
    { times: 1 },
  )

/** Presses once for nothing, changes something, and presses again. */
async function pressTwice(
  page: Page,
  operation: string,
  press: () => Promise<void>,
  change?: () => Promise<void>,
) {
  await loseAnswer(page, operation)
  await press()
  // The second press must not overtake the failure of the first.
  await page.getByText('服务器错误').last().waitFor()
  await change?.()
  await press()
}

test('what designers make while answers get lost is there once, as they left it', async () => {
  const list = await openAs('sheji', '/designs')
  await list
    .getByRole('navigation')
    .getByRole('button', { name: /^业务流程图/ })
    .click()
  await button(list, '新建业务流程图').click()
  const naming = dialog(list, '新建业务流程图')
  const name = async (text: string) => {
    await write(field(naming, '编号'), text)
    await write(field(naming, '名称'), text)
  }
  await name('lost-a')
  await pressTwice(
    list,
    'sysrun_newdesign',
    () => button(naming, '确 定').click(),
    () => name('lost-b'),
  )
  await naming.waitFor({ state: 'hidden' })

  const form = await openAs('sheji', '/formdesign?formid=customer')
  const copying = dialog(form, '提示')
  await button(form, '拷贝').click()
  await write(field(copying, '请输入窗体名称'), 'lost-c')
  await pressTwice(
    form,
    'sysrun_copyform',
    () => button(copying, '确定').click(),
    () => write(field(copying, '请输入窗体名称'), 'lost-d'),
  )
  await form.getByText('已拷贝为“lost-d”').waitFor()
  await button(form, '取消').last().click()

  // Here one press has to do: the page must reach its success message although the first answer
  // was lost.
  await loseAnswer(form, 'vue_savedesignmodel')
  await button(form, 'Form属性').click()
  await write(field(form, '标题'), 'lost-e')
  await button(form, '保存').first().click()
  await form.getByText('保存成功').waitFor()

  await list.reload()
  await write(field(list, '搜索名称或编号'), 'lost-')
  const titles = async () => (await list.locator('td.title').allInnerTexts()).sort()
  // The list is compared whole, so lost-a or lost-c beside their successors would fail. Polling
  // gives the search time to filter.
  await expect.poll(titles).toEqual(['lost-b', 'lost-d', 'lost-e'])
})

test('an approval flow whose publication was not answered is told as published, also after a reload', async () => {
  const page = await openAs('sheji', '/workflow?voucherno=order')
  const isOpen = () => page.getByRole('group', { name: /销售经理审批/ }).waitFor()
  await isOpen()
  await button(page, '横向扩展').click()
  await button(page, '保存').click()
  await page.getByText('保存成功').waitFor()
  await pressTwice(
    page,
    'sysrun_pubflowdata',
    async () => {
      await button(page, '发布').click()
      await button(page, '确定').click()
    },
    async () => {
      // After a reload the page remembers nothing of the first press, so the second must succeed
      // with what the server knows.
      await page.reload()
      await isOpen()
    },
  )
  await page.getByText('发布成功').waitFor()
})
