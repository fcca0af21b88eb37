/*
 * Walks through the ways of leaving a page that holds something unsaved: Back, another address, a
 * closed tab, the next record, an abandoned edit, and a save still under way. Where a question is
 * answered, 取消 has to keep both the input and the place, and 确定 lets them go. A page that stays
 * loaded asks with a dialog of its own, found by its text, while a closing tab asks with the
 * browser's, caught as a `dialog` event. Each walk opens its own page, but they share one server
 * and its records.
 */
import { expect, test } from 'vitest'
import { openInFront, pressBack, write } from './hands'
import { signIn } from './harness'
import { button, prepareWalks } from './walks'

const { server, openPage, openAs } = prepareWalks()

test('a phone asks before it leaves a record that is being filled in', async () => {
  const page = await openPage(390)
  const click = (name: string) => page.getByRole('button', { name, exact: true }).click()
  // Waits until the question is gone, so that the next step cannot meet the one just answered.
  const answer = async (name: string) => {
    await click(name)
    await page.getByText('数据未保存').waitFor({ state: 'hidden' })
  }
  const back = () => pressBack(page)
  await page.goto(server.page('/app'))
  await signIn(page, 'zhangwei')
  await click('客户档案')

  await click('新增客户')
  const inDialog = page.getByRole('dialog').getByRole('textbox', { name: '客户编码' })
  await write(inDialog, 'C1')
  await back()
  await answer('取消')
  expect(await inDialog.inputValue()).toBe('C1')
  // As Escape does, it closes one thing at a time.
  await back()
  await page.getByText('数据未保存').waitFor()
  // This Back takes away the question alone, which counts as a no: C1 is still in the dialog, and
  // it takes a third Back to be asked again.
  await back()
  await page.getByText('数据未保存').waitFor({ state: 'hidden' })
  expect(await inDialog.inputValue()).toBe('C1')
  await back()
  await answer('确定')

  await page.goto(server.page('/show?formid=order&isnew=1'))
  await page.waitForFunction("window.activehost?.vostate === 'add'")
  await page.getByRole('combobox', { name: '订单日期' }).click()
  await page.locator('.pop-panel').waitFor()
  await back()
  await page.locator('.pop-panel').waitFor({ state: 'detached' })
  // Back was used up by the open panel, so the form is still the page shown.
  expect(page.url()).toContain('formid=order')

  // The browser asks by itself only when it loads another page.
  await page.goto(server.page('/show?formid=customer&isnew=1'))
  const field = page.getByRole('textbox', { name: '客户编码' })
  await write(field, 'C2')
  await page.goto(server.page('/app'))
  await answer('取消')
  expect(await field.inputValue()).toBe('C2')
  // By the time a page hears of a Back, the address has already changed. After the no it has to be
  // put back, hence the wait for the URL.
  await back()
  await answer('取消')
  await page.waitForURL(/formid=customer/)
})

test('a question goes with its page, as a no', async () => {
  const page = await openAs('sunyue', '/show?formid=order&key=order-2000')
  await page.waitForFunction("window.activehost?.data?.keyid === 'order-2000'")
  await button(page, '删除').click()
  const question = page.getByText('确定要删除当前单据吗')
  await question.waitFor()
  await page.goto(server.page('/show?formid=order&isnew=1'))
  await question.waitFor({ state: 'detached' })
  // The notice shows that the open question was settled as a no, not left hanging when its page
  // went.
  await page.getByText('操作已取消').waitFor()
})

test('a number typed last is asked about, also when its tab is closed from another one', async () => {
  const page = await openAs('sunyue', '/show?formid=product&isnew=1')
  // Nothing else is filled in or pressed after the number, so it has to count as a change without
  // a further step in the form.
  await write(page.locator('input[inputmode=decimal]:read-write').first(), '125')
  await openInFront(page)
  // Listening starts before the close, because the question may come up at once. If none comes,
  // this wait runs into its time limit and the walk fails.
  const question = page.waitForEvent('dialog')
  // A plain `close` skips the page's `beforeunload` handlers, and there would be no question to
  // wait for.
  await page.close({ runBeforeUnload: true })
  await (await question).accept()
})

test('a choice typed last into a design is asked about', async () => {
  const page = await openAs('sheji', '/formdesign?formid=customer')
  await page.getByText('客户名称').first().click()
  await write(page.getByRole('combobox', { name: '绑定字段名' }), '行业(ctrade)')
  const question = page.waitForEvent('dialog')
  await page.close({ runBeforeUnload: true })
  await (await question).accept()
})

