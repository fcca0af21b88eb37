/*
 * Walks through the designers of pages, parts and forms as a user who draws, and then opens the
 * result as a reader where that matters. The helpers add a data set, drop tools and set
 * properties, each working on the designer that `openDesigner` has waited for. Properties go to
 * the widget dropped last, so a drop and its settings must follow each other directly. The walks
 * over stored designs compare what the server sends before and after a save that changes nothing.
 */
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { write } from './hands'
import { button, dragTo, field, prepareWalks } from './walks'

const { server, openAs } = prepareWalks()

const dialog = (page: Page, name: string) => page.getByRole('dialog', { name, exact: true })
const canvasOf = (page: Page) => page.getByRole('application', { name: '画布' })
const properties = (page: Page) => page.getByRole('tabpanel', { name: '属性' })

/**
 * Comes back only when the canvas is there, since the helpers below drop things on it at once.
 */
async function openDesigner(route: string): Promise<Page> {
  const page = await openAs('sheji', route)
  await canvasOf(page).waitFor()
  return page
}

/**
 * Registers the list under the fixed code `orders`, so it serves once per design. The new row must
 * show in the manager before that is confirmed, or the dialog could close without it. The data set
 * tab stays in front afterwards.
 */
async function addList(page: Page, list: string): Promise<void> {
  await page.getByRole('tab', { name: '数据集' }).click()
  await button(page.getByRole('toolbar', { name: '数据集' }), '数据集管理').click()
  await button(dialog(page, '数据集管理'), '添加').click()
  const editor = dialog(page, '添加数据集')
  await write(field(editor, '数据集编号'), 'orders')
  await editor.getByRole('radio', { name: '数据列表', exact: true }).check()
  await button(editor, '选择数据列表编号').click()
  await dialog(page, '数据列表选择').getByRole('gridcell', { name: list, exact: true }).click()
  await button(editor, '确 定').click()
  await dialog(page, '数据集管理').getByRole('cell', { name: 'orders', exact: true }).waitFor()
  await button(dialog(page, '数据集管理'), '确 定').click()
}

/**
 * Brings the toolbox to the front first, because `addList` leaves another tab there.
 */
async function dropTool(page: Page, title: string, to: Locator): Promise<void> {
  await page.getByRole('tab', { name: '工具箱' }).click()
  await dragTo(page.getByRole('tabpanel', { name: '工具箱' }).getByText(title, { exact: true }), to)
}

/**
 * The options are looked for on the whole page and not in the panel, as the opened list is not
 * taken to be part of it. Of several matches the first is chosen.
 */
async function choose(page: Page, label: string, option: RegExp): Promise<void> {
  await properties(page).getByRole('combobox', { name: label, exact: true }).click()
  await page.getByRole('option', { name: option }).first().click()
}

/**
 * Waits for the message, so that a reload or a reader that follows can't get ahead of the saving.
 */
async function save(page: Page): Promise<void> {
  await button(page, '保存').first().click()
  await page.getByText('保存成功').waitFor()
}

test('a page is drawn on an empty canvas, and shows live figures that follow its filter', async () => {
  const page = await openDesigner('/pdesign?formid=walk')
  const canvas = canvasOf(page)
  // Counts the drop areas that lie within another one, in document order: 0 is the left column of
  // the layout, 1 the right one.
  const column = (place: number) => canvas.locator('.droplist .droplist').nth(place)
  await addList(page, 'order_list')

  await dropTool(page, '双列布局', canvas)
  await dropTool(page, '统计数据', column(1))
  await choose(page, '数据源', /销售订单/)
  await write(field(properties(page), '*标题字段'), 'ccustomername')
  await write(field(properties(page), '*数字值字段'), 'itotal')
  await dropTool(page, '饼图', column(0))
  await choose(page, '数据源', /销售订单/)
  await write(field(properties(page), '横坐标字段'), 'ccustomername')
  await write(field(properties(page), '值字段'), 'itotal')

  await page.getByRole('tab', { name: '数据集' }).click()
  const data = page.getByRole('tabpanel', { name: '数据集' })
  await button(data, '过滤条件').click()
  await dragTo(button(data, '订单号'), column(0))
  await button(data, 'order_list').click()
  await dragTo(button(data, '销售订单列表'), canvas)
  await save(page)

  const reader = await openAs('zhangwei', '/pshow?formid=walk')
  const rows = reader.getByRole('group', { name: '销售订单列表' }).locator('tbody tr:not(.gap)')
  // A fourth row shows that the list is filled, so that the single row expected below really comes
  // from the filter.
  await rows.nth(3).waitFor()
  // Takes the first and the fifth cell of the third row, the order number and its customer.
  const [number = '', , , , customer = ''] = await rows.nth(2).locator('td').allInnerTexts()
  await write(field(reader, '订单号'), number)
  await field(reader, '订单号').press('Enter')
  await expect.poll(() => rows.count()).toBe(1)
  // With one order left, the cards too must name its customer and nobody else.
  expect(await reader.locator('.card .title').allInnerTexts()).toEqual([customer])
  const chart = await reader.locator('canvas').first().boundingBox()
  if (!chart) throw new Error('There is no chart')
  // The slices of before need a moment to go.
  await expect
    .poll(async () => {
      // Two points, so that the pointer really moves on each try and the chart has cause to show
      // its tip. In a chart 400 wide they lie at 312 and 320. With one customer left, its slice is
      // the whole pie, so the tip must name that customer.
      for (const share of [0.78, 0.8])
        await reader.mouse.move(chart.x + chart.width * share, chart.y + chart.height / 2)
      return reader.getByText(`${customer}: `).isVisible()
    })
    .toBe(true)
})

