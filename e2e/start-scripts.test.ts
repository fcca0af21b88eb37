/*
 * Checks that start scripts of forms find what they need and that first lists, new records and
 * required attachments behave around them. Small helpers build designs from plain objects, with
 * scripts as strings that the client runs. Where open() is used, the design and the delaying,
 * failing or counting routes are in place before the form's address is visited, so they catch its
 * first requests. The scripts leave their traces on window or activehost, and the tests poll these
 * from outside.
 */
import type { Page, Route } from 'playwright-core'
import { expect, test } from 'vitest'
import { write } from './hands'
import { serveDesign, type StoredDesign } from './own-design'
import { button, field, prepareWalks } from './walks'

const { server, openAs } = prepareWalks()

type Control = Record<string, unknown>

/**
 * The key and the name are the same string, by which scripts then reach the control, as in
 * tbrefs.grid. Further settings are spread last and may replace any of these.
 */
const control = (type: string, name: string, more: Control = {}) => ({ type, key: name, name, ...more })

/** Two tabs; the given controls stand on the closed one. */
const closedTab = (...items: Control[]) =>
  control('tabpanel', 'tabs', {
    value: 'one',
    cols: [
      { name: 'one', label: '一', items: [] },
      { name: 'two', label: '二', items },
    ],
  })

/**
 * Names no open panel, whereas the tabs above say with their value which one is open.
 */
const closedPanel = (...items: Control[]) =>
  control('collapse', 'panels', { cols: [{ name: 'more', text: '更多', items }] })

/**
 * Has one column and always the name "grid", so a design can hold just one of these without a
 * clash.
 */
const grid = (datasource: string, field: string, more: Control = {}) =>
  control('table', 'grid', {
    datasource,
    cols: [{ key: field, field, label: field, allownull: true }],
    ...more,
  })

/** Starts the client anew with a design, over the data sets of a demo form. */
async function open(query: string, design: StoredDesign, prepare?: (page: Page) => Promise<unknown>) {
  const page = await openAs('sunyue', '/err')
  // Leaves the client completely; going from one address behind the # to another would keep the
  // old one running.
  await page.goto('about:blank')
  await serveDesign(page, design)
  await prepare?.(page)
  // The query follows "formid=" directly, so it may bring more parameters, as "order&key=order-1"
  // does.
  await page.goto(server.page(`/show?formid=${query}`))
  return page
}

/**
 * Holds a request back for the given milliseconds, then lets it go on to the server.
 */
const late = (delay: number) => (route: Route) => void setTimeout(() => void route.continue(), delay)

test.each([1366, 390])(
  'start scripts find every control, wherever it stands and however late it comes, at %i px',
  async (width) => {
    // Builds script text that notes which controls are missing at a given moment. An empty array
    // adds nothing to a string, so "init misses: " with nothing behind it means that each one was
    // found. For the template it is not enough to exist: the marked element inside it must be
    // drawn.
    const look = (moment: string) => `const form = this.form, found = {
    tree: form.zolvatreerefs.tree, template: form.getUserTmp('template')?.$refs.mark, component: form.getMyComp('component'),
    upload: form.attachment.upload_contract, office: form.docrefs.office, online: form.docinstance.online,
    map: form.maps.map, grid: form.tbrefs.grid,
  };
  (window.seen ??= []).push('${moment} misses: ' + Object.keys(found).filter((name) => !found[name]))`
    // The controls stand where a form might put off drawing them: on a closed tab, in a closed
    // panel within that tab, in a collapsed card and in a hidden aside.
    const list = [
      control('tree', 'tree', { options: { datasource: 'order_lines' } }),
      control('usertmp', 'template', {
        options: { temp: '<b ref="mark">1</b>', mounted: { body: look('mounted') } },
      }),
      closedTab(
        control('upload', 'upload', {
          options: { multiple: true, classcode: 'contract', classname: '合同' },
        }),
        closedPanel(
          control('usercomp', 'component', { formid: 'order_summary' }),
          grid('order_lines', 'cmemo'),
        ),
      ),
      control('card', 'card', { collapsed: 1, cols: [control('office', 'office'), control('amap', 'map')] }),
      control('container', 'page', {
        visible: true,
        layout: 'lr',
        aside: { defhidden: 1 },
        asideitems: [control('wpsdoc', 'online', { notautoload: true })],
      }),
    ]
    const form = { aftervoucherinit: look('init'), aftervoucherload: look('load') }
    const page = await open('order&key=order-1', { form, list }, async (page) => {
      await page.setViewportSize({ width, height: 800 })
      // The programs for some controls and the user templates come a second late, so a script that
      // did not wait for them would report misses.
      await page.route(/assets\/(Tree|parts|MapItem)-|getusertmp/, late(1000))
    })
    // Comparing the whole array also proves the order of the three moments, and that each script
    // ran once.
    await expect
      .poll(() => page.evaluate('window.seen'))
      .toEqual(['mounted misses: ', 'init misses: ', 'load misses: '])
  },
)

