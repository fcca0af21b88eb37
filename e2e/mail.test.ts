/*
 * Walks through the mailbox in real browser pages, on the desktop and on a phone. The first test
 * follows one mail through draft, sending, answer and forwarding between two people, and its steps
 * build on each other. The others stand alone and look at attachments, hints, messages that lie in
 * the way, the editor's keys and foreign markup. Where a reply of the server has to be special,
 * the test replaces or alters it by a route.
 */
import { readFile } from 'node:fs/promises'
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { compose, pressBack, write } from './hands'
import { signIn } from './harness'
import { button, field, prepareWalks } from './walks'

const { server, openAs, openPhone } = prepareWalks()

const onePixel =
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='
const picture = { name: '样品.png', mimeType: 'image/png', buffer: Buffer.from(onePixel, 'base64') }
/**
 * Compared byte for byte after the download, so any conversion to text on the way would show.
 */
const list = {
  name: '清单.bin',
  mimeType: 'application/octet-stream',
  buffer: Buffer.from([0, 255, 13, 10, 26]),
}

/**
 * Enter takes a suggestion, so one has to be there before the key is pressed.
 */
async function address(place: Page | Locator, person: string): Promise<void> {
  const people = place.getByRole('combobox', { name: '收件人' })
  await write(people, person)
  await place.getByRole('option').first().waitFor()
  await people.press('Enter')
}

/**
 * The button is sought within `place`, which may be a dialog, but the message on the whole page,
 * as it can appear outside.
 */
async function send(place: Page | Locator, page: Page): Promise<void> {
  await button(place, '发送').first().click()
  await page.getByText('发送成功!').waitFor()
}

/**
 * Loads the inbox anew, so mails that came in meanwhile are listed. The exact title keeps 新样品 from
 * matching Fw:新样品.
 */
async function openMail(page: Page, title: string): Promise<Locator> {
  await page.goto(server.page('/mailbox/myrec'))
  await page.getByText(title, { exact: true }).first().click()
  return page.getByRole('dialog', { name: '邮件查看' })
}

