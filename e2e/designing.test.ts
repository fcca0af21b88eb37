/*
 * Tests the form designer with mouse, keyboard and finger. The first test draws a form from a data
 * model, gives it two buttons with scripts, lets a clerk store a record through them and restarts
 * the server to see that design and record remain. The other two take the design of the order form
 * and check what must not change: stray clicks and second clicks are judged by the design as it is
 * stored, swipes and broken-off drags by the sequence of the controls on the canvas.
 */
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { walkControls, type ControlDescriptor } from '@common/design'
import { doubleClick, dragBy, moveFinger, write } from './hands'
import { button, dragTo, field, prepareWalks } from './walks'

const { server, openAs } = prepareWalks()

const dialog = (page: Page, name: string) => page.getByRole('dialog', { name, exact: true })

/**
 * The model's name serves as the number of the data set too. The new entry must show in the
 * manager's list before that dialog is confirmed.
 */
async function addDataSet(page: Page, model: string): Promise<void> {
  await button(page.getByRole('toolbar', { name: '数据集' }), '数据集管理').click()
  await button(dialog(page, '数据集管理'), '添加').click()
  const editor = dialog(page, '添加数据集')
  await write(field(editor, '数据集编号'), model)
  await editor.getByRole('radio', { name: '数据模型', exact: true }).check()
  await button(editor, '选择数据模型编号').click()
  await dialog(page, '数据模型选择').getByRole('gridcell', { name: model, exact: true }).click()
  await button(editor, '确 定').click()
  await dialog(page, '数据集管理').getByRole('cell', { name: model, exact: true }).waitFor()
  await button(dialog(page, '数据集管理'), '确 定').click()
}

/** Gives the dialog in which its script stands. */
async function addButton(page: Page, canvas: Locator, caption: string, kind: string, script: string) {
  await dragTo(page.getByRole('tabpanel', { name: '工具箱' }).getByText('按钮', { exact: true }), canvas)
  // What was dropped is selected, wherever it lies.
  const properties = page.getByRole('tabpanel', { name: '属性' })
  await write(field(properties, '文字描述'), caption)
  await properties.getByRole('radio', { name: kind, exact: true }).check()

  await page.getByRole('tab', { name: '事件' }).click()
  await button(page, '点击事件').click()
  const editor = page.getByRole('dialog', { name: /^事件-按钮点击/ })
  // The click puts the cursor into the editor. `insertText` then enters the script in one piece
  // without key presses, so no shortcut of the page or the editor can react to it.
  await editor.locator('.monaco-editor').first().click()
  await page.keyboard.insertText(script)
  return editor
}

test('a form is drawn on an empty canvas, a clerk works in it, and both outlast the server', async () => {
  const designer = await openAs('sheji', '/formdesign?formid=walk')
  const canvas = designer.getByRole('application', { name: '画布' })
  await canvas.waitFor()

  await addDataSet(designer, 'request')
  const data = designer.getByRole('tabpanel', { name: '数据集' })
  // A click on a data set unfolds its fields, which can then be dragged.
  await button(data, '采购申请[request]').click()
  await dragTo(button(data, '申请原因'), canvas)
  await dragTo(button(data, '备注'), canvas)
  await button(data, '申请明细[request_lines]').click()
  await dragTo(button(data, '申请明细'), canvas)

  // A click on a control mostly lands in its input, which takes a default value.
  const remarks = canvas.getByRole('group', { name: '备注' }).getByRole('textbox')
  await remarks.click()
  await designer.keyboard.press('Control+c')
  await designer.getByText('复制成功').waitFor()
  // Copy and paste must act on the control although the cursor is in its input. Two empty inputs
  // afterwards show that a second control came and that no text was pasted into the first.
  await designer.keyboard.press('Control+v')
  await designer.getByText('粘贴成功').waitFor()
  expect([await remarks.first().inputValue(), await remarks.last().inputValue()]).toEqual(['', ''])
  // Deleting asks in a browser dialog. Playwright dismisses such dialogs when nobody listens,
  // which would keep the control, so the answer is set up before the key is pressed.
  designer.once('dialog', (question) => void question.accept())
  // Escape leaves the input. Without it Delete would edit the text there and the control would
  // stay.
  await designer.keyboard.press('Escape')
  await designer.keyboard.press('Delete')
  await expect.poll(() => remarks.count()).toBe(1)

  await designer.getByRole('tab', { name: '工具箱' }).click()
  const opening = await addButton(designer, canvas, '开单', '新增', 'await this.form.addVoucher()')
  await button(opening, '确 定').click()
  // The first call of `addButton` left the event tab in front, and the second needs the caption
  // field of this one.
  await designer.getByRole('tab', { name: '属性' }).click()
  // The clerk never fills in 备注 herself. Its text after the restart therefore proves that this
  // script ran before the save.
  const save = "this.form.data.cmemo = '由脚本填写'\nawait this.form.saveVoucher()"
  await addButton(designer, canvas, '存单', '保存', save)
  // It keeps the script that is still being written.
  await designer.keyboard.press('Control+s')
  await designer.getByText('保存成功').waitFor()

  const clerk = await openAs('sunyue', '/show?formid=walk')
  await button(clerk, '开单').click()
  await write(field(clerk, '申请原因'), '新店开张')
  const cells = clerk
    .getByRole('group', { name: '申请明细' })
    .locator('tbody tr:not(.gap)')
    .first()
    .locator('td')
  // Behind the box to tick.
  await cells.nth(1).click()
  await clerk.keyboard.type('P0101')
  await clerk.keyboard.press('Enter')
  await button(clerk, '存单').click()
  // The record is back in browse state when the save has ended, and its key is read after that.
  await expect.poll(() => clerk.evaluate<unknown>('activehost.vostate')).toBe('browse')
  const key = String(await clerk.evaluate<unknown>('activehost.data.keyid'))

  // What was held just in the server's memory is gone after this, so the checks below see what was
  // written to storage.
  await server.stop()
  await server.start()
  await clerk.goto(server.page(`/show?formid=walk&key=${key}`))
  await expect.poll(() => field(clerk, '申请原因').inputValue()).toBe('新店开张')
  expect(await field(clerk, '备注').inputValue()).toBe('由脚本填写')
  await designer.goto(server.page('/formdesign?formid=walk&again=1'))
  // Five controls were left on the canvas: two fields, the table and two buttons. The pasted copy
  // was deleted.
  await expect.poll(() => canvas.getByRole('group').count()).toBeGreaterThan(4)
})

