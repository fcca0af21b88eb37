// @vitest-environment happy-dom
// @vitest-environment-options { "settings": { "fetch": { "disableSameOriginPolicy": true } } }
import { execFileSync } from 'node:child_process'
import Database from 'libsql'
import type { Locator, Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import type { ControlDescriptor } from '@common/design'
import type { DataModelEntry } from '@common/wire/data-model'
import { addControl } from '@/components/designer/canvas/add'
import { createDesigner } from '@/components/designer/core/create-designer'
import type { Designer } from '@/components/designer/core/designer'
import { dataSetsAt } from './catalogue/data-sets'
import { catalogues } from './catalogue/designers'
import { swipe, write } from './hands'
import { serveDesign, type StoredDesign } from './own-design'
import { button, prepareWalks } from './walks'

const { server, openAs } = prepareWalks()

/**
 * The window count runs after the grouping, so it counts cities and not orders. If one city has 3
 * orders and another 5, there are two rows, and each holds 2 as its total count. The same text
 * serves as a data set of the form and as the query that the widgets are compared with.
 */
const cities = `select ccity, count(*) as orders, round(sum(itotal), 2) as total, count(*) over () as zolva_totalcount
  from vo_order group by 1 order by 1`
const datasets = [
  { kind: 'datalist', code: 'orders', list: 'order_list' },
  { kind: 'datalist', code: 'customers', list: 'customer_list' },
  { kind: 'userdef', code: 'cities', sql: [cities] },
]

/**
 * Filled by beforeAll and read by the test of the tables, which takes its filters and grids from
 * it.
 */
let dataSets: DataModelEntry[]

beforeAll(async () => {
  // The server reads its forms once, so it learns of this one by a new start.
  await server.stop()
  // The design is left empty, because each test puts its own in place through serveDesign. What
  // the server needs from this form are its data sets.
  const form = { title: '走查', kind: 'data', datasets, design: { form: {}, list: [] } }
  const given = [server.file('platform.db'), 'walk', JSON.stringify(form)]
  // The script runs in a process of its own, and execFileSync blocks until it ends and throws if
  // it fails. So the server does not start before the form has been stored.
  execFileSync(process.execPath, ['--import', 'tsx', 'e2e/catalogue/store-form.ts', ...given])
  await server.start()
  const page = await openAs('sheji', '/welcome')
  dataSets = await dataSetsAt(page, server.page('/pdesign?formid=walk'))
})

/** What the database answers. */
function stored<Row = Record<string, number>>(sql: string): Row[] {
  // Every call opens the database anew and closes it even if the query throws. The answer is
  // therefore what is stored at that moment, including changes that a test has just made.
  const db = new Database(server.file('platform.db'))
  try {
    return db.prepare(sql).all() as Row[]
  } finally {
    db.close()
  }
}

/**
 * The condition goes into the query as it stands. The default of 1 holds for every row, and a
 * condition of 0 for none.
 */
const count = (table: string, where = '1') =>
  stored(`select count(*) as n from ${table} where ${where}`)[0]?.n

/**
 * The selection is cleared first, so that each control is added with nothing selected. Settings
 * are spread last and win over those of the control.
 */
function put(designer: Designer, control: ControlDescriptor, settings: object = {}): void {
  designer.doSelect(null)
  addControl(designer, { ...control, ...settings })
}

async function open(designer: Designer, route: string): Promise<Page> {
  const page = await openAs('chenhai', '/welcome')
  // The design has to be served before the route is opened, or the page would load the empty one
  // that was stored with the form.
  await serveDesign(page, designer.controls as StoredDesign)
  await page.setViewportSize({ width: 1366, height: 3000 })
  await page.goto(server.page(route))
  return page
}

const table = (page: Page, place: number) => page.locator('.table-view').nth(place)
const rows = (place: Locator) => place.locator('tbody tr:not(.gap)')
const total = (place: Locator) => place.getByRole('navigation', { name: '分页' })
/**
 * Writes a count the way the pager does, so 1234 becomes 共 1,234 条. The default lets a count that
 * may be undefined be passed in.
 */
const said = (number = 0) => `共 ${number.toLocaleString('en-US')} 条`

/** The texts of a column in the rows that are in sight. */
async function column(place: Locator, title: string): Promise<string[]> {
  // The title has to match only the start of the heading, so more text may follow it.
  const heading = place.getByRole('columnheader', { name: new RegExp(`^${title}`) })
  await heading.scrollIntoViewIfNeeded()
  // cellIndex starts at 0 and nth-child at 1, hence the added one below.
  const index = await heading.evaluate((cell) => (cell as HTMLTableCellElement).cellIndex)
  return rows(place)
    .locator(`td:nth-child(${index + 1})`)
    .allInnerTexts()
}

test('tables of a page hold what the database does, whatever filters, sorts and pages them', async () => {
  const designer = createDesigner(catalogues.portal.kind, 'walk')
  designer.setDataList(dataSets)
  // The second entry of a data set holds its filters and the first its grids. All filters are
  // added before the grids.
  for (const { list } of dataSets) for (const filter of list[1]?.fields ?? []) put(designer, filter)
  for (const { list } of dataSets)
    for (const grid of list[0]?.fields ?? []) put(designer, grid, { pagesize: 20 })
  for (const grid of designer.gridControls) for (const one of grid.cols) one.sortable = true
  // The first grid loads itself anew each second, which the end of this test relies on.
  const [list] = designer.gridControls
  if (list) list.options = { ...list.options, autorefresh: true, seconds: 1 }
  const month = designer.controls.list.find(({ field }) => field === 'ddelivery_orders')
  // Choosing whole months lets the walk type 2026/03 and expect every delivery day of that March.
  if (month) month.options = { ...month.options, datetype: 'month' }

  const page = await open(designer, '/pshow?formid=walk')
  const [orders, customers] = [table(page, 0), table(page, 1)]
  await total(orders)
    .getByText(said(count('vo_order')))
    .waitFor()
  await total(customers)
    .getByText(said(count('vo_customer')))
    .waitFor()
  // The pager goes where all rows fit on one page.
  const expectOrders = (where: string) =>
    expect.poll(() => page.evaluate('activehost.gridControls[0].totalcount')).toBe(count('vo_order', where))

  const choices = (title: string) => page.getByRole('group', { name: title, exact: true }).first()
  const type = async (title: string, text: string) => {
    const input = page.getByLabel(title, { exact: true }).first()
    await write(input, text)
    await input.press('Enter')
  }
  // The filters add up from step to step. Different fields narrow each other, whereas two services
  // chosen together widen the result to orders with either of them.
  await choices('加急').getByText('是', { exact: true }).click()
  await expectOrders('burgent = 1')
  await choices('附加服务').getByText('上门安装', { exact: true }).click()
  await choices('附加服务').getByText('旧物回收', { exact: true }).click()
  await expectOrders("burgent = 1 and (cservices like '%install%' or cservices like '%recycle%')")
  await choices('加急').getByText('全部', { exact: true }).click()
  // A second click on a service takes it out of the choice again, so only 旧物回收 is left.
  await choices('附加服务').getByText('上门安装', { exact: true }).click()
  await expectOrders("cservices like '%recycle%'")
  await choices('附加服务').getByText('旧物回收', { exact: true }).click()
  // The percent sign must be taken as a plain character. As a wildcard it would find order numbers
  // that begin with SO and end in 1, but no order may be found here.
  await type('订单号', 'SO%1')
  await expectOrders('0')
  await type('订单号', '')
  await type('要求交货日期', '2026/03')
  await expectOrders("ddelivery like '2026-03-%'")
  await type('要求交货日期', '')
  await type('订单金额', '99011.32')
  await expectOrders('itotal = 99011.32')
  await type('订单金额', '')
  // All of the filtering concerned orders, so the customers must still be there in full.
  await total(customers)
    .getByText(said(count('vo_customer')))
    .waitFor()

  await orders.getByRole('columnheader', { name: '订单金额' }).click()
  // Orders with equal amounts are put in the order of keyid, so that the expected rows are
  // definite. With 20 rows a page the third page begins after 40 rows, which is the offset used
  // below.
  const sorted = (offset: number) =>
    stored('select itotal from vo_order order by itotal, keyid limit 3 offset ' + offset).map(
      ({ itotal = 0 }) => itotal.toLocaleString('en-US'),
    )
  await expect.poll(async () => (await column(orders, '订单金额')).slice(0, 3)).toEqual(sorted(0))
  await button(orders, '3').click()
  await expect.poll(async () => (await column(orders, '订单金额')).slice(0, 3)).toEqual(sorted(40))

  // A refresh brings what has changed, and readers keep their page and their place.
  const scroller = orders.locator('table').locator('..')
  const place = () => scroller.evaluate(({ scrollTop }) => scrollTop)
  await swipe(rows(orders).nth(1), 250)
  const refresh = () => page.waitForResponse(/listdata&typeid=order_list/)
  // The position is read only after a first refresh, so that the three that follow are measured
  // against a table that has already been through one.
  await refresh()
  const before = await place()
  for (let times = 0; times < 3; times++) await refresh()
  expect(await place()).toBe(before)
  // Only rows in sight are read by column, so the table goes back to its top before its first
  // three rows are compared.
  await scroller.evaluate((element) => element.scrollTo({ top: 0 }))
  const db = new Database(server.file('platform.db'))
  // Raising some amounts by a million moves those orders towards the end of the sorting, so other
  // rows belong on page three. Nothing is clicked: the next refresh has to bring them, still
  // sorted and still on that page. The expected rows are queried after this change.
  db.exec("update vo_order set itotal = itotal + 1000000 where itotal > 0 and keyid like '%7'")
  db.close()
  await expect.poll(async () => (await column(orders, '订单金额')).slice(0, 3)).toEqual(sorted(40))
})

/** Types of widgets, with how many rows each shows at once. */
const widgets = {
  portal: {
    ...{ 'data-tabs': 8, 'data-box': 8, 'data-display': 8, 'data-icons': 8, 'data-progress': 8 },
    ...{ 'data-rotate': 8, 'data-panel': 8, 'data-price': 8, statistic: 8, datatext: 8 },
  },
  screen: { capsule: 8, scrollranking: 1, digital: 1, percent: 1, water: 1, percentguage: 1, circle: 1 },
}

/** Whatever a widget calls the fields that it reads. */
const reading = (datasource: string, title: string, figure: string) => ({
  ...{ datasource, namefield: title, valuefield: figure, numfield: figure, field: figure },
  options: { datasource, title, number: figure, count: figure, price: figure },
})

/** A page or screen with all of them, which read these fields. */
async function openWidgets(name: keyof typeof widgets, source: string, title: string, figure: string) {
  const { palette } = catalogues[name]
  // Groups whose entries are computed by a function are passed over, so each type in the list has
  // to come from a group with fixed entries.
  const entries = palette.groups.flatMap((group) =>
    typeof group.entries === 'function' ? [] : group.entries,
  )
  const { options, ...settings } = reading(source, title, figure)
  const list = Object.keys(widgets[name]).map((type) => {
    const entry = entries.find((one) => one.type === type)
    // A type that is missing from the palette stops the test here with its name, instead of
    // failing later on a widget that cannot be found.
    if (!entry) throw new Error(`The palette has no ${type}`)
    const own = { ...entry.options, ...options }
    const control = {
      ...entry,
      ...settings,
      key: type,
      name: type,
      usercssname: `shows-${type}`,
      options: own,
    }
    // On a screen each widget gets a layout row of its own, while a portal takes the controls as
    // they are. Either way the class shows- with the type is what the tests find the widget by.
    return name === 'screen' ? { type: 'layout', key: `row-${type}`, cols: [{ items: [control] }] } : control
  })
  const page = await openAs('chenhai', '/welcome')
  await serveDesign(page, { form: {}, list })
  await page.setViewportSize({ width: 1366, height: 5000 })
  // The name decides the route: a screen opens at /scshow and a portal at /pshow.
  await page.goto(server.page(`/${name === 'screen' ? 'sc' : 'p'}show?formid=walk`))
  return page
}

test.each([
  ['portal', 'cities', 'ccity', 'orders'],
  ['portal', 'customer_list', 'ccontact', 'icredit'],
  ['screen', 'cities', 'ccity', 'orders'],
  ['screen', 'customer_list', 'ccontact', 'icredit'],
] as const)(
  'all widgets of a %s show the figures of %s that the database holds',
  async (name, source, title, figure) => {
    const page = await openWidgets(name, source, title, figure)
    // The rows are read in the order in which the widgets are expected to show them, since only
    // the first few of them are compared.
    const rows = stored<Record<string, string | number>>(
      source === 'cities' ? cities : 'select * from vo_customer order by ccode',
    )
    for (const [type, seen] of Object.entries(widgets[name])) {
      // Separators are removed, so that a figure shown as 1,234 matches the stored 1234.
      const text = async () => (await page.locator(`.shows-${type}`).innerText()).replaceAll(',', '')
      // The ranking sorts by its figure, highest first, so its first row is another one than
      // elsewhere. toSorted returns a copy and leaves the rows as they are for the other widgets.
      const first =
        type === 'scrollranking' ? rows.toSorted((a, b) => Number(b[figure]) - Number(a[figure])) : rows
      for (const row of first.slice(0, seen)) await expect.poll(text).toContain(String(row[figure]))
    }
  },
)

/** Figures that stand on two lines, or outside the window. */
function brokenFigures(): string[] {
  const nodes = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
  const range = document.createRange()
  const found: string[] = []
  while (nodes.nextNode()) {
    const { currentNode: node } = nodes
    const { parentElement: element, textContent: text } = node
    if (!element?.closest('[class*="shows-"]') || !element.checkVisibility()) continue
    // Only texts with four digits in a row are measured: 1234.5 is, 12 is not.
    if (!text || !/\d{4}/.test(text)) continue
    range.selectNodeContents(node)
    const { left, right } = range.getBoundingClientRect()
    // A range has a rectangle for each line that its text covers, so more than one means that the
    // figure was broken. The other two conditions find figures that reach past the left or right
    // edge of the window.
    if (range.getClientRects().length > 1 || left < 0 || right > innerWidth) found.push(text)
  }
  return found
}

test.each([
  ['portal', 'total'],
  // Screens shorten names.
  ['screen', 'ccity'],
] as const)('no figure of a %s breaks in a narrow column', async (name, title) => {
  const page = await openWidgets(name, 'cities', title, 'total')
  // A page without figures would have no broken ones either, so the narrowing waits until at least
  // one is there.
  await page.getByText(/\d{4}/).first().waitFor()
  await page.setViewportSize({ width: 120, height: 5000 })
  await expect.poll(() => page.evaluate(brokenFigures)).toEqual([])
})
