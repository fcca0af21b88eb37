// @vitest-environment happy-dom
// @vitest-environment-options { "settings": { "fetch": { "disableSameOriginPolicy": true } } }
import { execFileSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { beforeAll, expect, test } from 'vitest'
import type { ControlDescriptor } from '@common/design'
import type { DataModelEntry } from '@common/wire/data-model'
import { addControl } from '@/components/designer/canvas/add'
import { createDesigner } from '@/components/designer/core/create-designer'
import type { SnippetClass } from '@/components/designer/helper/snippets'
import { dataSetsAt } from './catalogue/data-sets'
import { catalogues } from './catalogue/designers'
import { serveDesign, type StoredDesign } from './own-design'
import { button, prepareWalks } from './walks'

const { server, openAs } = prepareWalks()

/** What the snippets name. */
const datasets = [
  { kind: 'datamodel', code: 'order', model: 'order' },
  { kind: 'datalist', code: 'order_list', list: 'order_list' },
  { kind: 'userdef', code: 'orders', sql: ["select '2026-03' as month, count(*) as orders from vo_order"] },
]

/**
 * Both are set once in beforeAll and shared by the snippets, which run one after another on the
 * same page.
 */
let dataSets: DataModelEntry[]
let page: Page
/**
 * Gathers console errors, uncaught errors and the texts of alert boxes. Each test empties it in
 * place, because the listeners keep pushing to this one array.
 */
const faults: string[] = []

beforeAll(async () => {
  // The server reads its forms once, so it learns of this one by a new start.
  await server.stop()
  // The stored design can stay empty, since open() serves one of its own for each snippet; what
  // counts here are the data sets.
  const form = { title: '走查', datasets, design: { form: {}, list: [] } }
  const given = [server.file('platform.db'), 'walk', JSON.stringify(form)]
  // Blocks until the child process has ended, so the form is stored before the server starts.
  execFileSync(process.execPath, ['--import', 'tsx', 'e2e/catalogue/store-form.ts', ...given])
  await server.start()
  page = await openAs('sheji', '/welcome')
  dataSets = await dataSetsAt(page, server.page('/formdesign?formid=walk'))
  page.on('console', (message) => message.type() === 'error' && faults.push(message.text()))
  page.on('pageerror', ({ message }) => faults.push(message))
  // Without this, Playwright would dismiss native dialogs, and a script that asks with confirm()
  // would go the way of a "no".
  page.on('dialog', (dialog) => void dialog.accept())
})

/** Opens a page with the snippet on it, and all that its data panel offers. */
async function open(classname: string, script: string, event: keyof typeof events): Promise<void> {
  const isPortal = classname === '门户页面'
  const { kind, palette } = catalogues[isPortal ? 'portal' : 'form']
  const designer = createDesigner(kind, 'walk')
  designer.setDataList(dataSets)
  // Clears the selection first, so the control added before is no longer selected when the next
  // one comes.
  const put = (control: ControlDescriptor, settings: object = {}) => {
    designer.doSelect(null)
    addControl(designer, { ...control, ...settings })
  }
  for (const { entries } of palette.groups) {
    if (typeof entries === 'function') continue
    for (const entry of entries) {
      // The button carries the script whatever the event is, and its appearance also tells the end
      // of open() that the page is drawn.
      if (entry.type === 'button') put(entry, { text: '运行', clickevent: script })
      const options = { ...entry.options, datasource: 'orders', xfield: 'month', yfield: 'orders' }
      if (entry.type === 'chart-pie' && isPortal) put(entry, { clickevent: script, options })
    }
  }
  const fields = dataSets.flatMap(({ list }) => list.flatMap((table) => table.fields))
  // A field with Items is replaced by these. For a cell event the script hangs on the table
  // fields, to run when a value in them changes.
  for (const field of fields.flatMap((one): ControlDescriptor[] => one.Items ?? [one]))
    put(field, event === 'cell' && field.type === 'table' ? { valuechanged: script } : {})
  const { form, list } = designer.controls as StoredDesign
  // Only a snippet that names its field in the first comment becomes a watch; a start script
  // likewise stays empty unless the event is "opened".
  const watchs = event === 'lines' ? [{ field: watchedIn(script), code: script }] : []
  const aftervoucherinit = event === 'opened' ? script : ''
  await serveDesign(page, { form: { ...form, watchs, aftervoucherinit }, list })
  // The addresses differ only behind the #, and such a change alone would not load the page again
  // with the new design.
  await page.goto('about:blank')
  await page.goto(server.page(isPortal ? '/pshow?formid=walk' : '/show?formid=walk&key=order-1'))
  await button(page, '运行').waitFor()
  await page.waitForLoadState('networkidle')
}

/** The ways into a script, by what it is given. */
const events = {
  async cell() {
    const lines = page.getByRole('group', { name: '订单明细' })
    const heading = lines.getByRole('columnheader', { name: '数量' })
    // The heading gives the column's index. Counted over the cells of all rows, that same index
    // falls into the first row.
    const place = await heading.evaluate((cell) => (cell as HTMLTableCellElement).cellIndex)
    await lines.locator('tbody tr:not(.gap) td').nth(place).click()
    await page.keyboard.type('3')
    await page.keyboard.press('Enter')
  },
  async chart() {
    const ring = page.locator('canvas')
    const { width = 0, height = 0 } = (await ring.boundingBox()) ?? {}
    // The slice takes a moment to grow.
    await expect
      .poll(async () => {
        // Going to and fro between two close points, 57 and 60 pixels down on a canvas 300 high,
        // makes the mouse really move at each poll, so the chart looks again for a slice beneath
        // it. The query yields one row, hence one slice.
        for (const share of [0.19, 0.2]) await ring.hover({ position: { x: width / 2, y: height * share } })
        return ring.locator('..').evaluate((area) => area.style.cursor)
      })
      .toBe('pointer')
    // Pressed where the last hover left the mouse.
    await page.mouse.down()
    await page.mouse.up()
  },
  lines: () =>
    page.evaluate(`{
      const { name } = activehost.gridControls.find(({ datasource }) => datasource === 'order_lines')
      activehost.delRow(name, activehost.data.order_lines.slice(0, 1))
    }`),
  async opened() {
    // The script belongs to the opening itself, so the page is opened once more, now with a new
    // record, after run() has taken its first look.
    await page.goto('about:blank')
    await page.goto(server.page('/show?formid=walk&isnew=1'))
    await expect.poll(() => page.evaluate('window.activehost?.vostate')).toBe('add')
  },
  button: () => button(page, '运行').click(),
  /** Then somebody saves a record. */
  async saved() {
    // The script has to follow the records before the lists are told of one.
    await events.button()
    await page.evaluate('activehost.tellLists()')
  },
}

/** The scripts of watches begin with where they belong. */
const watchedIn = (script: string) => /^\/\/.*→ (data\S+)/.exec(script)?.[1]

/**
 * The first match wins, so a script that names both row and para counts as a cell event. The
 * lookbehind accepts only a bare word: neither "this.row" nor "arrow" is taken for row.
 */
function eventOf(script: string): keyof typeof events {
  if (watchedIn(script)) return 'lines'
  if (script.includes('followRecords')) return 'saved'
  if (script.includes('formpara.isnew')) return 'opened'
  if (/(?<![.\w])row\b/.test(script)) return 'cell'
  return /(?<![.\w])para\b/.test(script) ? 'chart' : 'button'
}

/** What a script may change, without what the events change by themselves. */
const look = (event: keyof typeof events) =>
  page.evaluate(
    (own) => {
      const { vostate, data, dialogitems } = window.activehost as unknown as Record<string, unknown[]>
      // The replacer drops this key at any depth. Otherwise the line that "lines" deletes, or the
      // quantity that "cell" types, would pass for the work of the script.
      return JSON.stringify([vostate, data, dialogitems?.length], (key, value: unknown) =>
        key === own ? undefined : value,
      )
    },
    event === 'lines' ? 'order_lines' : 'iquantity',
  )

/** Runs it and tells whether anything came of it. */
async function run(event: keyof typeof events): Promise<boolean> {
  let requests = 0
  const count = () => void requests++
  page.on('request', count)
  const before = await look(event)
  await events[event]()
  await page.waitForLoadState('networkidle')
  // The idle state may have been reached long ago, in which case the wait above returns at once;
  // the pause leaves time for requests that start a little later.
  await page.waitForTimeout(500)
  page.off('request', count)
  // A box that asks nothing tells what went wrong.
  const alerts = page.getByRole('dialog').filter({ has: button(page, '确定'), hasNot: button(page, '取消') })
  faults.push(...(await alerts.allInnerTexts()))
  return requests > 0 || before !== (await look(event))
}

const classes = JSON.parse(
  readFileSync('server/company/standard/company/snippets.json', 'utf8'),
) as SnippetClass[]
/**
 * The name comes first because it fills the %s of the test's title.
 */
const snippets = classes.flatMap(({ classname, items }) =>
  items.map(({ funname, example }) => [funname, classname, example] as const),
)

test.each(snippets)('the snippet "%s" works on what designers draw', async (_, classname, script) => {
  const event = eventOf(script)
  faults.length = 0
  await open(classname, script, event)
  let works = await run(event)
  if (classname !== '门户页面') {
    // Some work only on a stored record, others only on one that is being edited.
    await open(classname, script, event)
    await page.evaluate('activehost.editVoucher()')
    // The run stands before the ||, as the other order would skip it after a first success and
    // leave its faults unseen.
    works = (await run(event)) || works
  }
  expect(faults).toEqual([])
  expect(works).toBe(true)
})
