/*
 * Measures what the browser draws, on wide pages, phones and paper, by comparing the boxes and
 * styles of single parts. `openGrid` and `openFields` put a small design in place of that of the
 * order form, so a test deals with just the controls it names; a script in that design adds a new
 * order and fills its lines. The design has to be served before the form is opened. `boxOf`
 * supplies places and sizes, and positions that settle late are polled. The last tests open an
 * analysis from a list, copy it and print it.
 */
import type { Locator, Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { serveDesign, type StoredDesign } from './own-design'
import { signIn } from './harness'
import { button, prepareWalks } from './walks'

const { server, openAs, openPhone } = prepareWalks()

const column = (field: string, more = {}) => ({
  field,
  label: field,
  width: 200,
  visible: true,
  align: 'left',
  ...more,
})

/** A new order whose form is one grid over these lines, between other controls if there are any. */
async function openGrid(settings: object, rows: object[], around = (grid: object) => [grid]): Promise<Page> {
  const page = await openAs('sunyue', '/index')
  // The order is added first, then given its lines. JSON is valid script, so the rows can be
  // written straight into it.
  const aftervoucherinit = `await this.addVoucher('', 0); this.data.order_lines = ${JSON.stringify(rows)}`
  // The settings stand last, so a test may replace the height of 300 pixels, which the test of the
  // cards relies on.
  const grid = {
    type: 'table',
    key: 'lines',
    name: 'lines',
    datasource: 'order_lines',
    height: '300px',
    ...settings,
  }
  await serveDesign(page, { form: { aftervoucherinit }, list: around(grid) as StoredDesign['list'] })
  await page.goto(server.page('/show?formid=order'))
  return page
}

/**
 * A part that is not drawn has no box; the test then fails here instead of measuring nothing.
 */
const boxOf = async (part: Locator) => (await part.boundingBox()) ?? expect.unreachable()

test('every level of a tree is indented by one step, with or without children', async () => {
  const rows = [{ a: 'root', kids: [{ a: 'leaf' }, { a: 'fork', kids: [{ a: 'tip' }] }] }, { a: 'next' }]
  const tree = { istree: 1, bexpand: 1, keyfield: 'a', childrenfield: 'kids' }
  const page = await openGrid({ ...tree, cols: [column('a')] }, rows)
  const boxes = await Promise.all(
    ['root', 'leaf', 'fork', 'tip', 'next'].map((name) => boxOf(page.getByText(name))),
  )
  // Places are taken relative to `root`: its two children lie 18 pixels in, the grandchild `tip`
  // 36, and `next` is back at 0. `leaf` has no children but must line up with `fork`, which has
  // one.
  expect(boxes.map(({ x }) => x - (boxes[0]?.x ?? 0))).toEqual([0, 18, 18, 36, 0])
})

test('frozen columns are set off from what lies below them, and the editor of a covered cell lies over its column', async () => {
  const editable = { editable: true, edittype: 'text' }
  const cols = [
    { coltype: 'index', width: 60, fixed: 'left', visible: true },
    column('merged', { ...editable, fixed: 'left', automerge: 1 }),
    column('wide', { ...editable, width: 1500 }),
    column('last', { fixed: 'right' }),
  ]
  // Both rows share `m`, so their cells in the column `merged` become one and that of the second
  // row lies covered.
  const page = await openGrid({ cols, mergeby: 'merged' }, [{ merged: 'm' }, { merged: 'm', wide: 'second' }])
  const head = (name: string) => page.locator('th', { hasText: name })
  const hasEdge = (name: string) => head(name).evaluate((cell) => getComputedStyle(cell).boxShadow !== 'none')
  await page.getByText('second').click({ position: { x: 20, y: 10 } })
  // Scrolling by 100 pushes cells under the frozen columns, which then have to show a shadow as
  // their edge.
  await page.locator('.scroller').evaluate((element) => (element.scrollLeft = 100))
  await expect.poll(() => Promise.all([hasEdge('merged'), hasEdge('last')])).toEqual([true, true])
  // Goes back from `wide` to the covered cell of `merged`. Its editor has to start where the
  // frozen heading does, not 100 pixels further left with the scrolled cells.
  await page.keyboard.press('Shift+Tab')
  const { x } = await boxOf(head('merged'))
  await expect.poll(async () => (await boxOf(page.locator('.cell-editor'))).x).toBe(x)
})

test('buttons, tags and stars are drawn as the design gives them', async () => {
  const custom = [
    { type: 'button', label: 'filled', csstype: 'primary', size: 'medium' },
    { type: 'button', label: 'framed', csstype: '', size: 'small' },
    { type: 'button', label: 'bare', csstype: 'text', size: 'mini' },
    { type: 'tag', field: 'a', size: 'medium' },
    { type: 'tag', field: 'b', size: 'mini' },
    { type: 'rate', field: 'n' },
  ]
  const cols = [column('', { coltype: 'custom', width: 600, options: { custom } })]
  const page = await openGrid({ cols }, [{ a: 'big', b: 'tiny', n: 1.5 }])
  const styleOf = (part: Locator, name: string) =>
    part.evaluate((element, name) => getComputedStyle(element).getPropertyValue(name), name)
  const buttons = ['filled', 'framed', 'bare'].map((name) => button(page, name))
  const fills = await Promise.all(buttons.map((part) => styleOf(part, 'background-color')))
  expect(fills.slice(1)).toEqual(['rgb(255, 255, 255)', 'rgba(0, 0, 0, 0)'])
  const boxes = await Promise.all([...buttons, page.getByText('big'), page.getByText('tiny')].map(boxOf))
  expect(boxes.map(({ height }) => height)).toEqual([30, 26, 22, 24, 16])
  // 1.5 of five stars are 30 percent, the point where the fill of the background ends.
  expect(await styleOf(page.getByText('★'), 'background-image')).toContain('30%')
})

test("buttons of templates keep the browser's style, which a company's own sheets build on", async () => {
  const temp = '<button type="button">打开</button>'
  const template = { type: 'usertmp', key: 'template', options: { temp } }
  const page = await openGrid({ cols: [column('a')] }, [], (grid) => [grid, template])
  const border = button(page, '打开').evaluate((element) => getComputedStyle(element).borderTopStyle)
  // `outset` is what browsers give a button that no sheet has touched; a reset of borders would
  // change it.
  expect(await border).toBe('outset')
})

test('cards scroll within the height of their grid', async () => {
  const rows = Array.from({ length: 20 }, (_, a) => ({ a: `card ${a}` }))
  const page = await openGrid({ cardview: 1, cols: [column('a')] }, rows)
  await page.getByText('card 19').scrollIntoViewIfNeeded()
  expect((await boxOf(page.locator('.cards'))).height).toBe(300)
})

const input = (key: string) => ({ type: 'text', key, title: key, field: 'cmemo' })
const block = { type: 'view', key: 'block', height: '100%', flex: true, flexdirection: 'column' }

test.each([
  ['a plain form', (grid: object) => [input('above'), grid, input('below')]],
  ['a block', (grid: object) => [{ ...block, cols: [input('above'), grid, input('below')] }]],
])('in %s a grid with automatic height takes what the controls around it leave', async (_, around) => {
  const rows = Array.from({ length: 45 }, (_, a) => ({ a: `row ${a}` }))
  // 45 rows at 20 to a page need three pages, so the pager is drawn and has to fit in as well.
  const settings = { autoflex: true, height: '100%', pagesize: 20, cols: [column('a')] }
  const page = await openGrid(settings, rows, around)
  await page.getByText('row 0').waitFor()
  const [pager, below] = [page.getByRole('navigation', { name: '分页' }), page.getByLabel('below')]
  // The lower control has to lie between 700 and 800: further up, the grid would leave room
  // unused; further down, it would have taken too much.
  await expect.poll(async () => (await boxOf(below)).y).toBeGreaterThan(700)
  expect((await boxOf(pager)).y).toBeLessThan((await boxOf(below)).y)
  expect((await boxOf(below)).y).toBeLessThan(800)
})

test('a form in a narrow drawer has its columns below each other', async () => {
  const page = await openAs('sunyue', '/show?formid=order')
  await button(page, '新增').waitFor()
  const open = `activehost.openDrawer({ id: 'side', name: 'customer', size: '500px' })`
  await page.waitForFunction('window.activehost?.data')
  await page.evaluate(open)
  const inputs = page.getByRole('dialog').getByRole('textbox')
  await inputs.nth(3).waitFor()
  const placesOf = async () => {
    const boxes = await Promise.all([0, 1, 2, 3].map((place) => boxOf(inputs.nth(place))))
    // Counts the different left and upper edges: four boxes below each other give [1, 4], two
    // columns would give [2, 2].
    return [new Set(boxes.map(({ x }) => x)).size, new Set(boxes.map(({ y }) => y)).size]
  }
  // The drawer slides in.
  await expect.poll(placesOf).toEqual([1, 4])
})

/**
 * Built from the inside: 区 first, without children, then 市 around it, then 省. Spreading a length
 * of 0 adds nothing, so the innermost level has no `children`.
 */
const levels = ['省', '市', '区'].reduceRight<object[]>(
  (children, level) => [{ value: level, label: `${level}的名称`, ...(children.length && { children }) }],
  [],
)
const picker = (type: string, options = {}) => ({ type, key: type, title: type, field: type, options })

/** A new order on a phone, whose form has these fields. */
async function openFields(
  size: { width: number; height: number },
  list: StoredDesign['list'],
  rows: object[] = [],
): Promise<Page> {
  const page = await openPhone(size)
  await page.goto(server.page('/login'))
  await signIn(page, 'sunyue')
  await page.waitForURL(/#\/index$/)
  const aftervoucherinit = `await this.addVoucher('', 0); this.data.order_lines = ${JSON.stringify(rows)}
    this.remotedata.regions = ${JSON.stringify(levels)}`
  await serveDesign(page, { form: { aftervoucherinit }, list })
  await page.goto(server.page('/show?formid=order'))
  // Until then its fields are closed.
  await page.waitForFunction("window.activehost?.vostate === 'add'")
  return page
}

test('on a narrow phone a long code ends before the button beside it, and a text that nobody can edit is read in full', async () => {
  const code = 'ABC-20261234567890'
  const cols = [column('cproduct', { edittype: 'refer', editable: true })]
  const lines = { type: 'table', key: 'lines', name: 'lines', datasource: 'order_lines', cols }
  const address = { ...picker('text', { breadonly: 1 }), field: 'caddress' }
  const page = await openFields({ width: 320, height: 640 }, [address, lines], [{ cproduct: code }])
  const { x, width } = await boxOf(page.getByText(code))
  expect(x + width).toBeLessThan((await boxOf(button(page, '选取'))).x)

  await page.evaluate("activehost.data.caddress = '松澜市高新区'.repeat(10)")
  const read = page.getByRole('textbox', { name: 'text' })
  // What can be scrolled minus what is seen, in both directions: 0 means that no part of the text
  // is cut off.
  const hidden = () =>
    read.evaluate((box) => box.scrollHeight + box.scrollWidth - box.clientHeight - box.clientWidth)
  await expect.poll(() => read.inputValue()).toContain('松澜市')
  expect(await hidden()).toBe(0)
})

test('a panel that is higher than the phone scrolls to the last hour and minute', async () => {
  const page = await openFields({ width: 320, height: 460 }, [picker('datetime')])
  const field = page.getByRole('combobox', { name: 'datetime' })
  await field.tap()
  // Gives column 0 the hour 23 and columns 1 and 2 the 59. Each value lies at the end of its
  // column, so it must be possible to scroll there.
  for (const [column, last] of ['23', '59', '59'].entries())
    await page.locator('.column').nth(column).getByText(last, { exact: true }).tap()
  expect(await field.inputValue()).toMatch(/23:59:59$/)
})

test.each([
  { width: 320, height: 640 },
  { width: 640, height: 320 },
])('all that a field opens can be pressed on a phone of $width × $height', async (size) => {
  const list = [
    picker('datetime'),
    picker('time'),
    picker('date'),
    picker('cascader', { datasource: 'regions' }),
  ]
  const page = await openFields(size, list)

  /** Presses where the part lies, without scrolling to it first. */
  const press = async (part: Locator) => {
    await part.waitFor()
    // `tap` would itself scroll the part into view, so its place is checked beforehand; polling
    // gives the panel time to settle.
    await expect.poll(() => isInSight(part)).toBe(true)
    await part.tap()
  }
  const isInSight = async (part: Locator) => {
    const { x, y, width, height } = await boxOf(part)
    return x >= 0 && y >= 0 && x + width <= size.width && y + height <= size.height
  }
  for (const [name, columns] of [
    ['datetime', 3],
    ['time', 3],
  ] as const) {
    await page.getByRole('combobox', { name, exact: true }).tap()
    const panel = page.locator('.pop-panel')
    // The hours, the minutes and the seconds each have an 02, so the one with the number of the
    // column is taken; together they give 02:02:02.
    for (let column = 0; column < columns; column++)
      await press(panel.getByText('02', { exact: true }).nth(column))
    await press(button(panel, '确定'))
    expect(await page.getByRole('combobox', { name, exact: true }).inputValue()).toMatch(/02:02:02$/)
  }
  await page.getByRole('combobox', { name: 'date', exact: true }).tap()
  await press(page.locator('.date-panel td').last())
  await page.locator('.el-cascader').tap()
  for (const level of ['省', '市', '区']) await press(page.getByText(`${level}的名称`, { exact: true }))
  await expect
    .poll(() => page.locator('.el-cascader input').inputValue())
    .toBe('省的名称 / 市的名称 / 区的名称')
})

test('a remark that is only read is seen in full, and so it is printed', async () => {
  const page = await openAs('sunyue', '/show?formid=order')
  await page.getByRole('textbox', { name: '备注', exact: true }).waitFor()
  // Runs in the page as one piece, so that `print` can be replaced and the remark measured at the
  // moment it is called. Eight lines are measured on screen, then forty at the call of `print`;
  // `tell` passes both differences on, and 0 means that nothing is cut off. The doubled backslash
  // leaves a single one for the script in the page.
  const hidden = await page.evaluate<number[]>(`new Promise((tell) => {
    activehost.data.cmemo = 'line\\n'.repeat(8)
    const remark = () => [...document.querySelectorAll('textarea')].find(({ value }) => value)
    const hidden = () => remark().scrollHeight - remark().clientHeight
    setTimeout(() => {
      const onScreen = hidden()
      activehost.data.cmemo = 'line\\n'.repeat(40)
      window.print = () => tell([onScreen, hidden()])
      setTimeout(() => activehost.webPrint(), 100)
    }, 100)
  })`)
  expect(hidden).toEqual([0, 0])
})

async function analyse(page: Page, choices: Record<string, string>): Promise<Page> {
  await page.getByText('多维分析').waitFor()
  const [analysis] = await Promise.all([
    page.context().waitForEvent('page'),
    page.getByText('多维分析').click(),
  ])
  await analysis.waitForURL(/own=/)
  const address = new URL(analysis.url())
  for (const [name, field] of Object.entries(choices)) address.searchParams.set(name, field)
  await analysis.goto(address.href)
  return analysis
}

test('an analysis is copied with its amounts, and with what sheets must know of its texts', async () => {
  const page = await openAs('sunyue', '/show?formid=order_list')
  const analysis = await analyse(page, { by: 'ccustomername', sum: 'itotal' })
  await analysis.evaluate(`document.querySelector('tbody td').setAttribute('style', "mso-number-format:'@'")`)
  await analysis.keyboard.press('Control+A')
  // A copy event made by hand carries its own clipboard, so the result can be read without that of
  // the system.
  const [text, table] = await analysis.evaluate<[string, string]>(`(() => {
    const clipboardData = new DataTransfer()
    dispatchEvent(new ClipboardEvent('copy', { clipboardData }))
    return ['text/plain', 'text/html'].map((type) => clipboardData.getData(type))
  })()`)
  // A title, then the headings parted by a tab, then a line with a name and its amount, such as
  // 1,234.50.
  expect(text).toMatch(/^[^\t]+\r\n[^\t]+\t合计\r\n[^\t]+\t[\d,]+\.\d\d\r\n/)
  expect(table).toMatch(/mso-number-format:'@'">[^<]+<.*align="right"[^>]*>[\d,]+\.\d\d</)
})

test('what is wider than the paper is printed smaller, or goes on below', async () => {
  const page = await openAs('sunyue', '/show?formid=order_list')
  const analysis = await analyse(page, { across: 'ccustomername' })
  const columns = await analysis.locator('thead th').allTextContents()
  // A sheet of A4 that lies on its side.
  const room = 1031
  // Brings the page into its printed state, narrows it to the paper and returns the furthest right
  // edge among the parts found.
  async function right(printed: Page, start: string, selector: string): Promise<number> {
    await printed.evaluate(start)
    await printed.emulateMedia({ media: 'print' })
    await printed.setViewportSize({ width: room, height: 700 })
    const ends = await printed
      .locator(selector)
      .evaluateAll((found) => found.map((element) => element.getBoundingClientRect().right))
    return Math.max(...ends)
  }
  expect(await right(analysis, 'dispatchEvent(new Event("beforeprint"))', 'td')).toBeLessThanOrEqual(room)
  const printed = await analysis.locator('thead th').allTextContents()
  // A table that goes on below may repeat headings, so they are compared as sets: repeats do not
  // count, but no column may be missing.
  expect(new Set(printed)).toEqual(new Set(columns))
  // `print` is replaced by a function that does nothing, so `webPrint` only lays out its page,
  // whose headings have to fit.
  expect(
    await right(page, 'window.print = () => {}; activehost.webPrint()', '.print-root th'),
  ).toBeLessThanOrEqual(room)
})
