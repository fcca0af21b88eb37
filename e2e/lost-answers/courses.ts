/*
 * Walks through pages as people do, and hands the presses that change something on the server to
 * `lose`. A course is opened once, and its `walk` then runs for one way of losing answers after
 * another on the same page. So a walk has to end where the next can begin, and `time` keeps apart
 * the names and records that may be used only once. Within a walk the order counts, as later steps
 * work on what earlier ones have saved.
 */
import type { Page, Route } from 'playwright-core'
import { write } from '../hands'
import { button, field } from '../walks'

/**
 * Presses, and loses the answer of this operation. Who is told of a failure presses again, or does what `again` says.
 * Where that is null, the page sees by itself that the work is done.
 */
export type Lose = (
  operation: string,
  press: () => Promise<unknown>,
  again?: (() => Promise<unknown>) | null,
) => Promise<void>

export interface Course {
  person: string
  route: string
  /** `time` tells the ways apart in which answers are lost. */
  walk: (page: Page, lose: Lose, time: string) => Promise<void>
}

const dialog = (page: Page, name: string) => page.getByRole('dialog', { name, exact: true })

/**
 * The name may stand on several buttons, of which the first is taken; the operation is asked only
 * after 确定.
 */
async function confirmed(page: Page, name: string): Promise<void> {
  await button(page, name).first().click()
  await button(page, '确定').click()
}

async function tool(page: Page, name: string): Promise<void> {
  await button(page, '工具').click()
  await button(page, name).click()
}

async function writeOrder(page: Page, lose: Lose): Promise<void> {
  // A new order for each walk, so that nothing depends on the one before, which is deleted at the
  // end.
  await button(page, '新增').click()
  await write(field(page, '客户编码'), 'C0003')
  await page.keyboard.press('Enter')
  const lines = page.getByRole('group', { name: '订单明细' })
  // Rows of class `gap` hold no line of the order. Typing starts in the third cell, and Enter
  // follows each of the three texts.
  await lines.locator('tbody tr:not(.gap)').first().locator('td').nth(2).click()
  for (const text of ['P0101', '2', '10']) {
    await page.keyboard.type(text)
    await page.keyboard.press('Enter')
  }
  const file = { name: '报价.txt', mimeType: 'text/plain', buffer: Buffer.from('10') }
  const attach = () => page.getByLabel('点击、拖入或粘贴文件').setInputFiles(file)
  // The server does get this upload; only the page is told of a failure. That leaves a file in the
  // list that can be removed although the server holds it.
  const passUnheard = (route: Route) => route.fetch().then(() => route.fulfill({ status: 502 }))
  // Only the first upload is caught here. The second `attach` passes, so that `lose` can deal with
  // it.
  await page.route(/sysrun_savefile/, passUnheard, { times: 1 })
  await attach()
  await lose('sysrun_calloffupload', () => button(page, '移除 报价.txt').click())
  // After a failure the file is already in the list, so it is sent again from there instead of
  // being chosen twice.
  await lose('sysrun_savefile', attach, () => button(page, '重试 报价.txt').click())
  await lose('sysrun_savetempdata', () => tool(page, '暂存数据'))
  const save = () => button(page, '保存').click()
  // A second press within half a second counts as a double click.
  await lose('sysrun_savevodata', save, () => page.waitForTimeout(500).then(save))
  // This button tells that the order is saved; comments, tags and the flow need a saved one.
  await button(page, '修改').waitFor()
}

/** What people leave with a record. */
async function markOrder(page: Page, lose: Lose): Promise<void> {
  await page.getByRole('textbox', { name: '请输入评论内容' }).click()
  await write(page.locator('.ql-editor[contenteditable=true]'), '请尽快发货')
  await lose('sysrun_savecomment', () => button(page, '发送').click(), null)
  await lose('sysrun_savemystore', () => page.getByTitle('收藏').click(), null)
  // Opening the panel is part of the press, as the tags can be clicked only there.
  const tag = async () => {
    await page.getByTitle('标签选择').click()
    await page.locator('.panel .tag').first().click()
  }
  await lose('sysrun_savedatatag', tag, null)
  await page.keyboard.press('Escape')
  await button(page, '工具').click()
  await button(page, '内容转发').click()
  const forwarding = dialog(page, '转发')
  await forwarding.getByRole('checkbox').nth(1).check()
  await write(field(forwarding, '转发说明'), '请看')
  await lose('sysrun_savecirculate', () => button(forwarding, '确 定').click())
  await forwarding.waitFor({ state: 'hidden' })
}