test('a page begun without an id is there again, and its style sheet shows on its canvas alone', async () => {
  const page = await openDesigner('/pdesign')
  const canvas = canvasOf(page)
  await dropTool(page, '按钮', canvas)
  await button(page, '窗体样式').click()
  await page.getByRole('dialog').locator('.monaco-editor').first().click()
  // The `body` rule sets a variable that only the `.canvas-item` rule uses, so a `top` of 5px
  // proves that both have reached the canvas. The `html button` rule would hide the designer's own
  // buttons too if it got out.
  const css = 'body { --own: 5px } html button { display: none !important } .canvas-item { top: var(--own) }'
  // Puts the text in at once, without a key press for each character that the editor could react
  // to.
  await page.keyboard.insertText(css)
  await button(page.getByRole('dialog'), '确 定').click()
  await save(page)
  // The address was opened without an id and the walk passes none on, so the page itself must find
  // the saved design again.
  await page.reload()

  const control = canvas.getByRole('group', { name: '按钮' })
  await control.click({ position: { x: 200, y: 5 } })
  // The tools that the designer draws into the same group are left out here, since they must stay
  // usable: 删除 is clicked below.
  await expect.poll(() => control.locator('button:not(.canvas-tool)').isVisible()).toBe(false)
  expect(await control.evaluate((element) => getComputedStyle(element).top)).toBe('5px')
  // Set before the click, because the question holds up the page until it is answered, and
  // Playwright dismisses it when nobody listens.
  page.once('dialog', (question) => void question.accept())
  await button(control, '删除').click()
  await expect.poll(() => control.count()).toBe(0)
  await save(page)
})

test('a part is drawn, and stands on a page and on a form', async () => {
  const part = await openDesigner('/partdesign?formid=walk_part')
  await dropTool(part, '跑马灯', canvasOf(part))
  await save(part)
  // Both hosts need the part saved above, as they take it from their toolbox by its title. The
  // reader then has to find the text of the part on the finished page.
  for (const [designer, shown] of [
    ['/pdesign?formid=walk_page', '/pshow?formid=walk_page'],
    ['/formdesign?formid=walk_form', '/show?formid=walk_form'],
  ] as const) {
    const host = await openDesigner(designer)
    await dropTool(host, '未命名部件', canvasOf(host))
    await save(host)
    const reader = await openAs('zhangwei', shown)
    await reader.getByText('通知公告').waitFor()
  }
})

interface Reply {
  /**
   * The design is JSON text, either as the result itself or in its `formcontrols`.
   */
  result: string | { formcontrols: string }
}

/** What the canvas gives controls that lack it. */
const completions = /^form\.water|\.(enumarr|rangecolor|colors|scflag|flag|borderpadding|cols\.\d+\.index)$/

test.each([
  '/pdesign?formid=52bdecf1-a193-4fa6-8ff1-c8468e1a116c',
  '/pdesign?formid=sales_board',
  '/pdesign?formid=receivables',
  '/partdesign?formid=low_stock',
  '/partdesign?formid=sales_note',
  '/scdesign?formid=business_screen',
])('%s: opened and saved, the design is what it was', async (route) => {
  // Signs in on another page first, so that the wait for the reply can be set up before the
  // designer asks for its design.
  const stored = async () => {
    const page = await openAs('sheji', '/welcome')
    const reply = page.waitForResponse(/getdesignmodel.*&design=/)
    await page.goto(server.page(route))
    const { result } = (await (await reply).json()) as Reply
    // A save before the controls are drawn could store an empty canvas.
    await canvasOf(page).getByRole('group').first().waitFor()
    return { page, design: JSON.parse(typeof result === 'string' ? result : result.formcontrols) as unknown }
  }
  const before = await stored()
  await save(before.page)
  const after = await stored()
  // Whatever was there must still be there with the same value. Added keys pass this check, so the
  // paths below are compared as well.
  expect(after.design).toMatchObject(before.design as object)
  const known = new Set(pathsOf(before.design))
  // An added `list.0.flag` passes, for example, while a `flag` at the top has no dot before it and
  // fails.
  expect(pathsOf(after.design).filter((path) => !known.has(path) && !completions.test(path))).toEqual([])
})

/**
 * Lists the path of each key at any depth: `{ cols: [{ index: 1 }] }` gives `cols`, `cols.0` and
 * `cols.0.index`. A plain value has no paths of its own.
 */
const pathsOf = (value: unknown, path = ''): string[] =>
  value && typeof value === 'object'
    ? Object.entries(value).flatMap(([key, inner]) => [path + key, ...pathsOf(inner, `${path}${key}.`)])
    : []