test('a user component is drawn and mounted before the start script', async () => {
  // The steps live in the component. Its own mounted writes the first and the form's start script
  // the second, so their order can be read from one array.
  const ccontent = JSON.stringify({
    html: '<el-input ref="box" />',
    data: '{ steps: [] }',
    mounted: "this.steps.push('mounted')",
  })
  const design = {
    form: {
      aftervoucherinit: "const own = this.getMyComp('own'); own.steps.push('init ' + !!own.$refs.box)",
    },
    list: [control('usercomp', 'own', { formid: 'own' })],
  }
  // Answers the request for the component's code here, so none has to be stored on the server.
  const page = await open('order&key=order-1', design, (page) =>
    page.route(/getusertmp/, (route) => route.fulfill({ json: { bsuc: true, result: { ccontent } } })),
  )
  await expect
    .poll(() => page.evaluate('window.activehost?.comprefs.own?.steps.join()'))
    .toBe('mounted,init true')
})

test('the first rows of a grid on a closed tab pass its script', async () => {
  // The grid is used at once, so the script would throw if the closed tab had not yet given it.
  // The new record then brings two rows, which afteraddrow receives as an array in its first
  // argument.
  const page = await open('order', {
    form: { aftervoucherinit: "this.tbrefs.grid.clearSelection(); await this.addVoucher('', 2)" },
    list: [
      closedTab(
        grid('order_lines', 'cmemo', { afteraddrow: "for (const row of arguments[0]) row.cmemo = '新'" }),
      ),
    ],
  })
  await expect
    .poll(() => page.evaluate('window.activehost?.data.order_lines?.map((row) => row.cmemo)'))
    .toEqual(['新', '新'])
})

test('a form whose upload control is lost starts, but saves nothing without the required attachment', async () => {
  const options = { multiple: true, classcode: 'contract', classname: '合同', notempty: true }
  const list = [
    control('button', 'save', { text: '保存', clickevent: 'this.form.saveVoucher()' }),
    closedTab(control('upload', 'upload', { options })),
  ]
  // The program that holds the upload control fails for good. The check before saving therefore
  // cannot rely on the drawn control and has to know from the design what is required.
  const page = await open(
    'customer',
    { form: { aftervoucherinit: 'await this.addVoucher()' }, list },
    (page) => page.route(/assets\/parts-.*js/, (route) => route.abort()),
  )
  // Saving makes sense only once the start script has begun the new record.
  await page.waitForFunction("window.activehost?.vostate === 'add'")
  await button(page, '保存').click()
  await page.getByText('附件合同未上传').waitFor()
})

test('a required attachment in a drawer that nobody has opened is missed too', async () => {
  const options = { multiple: true, classcode: 'contract', classname: '合同', notempty: true }
  const list = [
    control('view', 'files', { mobiledistypepc: 'rtl', cols: [control('upload', 'upload', { options })] }),
  ]
  const page = await open('customer', { form: { aftervoucherinit: 'await this.addVoucher()' }, list })
  await page.waitForFunction("window.activehost?.vostate === 'add'")
  // This design has no button, so the save is called directly, while the drawer is still closed.
  await page.evaluate('activehost.saveVoucher()')
  await page.getByText('附件合同未上传').waitFor()
  await page.evaluate('activehost.drawvisibles.v_files = true')
  // Waits for "attached" and not for visible, as a file input may well be hidden behind a button.
  await page.locator('.form-drawer input[type=file]').first().waitFor({ state: 'attached' })
})

/**
 * The distinct levels of the loaded rows, as source text for the page. As long as there are no
 * rows, the Set is made from undefined and the result is an empty array, so polling can begin
 * early.
 */
const shownLevels = '[...new Set(window.activehost?.data.customer_list?.map((row) => row.clevel))].sort()'

test.each([
  { what: 'wait for the callbacks of the start script', delay: 100, levels: ['A'] },
  { what: 'come without an answer that takes too long', delay: 20_000, levels: ['A', 'B', 'C'] },
])('the first lists $what', async ({ delay, levels }) => {
  // Used twice, one inside the other: the first answer sends the second request, and only its
  // callback sets the filter. At a delay of 100 the list thus has to wait for about 200 ms; at 20
  // seconds it is expected to load unfiltered, with all three levels.
  const ask = (then: string) => `this.getRemotData('slow', 'get', {}, () => { ${then} })`
  const design = {
    form: { aftervoucherinit: ask(ask("this.filterdata.clevel_list = 'A'")) },
    list: [grid('customer_list', 'clevel', { pagetype: 'remote', pagesize: 50 })],
  }
  const page = await open('customer_list', design, (page) =>
    page.route(/\/slow/, (route) => void setTimeout(() => void route.fulfill({ json: {} }), delay)),
  )
  await expect.poll(() => page.evaluate(shownLevels)).toEqual(levels)
})