export const courses: Course[] = [
  {
    person: 'sunyue',
    route: '/show?formid=order',
    async walk(page, lose) {
      await writeOrder(page, lose)
      await markOrder(page, lose)
      await lose('sysrun_flowcommit', () => confirmed(page, '提交'))
      // Submitting and taking back are the same operation, so it is lost twice, from two different
      // states.
      await lose('sysrun_flowcommit', () => confirmed(page, '撤销'))
      await lose('sysrun_deletevo', () => confirmed(page, '删除'))
    },
  },
  {
    person: 'zhaolei',
    route: '/show?formid=request',
    async walk(page, lose, time) {
      // A request that has been approved can't be approved again, so the first walk takes
      // `request-49` and later ones `request-59`.
      const key = time === '1' ? 'request-49' : 'request-59'
      // The script below calls `activehost` at once and would fail if the page had not set it yet.
      await page.waitForFunction('window.activehost')
      await page.evaluate(`activehost.loadVoucherData('${key}')`)
      await page.getByRole('radio', { name: '同意' }).check()
      await lose('sysrun_flowvery', () => button(page, '提交').click())
      await page.getByText('审批完毕').first().waitFor()
      // Otherwise the next walk could check the radio button of the request just finished.
      await page.getByRole('radio', { name: '同意' }).waitFor({ state: 'hidden' })
    },
  },
  {
    person: 'sheji',
    route: '/formdesign?formid=customer_list',
    async walk(page, lose, time) {
      await button(page, '拷贝').click()
      // The first walk names its copy 拷贝1, the second 拷贝2, so no name is taken twice.
      await write(field(page, '请输入窗体名称'), `拷贝${time}`)
      await lose('sysrun_copyform', () => field(page, '请输入窗体名称').press('Enter'))
      await page.getByText('现在打开拷贝吗').waitFor()
      // Declining to open the copy keeps the page on this design, where the data sets are edited
      // next.
      await page.keyboard.press('Escape')
      await button(page.getByRole('toolbar', { name: '数据集' }), '数据集管理').click()
      await button(dialog(page, '数据集管理'), '添加').click()
      const editor = dialog(page, '添加数据集')
      await write(field(editor, '数据集编号'), `set${time}`)
      await write(field(editor, '请求地址(标准版)'), 'prices')
      await editor.locator('.monaco-editor').click()
      // The text goes in at once without key presses, so the editor has no chance to complete or
      // indent it. It goes where the focus is, hence the click before.
      await page.keyboard.insertText('return obj')
      await lose('sysrun_savedatacollection', () => button(editor, '确 定').click(), null)
      await editor.waitFor({ state: 'hidden' })
      await button(dialog(page, '数据集管理'), '确 定').click()
    },
  },
  {
    person: 'sheji',
    route: '/designs',
    async walk(page, lose, time) {
      await button(page, '新建窗体 更多').click()
      await page.getByRole('menuitem', { name: '业务流程图' }).click()
      await write(field(page, '编号'), `new${time}`)
      await write(field(page, '名称'), '新图')
      await lose('sysrun_newdesign', () => button(page, '确 定').click())
    },
  },
  {
    person: 'sheji',
    route: '/workflow?voucherno=request',
    async walk(page, lose) {
      // Saving waits until the steps of the flow are drawn.
      await page.getByRole('group', { name: /审批/ }).first().waitFor()
      await lose('sysrun_saveflowdata', () => button(page, '保存').click(), null)
      await lose('sysrun_pubflowdata', () => confirmed(page, '发布'))
    },
  },
  {
    person: 'sunyue',
    route: '/show?formid=order_list',
    async walk(page, lose, time) {
      await button(page, '查询 更多').click()
      await page.getByRole('menuitem', { name: '条件另存' }).click()
      await write(page.getByPlaceholder('名称'), `条件${time}`)
      // Enter goes to whatever has the focus, which is still the name field just written in. A
      // second press relies on that too.
      await lose('saveuserdeffilter', () => page.keyboard.press('Enter'))
    },
  },
  {
    person: 'sunyue',
    route: '/mailbox/mailwrite',
    async walk(page, lose) {
      await page.getByRole('link', { name: '写信' }).click()
      await page.getByText('内部邮件').click()
      const people = page.getByRole('combobox', { name: '收件人' })
      await write(people, 'zhangwei')
      // Enter picks a person only once the list of options is there.
      await page.getByRole('option').first().waitFor()
      await people.press('Enter')
      await write(page.getByLabel('主题'), '新样品')
      await write(field(page, '正文'), '请看图片')
      // The letter is saved as it stands before it is sent, so both operations meet the same
      // letter.
      await lose('savemail', () => page.keyboard.press('Control+s'))
      await lose('sendmail', () => button(page, '发送').first().click())
    },
  },
]