test('a comment keeps each letter, and stays with its record until its writer lets it go', async () => {
  const page = await openAs('sunyue', '/show?formid=order&key=order-2000')
  const box = page.getByRole('textbox', { name: '请输入评论内容' })
  // The click lands in a plain box that an editor replaces. At 40 ms a key, the 8 characters take
  // about 320 ms, so the change can fall between two of them and must lose none.
  await box.click()
  // Its editor comes meanwhile.
  await page.keyboard.type('FOR 2000', { delay: 40 })
  const written = page.locator('.ql-editor[contenteditable=true]')
  await expect.poll(() => written.innerText()).toBe('FOR 2000')
  // The same step to the previous record twice: 取消 stays at order-2000 with the text, 确定 goes on
  // to order-1999, whose box has to be empty.
  for (const [answer, key] of [
    ['取消', 'order-2000'],
    ['确定', 'order-1999'],
  ] as const) {
    expect(await written.innerText()).toBe('FOR 2000')
    await page.getByRole('button', { name: '上一张', exact: true }).click()
    await page.getByRole('button', { name: answer, exact: true }).click()
    await expect.poll(() => page.evaluate('activehost.data.keyid')).toBe(key)
  }
  await expect.poll(() => box.inputValue()).toBe('')
})

test('a removed file is back when the edit is given up, and gone with the save', async () => {
  const page = await openAs('sunyue', '/show?formid=order&key=order-2000')
  // The button that removes the file stands for the file itself: it is there as long as the file
  // is listed.
  const shown = button(page, '删除 报价.txt')
  const press = async (name: string) => {
    await button(page, name).click()
    await page.getByRole('dialog').getByRole('button', { name: '确定', exact: true }).click()
  }
  await button(page, '修改').click()
  const file = { name: '报价.txt', mimeType: 'text/plain', buffer: Buffer.from('100') }
  await page.getByLabel('点击、拖入或粘贴文件').setInputFiles(file)
  await shown.waitFor()
  // What an edit itself has brought goes at once.
  await button(page, '保存').click()
  await expect.poll(() => page.evaluate('activehost.vostate')).toBe('browse')
  // The wait for the file list starts together with the reload, so its answer cannot be missed.
  await Promise.all([page.waitForResponse(/sysrun_getfiles/), page.reload()])
  await button(page, '修改').click()
  // The first round removes the file and gives up, and after the reload it is listed again (1).
  // The second removes it and saves, and it stays away (0). The order matters, since the second
  // round needs the file that the first one kept.
  for (const end of ['放弃', '保存']) {
    await press('删除 报价.txt')
    await shown.waitFor({ state: 'detached' })
    // 放弃 asks for a confirmation and 保存 does not, so only the former goes through `press`.
    if (end === '放弃') await press(end)
    else await button(page, end).click()
    await expect.poll(() => page.evaluate('activehost.vostate')).toBe('browse')
    await Promise.all([page.waitForResponse(/sysrun_getfiles/), page.reload()])
    await button(page, '修改').click()
    expect(await shown.count()).toBe(end === '放弃' ? 1 : 0)
  }
})

test('whoever leaves during a save is asked when it fails, and only then', async () => {
  const page = await openAs('sunyue', '/show?formid=customer&isnew=1')
  const question = page.getByText('数据未保存')
  const leave = async (code: string) => {
    await write(page.getByRole('textbox', { name: '客户编码' }), code)
    await write(page.getByRole('textbox', { name: '客户名称' }), '迟来客户')
    // The route handler puts in here what lets the held request go on. With `times: 1` it holds a
    // single save, so each call of `leave` sets up its own.
    let goOn = () => {}
    await page.route(/savevodata/, (route) => void (goOn = () => void route.continue()), { times: 1 })
    const sent = page.waitForRequest(/savevodata/)
    await page.getByRole('button', { name: '保存', exact: true }).click()
    await sent
    await page.evaluate(`location.hash = '#/mywork'`)
    // That no question comes can't be waited for, so the walk gives it 300 ms to appear while the
    // save is still held.
    await page.waitForTimeout(300)
    expect(await question.count()).toBe(0)
    goOn()
  }
  // This save fails, so the question comes after it. 取消 keeps the form open, and the second call
  // writes over the same fields.
  await leave('C0001')
  await question.waitFor()
  await page.getByRole('button', { name: '取消', exact: true }).click()
  await question.waitFor({ state: 'hidden' })
  await leave('LATE')
  await page.getByRole('button', { name: '审批', exact: true }).waitFor()
})

test('a written mail that Back may not leave stays where it is', async () => {
  const page = await openAs('sunyue', '/mailbox/myrec')
  await page.getByRole('link', { name: '写信' }).click()
  await write(page.getByLabel('主题'), '未完')
  // Each round begins by checking that the address still names the mail: two refusals must leave
  // it there, and only 确定 goes to the inbox.
  for (const answer of ['取消', '取消', '确定']) {
    expect(page.url()).toContain('/mailwrite')
    // Impatience asks once, and each step is taken back.
    await page.evaluate(() => {
      // `history.back()` only asks for a step and returns, so all three are under way before
      // anyone can answer.
      for (let press = 0; press < 3; press++) history.back()
    })
    await page.getByRole('button', { name: answer, exact: true }).click()
    await page.getByText('数据未保存').waitFor({ state: 'hidden' })
  }
  await page.getByRole('heading', { name: '收件箱' }).waitFor()
})