test('clicks that select, and second clicks on what has just come, change nothing in a design', async () => {
  const page = await openAs('sheji', '/formdesign?formid=order')
  /** The controls and columns that are stored, with their default values. */
  async function stored(): Promise<string[]> {
    // The wait for the reply starts together with the reload, because the reply may arrive before
    // the reload is over.
    const [reply] = await Promise.all([page.waitForResponse(/getdesignmodel/), page.reload()])
    const { result } = (await reply.json()) as { result: { formcontrols: string } }
    // The controls are a JSON text within the JSON reply, so they are parsed a second time.
    const { list } = JSON.parse(result.formcontrols) as { list: ControlDescriptor[] }
    // A missing default value joins as nothing: the column 规格型号 without one gives `规格型号=`, the
    // very entry that is taken out below.
    return Array.from(walkControls(list), ({ title, label, options }) =>
      [title ?? label, options?.defaultValue].join('='),
    )
  }
  const canvas = page.getByRole('application', { name: '画布' })
  const urgent = canvas.getByRole('group', { name: '加急' })
  await urgent.waitFor()
  const before = await stored()
  const place = await urgent.getByRole('switch').boundingBox()
  // Clicks right on the switch, which must select the control and not flip its default value. A
  // flipped switch would show in the stored entry after the equals sign.
  await page.mouse.click((place?.x ?? 0) + 10, (place?.y ?? 0) + 10)
  // The title written here belongs to the selected control, so the new name also proves that the
  // click selected 加急.
  await write(field(page, '标题'), '特急')

  // The handles for copying and deleting come under the pointer.
  const phone = canvas.getByRole('group', { name: '电话' })
  await doubleClick(phone, { x: 180, y: 27 })

  await canvas.getByRole('group', { name: '订单明细' }).last().click()
  const columns = page.getByRole('group', { name: '列设置', exact: true }).getByRole('listitem')
  // When the column goes, the next one can move under the pointer. The second click must not
  // delete that one as well.
  await doubleClick(button(columns.filter({ hasText: '规格型号' }), '删除'))
  await button(page, '保存').first().click()
  await page.getByText('保存成功').waitFor()
  // Exactly two differences are allowed: one column gone and one title changed. All other entries
  // must be the same and in the same sequence.
  const meant = before.filter((entry) => entry !== '规格型号=')
  expect(await stored()).toEqual(meant.map((entry) => entry.replace('加急', '特急')))
})

test('a swipe scrolls the canvas, a finger that has rested moves a control, and a drag that is given up nothing', async () => {
  const page = await openAs('sheji', '/formdesign?formid=order')
  const canvas = page.getByRole('application', { name: '画布' })
  const remarks = canvas.getByRole('group', { name: '备注', exact: true })
  const caption = remarks.getByText('备注', { exact: true })
  // The labels of all groups in document order, joined by commas. Moving a control changes this
  // text, while scrolling does not.
  const order = () =>
    canvas.getByRole('group').evaluateAll((all) => all.map(({ ariaLabel }) => ariaLabel).join())
  const inView = () => remarks.evaluate((element) => element.scrollIntoView({ block: 'center' }))
  await inView()
  const before = await order()

  const { y = 0 } = (await remarks.boundingBox()) ?? {}
  // Without a rest the finger scrolls: of the 200 pixels it travels, more than 100 must arrive as
  // movement of the canvas.
  await moveFinger(caption, [0, -200])
  expect((await remarks.boundingBox())?.y).toBeLessThan(y - 100)
  // The swipe has moved the control, so it is brought back to the middle before the next gesture
  // starts on it.
  await inView()
  // Three drags that must come to nothing: a finger that rests first but goes 1,000 pixels up, a
  // mouse drag ended by Escape, and a mouse drag just as far up.
  await moveFinger(caption, [0, -1000], 500)
  await dragBy(caption, [0, 200], () => page.keyboard.press('Escape'))
  await dragBy(caption, [0, -1000])
  expect(await order()).toBe(before)

  // After the same rest a short way down is a real move and puts the control behind 附件.
  await moveFinger(caption, [0, 200], 500)
  await expect.poll(order).toMatch(/附件,备注/)
})