test('a first list loads again for a filter that a timer has set, and only then', async () => {
  let requests = 0
  const list = [grid('customer_list', 'clevel', { pagetype: 'remote', pagesize: 50 })]
  // With "A" a second request is expected after the first load, to fetch the filtered rows; the
  // other case must get by with one.
  for (const [level, expected] of [
    ['A', 2],
    ['', 1],
  ] as const) {
    // Each round counts for itself.
    requests = 0
    const form = {
      aftervoucherinit: `setTimeout(() => (this.filterdata.clevel_list = '${level}'), 100); setTimeout(() => (window.isOver = true), 1200)`,
    }
    const page = await open('customer_list', { form, list }, (page) =>
      page.route(/listdata/, (route) => (requests++, route.continue())),
    )
    // The flag comes 1100 ms after the filter is set, which leaves a needless second request time
    // to show up in the count.
    await page.waitForFunction('window.isOver')
    await expect.poll(() => page.evaluate(shownLevels)).toEqual(level ? [level] : ['A', 'B', 'C'])
    expect(requests).toBe(expected)
  }
})

test("a tab's script finds the library on the frame, and its window shows its markup as it is", async () => {
  const page = await openAs('sunyue', '/index')
  // Single quotes keep the ${...} as plain text here. It is filled in later, when the click
  // script, where the markup stands between backticks, runs inside the tab.
  const markup = '<input value="${typeof parent.activehost.msg}"><button onclick="this.remove()">好</button>'
  await serveDesign(page, {
    list: [control('button', 'show', { text: '显示', clickevent: `this.pop({}, \`${markup}\`)` })],
  })
  await page.waitForFunction('window.framehost?.tabs.length && !framehost.isloading')
  // The id "own" given here returns in the frame's id, "frame_own".
  await page.evaluate(`AddTab('${server.page('/show?formid=customer')}', '试', 'own')`)
  const tab = page.frameLocator('#frame_own')
  await button(tab, '显示').click()
  // The box reads "function" only if the script in the tab reached msg on the frame around it.
  expect(await tab.getByRole('dialog').getByRole('textbox').inputValue()).toBe('function')
  await button(tab, '好').click()
  // The button removes itself by its inline onclick, so its going proves that the markup kept its
  // handler.
  await button(tab, '好').waitFor({ state: 'detached' })
})

test('what a first script edits is the record that the form was opened with', async () => {
  const page = await openAs('sunyue', '/err')
  await serveDesign(page, {
    form: { aftervoucherinit: 'this.editVoucher()' },
    list: [control('text', 'cname', { field: 'cname', title: '客户名称' })],
  })
  await page.goto(server.page('/show?formid=customer&key=customer-2'))
  // Both values are read in one call, so a key of one moment cannot be paired with the state of
  // another.
  const shown = () => page.evaluate('[activehost.data.keyid, activehost.vostate]')
  await expect.poll(shown).toEqual(['customer-2', 'edit'])
})

test('a dialog for a new record begins another one after the last was given up or saved', async () => {
  const page = await openAs('sunyue', '/show?formid=customer_list')
  await page.waitForFunction('window.activehost?.visible')
  const dialog = page.getByRole('dialog')
  const name = field(dialog, '客户名称')
  // Two rounds end a record, one by giving it up and one by saving it; the third only checks that
  // the dialog begins afresh after the save.
  for (const end of ['放弃', '保存', '']) {
    await page.evaluate(`activehost.showDialog({ id: 'new', name: 'customer', formpara: { isnew: 1 } })`)
    await expect.poll(() => name.isEditable()).toBe(true)
    expect(await name.inputValue()).toBe('')
    if (!end) return
    await write(field(dialog, '客户编码'), 'NEW')
    await write(name, '新客户')
    await button(dialog, end).click()
    // Giving up brings a question that has to be confirmed; saving goes on without one.
    if (end === '放弃') await button(page, '确定').click()
    await button(page, '确定').waitFor({ state: 'hidden' })
    await expect.poll(() => name.isEditable()).toBe(false)
    await button(dialog, '关闭此对话框').click()
    // Without this wait, the next round could find the fields of the dialog that is just closing.
    await name.waitFor({ state: 'hidden' })
  }
})