test('a mail is drafted, sent, read, answered and forwarded', async () => {
  const writer = await openAs('sunyue', '/mailbox/mailwrite')
  await writer.getByText('内部邮件').click()
  await address(writer, 'zhangwei')
  await write(writer.getByLabel('主题'), '新样品')
  await field(writer, '正文').waitFor()
  // Leads from the subject into the editor, where `compose` then types. The editor has to be there
  // first.
  await writer.keyboard.press('Tab')
  await compose(writer, 'kan', '请看图片：')
  // Waiting begins before the click, or the event could pass unnoticed.
  const chooser = writer.waitForEvent('filechooser')
  await button(writer, '图片').click()
  await (await chooser).setFiles(picture)
  await field(writer, '正文').locator('img').waitFor()
  await writer.getByLabel('附件').locator('input').setInputFiles(list)
  await button(writer, '打包下载').waitFor()
  // A key saves also what is being typed.
  await write(writer.getByRole('combobox', { name: '抄送' }), 'lina')
  await writer.keyboard.press('Control+s')
  await writer.getByText('保存成功').waitFor()

  // After a reload, what the draft shows can come only from what was saved.
  await writer.reload()
  await writer.getByRole('link', { name: '草稿箱' }).click()
  await writer.getByRole('row', { name: '新样品' }).getByRole('button', { name: '查看' }).click()
  const draft = writer.getByRole('dialog', { name: '邮件草稿' })
  await draft.getByText('[zhangwei]张唯一').waitFor()
  // This name was typed but never picked from the suggestions, and the save has to have resolved
  // it.
  await draft.getByText('[lina]李娜娜').waitFor()
  await draft.getByText('清单.bin').waitFor()
  expect(await field(draft, '正文').innerText()).toContain('请看图片')
  await send(draft, writer)

  const reader = await openAs('zhangwei', '/mailbox/myrec')
  const mail = await openMail(reader, '新样品')
  const body = reader.frameLocator('iframe[title=邮件正文]')
  await body.getByText('请看图片').waitFor()
  // A picture that fails to load has a natural width of 0, so 1 shows that it arrived and was
  // decoded.
  expect(await body.locator('img').evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(1)
  // Listens on the context, so a download counts also when another page starts it.
  const download = reader.context().waitForEvent('download')
  await mail.getByRole('link', { name: '清单.bin' }).click()
  expect(await readFile(await (await download).path())).toEqual(list.buffer)

  await button(mail, '回复').first().click()
  const answer = reader.getByRole('dialog', { name: '邮件发送' })
  await answer.getByText('[sunyue]孙悦').first().waitFor()
  // Puts the caret before the quoted mail, so the answer stands above it.
  await field(answer, '正文').press('Control+Home')
  await reader.keyboard.type('样品很好')
  await send(answer, reader)

  // What is removed from the forwarded mail stays with the original.
  await button(await openMail(reader, '新样品'), '转发')
    .first()
    .click()
  const forward = reader.getByRole('dialog', { name: '邮件发送' })
  await address(forward, 'sunyue')
  await write(forward.getByLabel('主题'), '转给你')
  await forward.getByRole('button', { name: '删除 清单.bin' }).click()
  await button(reader, '确定').click()
  await reader.getByText('删除成功').waitFor()
  await send(forward, reader)
  await (await openMail(reader, '新样品')).getByRole('link', { name: '清单.bin' }).waitFor()

  const answered = await openMail(writer, 'Fw:新样品')
  await writer.frameLocator('iframe[title=邮件正文]').getByText('样品很好').waitFor()
  // `count` does not wait, so the text of the mail is awaited first. An answer carries no files of
  // the original.
  expect(await answered.getByRole('link').count()).toBe(0)
  await writer.keyboard.press('Escape')
  const forwarded = await openMail(writer, '转给你')
  await writer.frameLocator('iframe[title=邮件正文]').getByText('转发邮件信息').waitFor()
  expect(await forwarded.getByRole('link').count()).toBe(0)
})

test('on a phone a file of an unsent mail opens, and Back leads to the mail again', async () => {
  const page = await openPhone()
  await page.goto(server.page('/login'))
  await signIn(page, 'sunyue')
  await page.waitForURL(/#\/index$/)
  await page.goto(server.page('/mailbox/mailwrite'))
  await write(page.getByLabel('主题'), '价格')
  const prices = { name: '价格.txt', mimeType: 'text/plain', buffer: Buffer.from('三元一件') }
  await page.getByLabel('附件').locator('input').setInputFiles(prices)
  await page.getByText('价格.txt').tap()
  const viewer = page.getByRole('dialog', { name: '文档查看' })
  await viewer.frameLocator('iframe').getByText('三元一件').waitFor()
  await pressBack(page)
  await viewer.waitFor({ state: 'hidden' })
  // The subject was never saved, so it is still there only if Back closed the viewer without
  // leaving the page.
  expect(await page.getByLabel('主题').inputValue()).toBe('价格')
})

test('whoever has no mail account reads it before a mail is written', async () => {
  const page = await openAs('wufang', '/mailbox/mailwrite')
  await page.getByText('只能写给同事').waitFor()
  await page.getByText('内部邮件').click()
  // The hint goes away once the mail is marked as internal, because then no account is needed.
  await page.getByText('只能写给同事').waitFor({ state: 'hidden' })
})

test('a message that lies over a button keeps nobody from pressing it', async () => {
  const page = await openAs('sunyue', '/mailbox/mailwrite')
  let saves = 0
  await page.route(/savemail/, (route) => {
    saves++
    // The repeated text makes the message large enough to reach the button. The refusal keeps the
    // draft unsaved, so a second press has to ask again.
    return route.fulfill({ json: { bsuc: false, msg: '这封草稿现在不能保存，'.repeat(20) } })
  })
  const save = button(page, '存草稿').first()
  await save.click()
  // It slides in.
  await page.locator('.el-message').evaluate(async (message) => {
    // Until the message has come to rest, the button might still be free, and the click would
    // prove nothing.
    for (const { finished } of message.getAnimations()) await finished
  })
  // A click waits until nothing else would receive it, so a message that stays in the way runs
  // into the time limit.
  await save.click({ timeout: 1500 })
  await expect.poll(() => saves).toBe(2)
})

test('keys do with a selected picture what they do with text', async () => {
  const page = await openAs('sunyue', '/mailbox/mailwrite')
  const text = field(page, '正文')
  const image = text.locator('img')
  const frame = page.locator('#editor-resizer')
  await write(text, '前后')
  // Puts the caret between the two characters, where the picture is to go.
  await text.press('ArrowLeft')
  const chooser = page.waitForEvent('filechooser')
  await button(page, '图片').click()
  // A screenshot serves as the picture because a single pixel would be hard to click.
  const buffer = await page.screenshot({ clip: { x: 0, y: 0, width: 200, height: 100 } })
  await (await chooser).setFiles({ ...picture, buffer })
  await image.click()
  await frame.waitFor()
  await page.keyboard.press('Delete')
  // Picture and selection frame must both be gone, with the text on either side untouched.
  expect([await image.count(), await frame.count(), await text.innerText()]).toEqual([0, 0, '前后'])
  // Undo brings the picture back for the next case, where a typed character takes its place.
  await page.keyboard.press('Control+z')
  await image.click()
  await image.click()
  await page.keyboard.press('Backspace')
  await page.keyboard.type('中')
  expect([await image.count(), await frame.count(), await text.innerText()]).toEqual([0, 0, '前中后'])
  // Hands the editor a paste event with its own data, so the test does not depend on the clipboard
  // of the system.
  const pasteTable = () =>
    text.evaluate((place) => {
      const clipboardData = new DataTransfer()
      clipboardData.setData('text/html', '<table><tr><td>单价</td></tr></table>')
      place.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
    })
  await pasteTable()
  await text.getByText('单价').click()
  await text.getByText('单价').click()
  await page.keyboard.press('Delete')
  // Line breaks are dropped because `innerText` puts them around tables and paragraphs, and only
  // the order of the characters matters.
  const letters = async () => (await text.innerText()).replaceAll('\n', '')
  expect(await letters()).toBe('前中后')

  // A table that everything begins with.
  await page.keyboard.press('Control+a')
  // Everything is selected, so the table replaces it and nothing is left before or after where a
  // caret could stand.
  await pasteTable()
  await page.keyboard.type('后')
  await page.keyboard.press('Control+Home')
  await page.keyboard.type('前')
  // Typing must have found a place on both sides of the table.
  expect(await letters()).toBe('前单价后')
  await text.getByText('单价').click()
  await page.keyboard.press('ArrowRight')
  await page.keyboard.type('中')
  expect(await letters()).toBe('前单价中后')
  await text.getByText('单价').click()
  // With the table selected, the key must still take in the whole text, so that 新 replaces all of
  // it.
  await page.keyboard.press('Control+a')
  await page.keyboard.type('新')
  expect(await letters()).toBe('新')
})

test('writing on a hostile mail runs nothing, covers nothing and loads nothing', async () => {
  const page = await openAs('sunyue', '/mailbox/myrec')
  const asked: string[] = []
  page.on('request', (request) => asked.push(request.url()))
  // Each place in the mail gets an address of its own, so a failure shows which of them was
  // loaded.
  const far = (name: string) => `${server.origin}/hostile/${name}`
  const layer = `position:fixed;inset:0;z-index:99999;background:red url(${far('layer')})`
  await page.route(/type=maildata1/, async (route) => {
    // The real reply is fetched and only some fields are replaced, so the rest keeps the form that
    // the page expects.
    const response = await route.fetch()
    const reply = (await response.json()) as { result: Record<string, string> }
    reply.result.title = reply.result.mailfrom = '<img src=x onerror="ran=1">'
    reply.result.content = `<style>@import url(${far('sheet')})</style><script>ran=1</script>Kind regards
      <img src="${far('picture')}" onerror="ran=1"><div style="${layer}">over</div><iframe src="${far('frame')}"></iframe>
      <table background="${far('table')}"><tr><td style="${layer}">cell<img src="${far('cell')}"></td></tr></table>`
    await route.fulfill({ response, json: reply })
  })
  await button(page, '查看').first().click()
  await button(page, '转发').first().click()
  const text = field(page.getByRole('dialog', { name: '邮件发送' }), '正文')
  await text.getByText('Kind regards').waitFor()
  await text.press('Control+Home')
  await page.keyboard.type('Look:')
  // This click also shows that the layer covers nothing: it would get the click in place of the
  // button, and the test would time out.
  await button(page, '存草稿').first().click()
  await page.getByText('保存成功').waitFor()
  expect(asked.filter((address) => address.includes('hostile'))).toEqual([])
  // Every script in the mail sets `ran` as a global, so its absence from `window` shows that none
  // was executed.
  expect(await page.evaluate(() => 'ran' in window)).toBe(false)
})
