/*
 * Drives the editable line grid of an order form in a real browser and checks what ends up in the
 * form's data. Each test opens a fresh record through openLines, which serves a made-up form
 * design, counts and delays the look-ups of codes, and hands back readers for the lines, the
 * change events heard and the requests asked. Entries are made by cell and typeInto, with real
 * clicks and keys. Since answers come late by design, results are mostly polled, and some tests
 * hold a request back until they release it. Global names in the page, such as form, heard and
 * saving, are set up while the form is opened and used.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { compose, write } from './hands'
import { signIn } from './harness'
import { serveDesign } from './own-design'
import { button, field, prepareWalks } from './walks'

const { server, openAs, openPage, openPhone } = prepareWalks()

/**
 * Serves for column settings, grid settings and lines read back from the page alike. Values are
 * unknown, so the tests compare them with matchers or turn them into text first.
 */
type Settings = Record<string, unknown>

/**
 * Later spreads win, so `more` can replace any default, even the field. An empty edittype also
 * makes the column not editable: column('cproduct', '') is a cell that is only shown.
 */
const column = (name: string, edittype: string, more: Settings = {}) => ({
  ...{ field: name, key: name, label: name, width: 150, visible: true, allownull: true },
  ...{ editable: !!edittype, edittype, ...more },
})

/** It shows the product's name, and a typed value is looked up among the codes. */
const product = (more: Settings = {}) =>
  column('cproductname', 'refer', {
    options: {
      options: {
        ...{ refertype: 'product', referformid: 'form_refer_product', autorefer: 1, autocheck: 1 },
        ...{ keyfield: 'ccode', referfield: 'cname,ccode,iprice', retfield: 'cproductname,cproduct,iprice' },
        ...more,
      },
    },
  })

/**
 * Tests address cells by place in this order: 0 product, 1 quantity, 2 price, 3 memo. A test that
 * passes its own `cols` replaces the whole list, and its places count from that list instead.
 */
const defaultColumns = [
  product(),
  column('iquantity', 'number'),
  column('iprice', 'number'),
  column('cmemo', 'text'),
]

/** A new record with three lines. Look-ups are answered after `delay` milliseconds. */
async function openLines(grid: Settings, { delay = 0, isPhone = false } = {}) {
  const page = await (isPhone ? openPhone() : openPage())
  // Signing in comes before the form is opened, and the wait for the address to leave the login
  // page keeps the later goto from cutting the sign-in short.
  await page.goto(server.page('/login'))
  await signIn(page, 'sunyue')
  await page.waitForURL((url) => !url.hash.includes('login'))
  // The form starts a new record by itself through aftervoucherinit, and newrowcount gives it the
  // three lines waited for below. The save button leaves its promise in window.saving so that a
  // test can await a save begun by a click. `grid` is spread over the table's defaults, but
  // valuechanged stands after it: each change is first noted in window.heard, then the test's own
  // script runs.
  await serveDesign(page, {
    form: { aftervoucherinit: 'await this.addVoucher("add")' },
    list: [
      { type: 'button', key: 'add', name: 'add', text: '新增', btnfun: 'add', newrowcount: 3 },
      {
        type: 'button',
        key: 'save',
        name: 'save',
        text: '保存',
        clickevent: 'await (window.saving = this.form.saveVoucher())',
      },
      { type: 'text', key: 'memo', name: 'memo', field: 'cmemo', title: 'Head' },
      { type: 'date', key: 'day', name: 'day', field: 'ddate', title: 'Day' },
      {
        ...{ type: 'refer', key: 'who', name: 'who', field: 'ccustomer', title: 'Customer' },
        options: {
          refertype: 'customer',
          autorefer: 1,
          keyfield: 'ccode',
          referfield: 'ccode,cname',
          retfield: 'ccustomer,cmemo',
        },
      },
      {
        ...{ type: 'table', key: 'lines', name: 'lines', datasource: 'order_lines', pagetype: 'inner' },
        ...{ height: '300px', showheader: 1, cols: defaultColumns, ...grid },
        valuechanged: `window.heard.push(field + '=' + value)\n${String(grid.valuechanged ?? '')}`,
      },
    ],
  })
  // This handler belongs to the page, so unrouteAll on the context doesn't remove it. Playwright
  // asks the handler registered last first, and continue() sends the request without asking older
  // ones. A test that adds its own refercheck handler therefore bypasses both the delay and the
  // count here.
  const asked: string[] = []
  await page.route(/refercheck/, async (route) => {
    asked.push(route.request().url())
    await new Promise((later) => setTimeout(later, delay))
    await route.continue()
  })
  await page.goto(server.page('/show?formid=order'))
  // Typing must not begin before the new record has its three lines, because the tests address
  // them by number.
  await page.waitForFunction('window.activehost?.data?.order_lines?.length === 3')
  // The list of products keeps its own design.
  await page.context().unrouteAll()
  // Emptying heard at this point keeps events raised while the record was set up out of the tests'
  // counts. `void` makes the expression undefined, so the browser needn't serialise the whole form
  // as a result.
  await page.evaluate('window.heard = []; void (window.form = activehost)')
  return {
    page,
    asked,
    heard: () => page.evaluate<string[]>('heard'),
    // The round trip through JSON gives plain data instead of live objects of the page. Properties
    // that are undefined disappear in it, which is why tests read a blank value with `?? ''`.
    lines: () => page.evaluate<Settings[]>('JSON.parse(JSON.stringify(form.data.order_lines))'),
  }
}

/**
 * Rows and places count from zero, and rows with the class gap are left out. The locator is looked
 * up anew at each use, so under a filter, row 0 is the first line shown, not the first line of the
 * data.
 */
const cell = (page: Page, row: number, place: number) =>
  page.locator('tbody tr:not(.gap)').nth(row).locator('td').nth(place)

/**
 * Waiting for the focus inside the editor matters, as keys go to whatever has the focus. The text
 * may end in a line feed, which the keyboard sends as Enter: 'P0101\n' enters the code and leaves
 * the cell.
 */
async function typeInto(page: Page, row: number, place: number, text: string): Promise<void> {
  // The editor may lie over the cell already.
  await cell(page, row, place).click({ force: true })
  await page.locator('.cell-editor :focus').waitFor()
  await page.keyboard.type(text)
}

/**
 * Saves by script, without a click that would take the focus out of the open cell. evaluate waits
 * for the returned promise, so the save has run its course, successful or not, when this resolves.
 */
const save = (page: Page) => page.evaluate('form.saveVoucher()')
/**
 * A save that was stopped leaves vostate at something other than browse; saving itself doesn't
 * have to throw for a test to notice.
 */
const isSaved = (page: Page) => page.evaluate<boolean>('form.vostate === "browse"')

/** The button stays down as long as a person holds it: a quick answer comes meanwhile. */
const leavings: Record<string, (page: Page) => Promise<unknown>> = {
  'a click into another cell': (page) => cell(page, 2, 3).click({ delay: 150 }),
  'a click into the head': (page) => field(page, 'Head').click(),
  Enter: (page) => page.keyboard.press('Enter'),
  Tab: (page) => page.keyboard.press('Tab'),
}

// The look-up fills name, code and price from one entry, and the script turns the typed 2 into 2 *
// 12 = 24. Neither may count as a further entry, however the cell is left: just two events are
// heard, the second with the typed 2, and the code is asked for once.
test.each(Object.entries(leavings))('what others make of an entry is no new entry: %s', async (_, leave) => {
  const { page, asked, heard, lines } = await openLines({
    valuechanged: "if (field == 'iquantity') row.iquantity = value * 12",
  })
  await typeInto(page, 0, 0, 'P0101')
  await leave(page)
  await expect.poll(heard).toHaveLength(1)
  await page.keyboard.press('Escape')
  await typeInto(page, 0, 1, '2')
  await leave(page)
  await button(page, '保存').click()
  await expect.poll(() => isSaved(page)).toBe(true)
  const [line] = await lines()
  expect(line).toMatchObject({ cproduct: 'P0101', iquantity: 24, iprice: 260 })
  expect(await heard()).toEqual([`cproductname=${String(line?.cproductname)}`, 'iquantity=2'])
  expect(asked).toHaveLength(1)
})

test('Escape takes back a code that is being typed, but no text, and nothing that a slow answer has brought', async () => {
  const cols = [product(), column('iprice', 'number'), column('cproduct', 'text')]
  const { page, lines } = await openLines({ cols }, { delay: 500 })
  for (const [row, [place, text]] of (
    [
      [1, ''],
      [2, 'mine'],
      [0, 'more'],
    ] as const
  ).entries()) {
    await typeInto(page, row, 0, 'P0101')
    await page.keyboard.press('Enter')
    await typeInto(page, row, place, text)
    // The price shows that the answer has come while the other editor is still open. Pressing
    // Escape earlier would not test what happens to values brought in the meantime.
    await expect.poll(async () => (await lines())[row]?.iprice).toBe(260)
    if (text) expect(await page.locator('.cell-editor input').inputValue()).toContain(text)
    await page.keyboard.press('Escape')
    const isText = text === 'mine'
    expect((await lines())[row]).toMatchObject({ cproduct: isText ? text : 'P0101', iprice: 260 })
  }
  const [first, , last] = await lines()
  expect(last?.cproductname).toBe(first?.cproductname)
})

test.each([
  ['typed', product()],
  ['searched', product({ droprefer: 1, referfield: 'ccode,ccode,iprice' })],
])(
  "a script's save waits for the %s code of the open cell, and for the scripts that follow",
  async (_, first) => {
    // The script goes on for 200 ms after the look-up and sets the quantity only then. A save that
    // waited for the answer alone would store the line without the 7.
    const afterrefer = 'await new Promise((later) => setTimeout(later, 200)); row.iquantity = 7'
    const { page, lines } = await openLines({ cols: [first], afterrefer }, { delay: 200 })
    await typeInto(page, 0, 0, 'P0101')
    await save(page)
    expect(await isSaved(page)).toBe(true)
    // toMatchObject compares the length of arrays, so this also demands that the two lines left
    // empty are gone after saving.
    expect(await lines()).toMatchObject([{ cproduct: 'P0101', iprice: 260, iquantity: 7 }])
  },
)

// Three products are ticked for three lines, and the script that follows keeps the form busy for
// 300 ms each time it runs. A second confirmation in that time must neither add lines nor repeat
// codes.
test('what is picked comes once, however often that is confirmed while scripts follow it', async () => {
  const afterrefer = 'await new Promise((later) => setTimeout(later, 300))'
  const { page, lines } = await openLines({ afterrefer })
  const codes = async () => (await lines()).map(({ cproduct }) => cproduct)
  await cell(page, 0, 0).click()
  await page.keyboard.press('Alt+ArrowDown')
  const list = page.getByRole('dialog')
  for (const code of ['P0101', 'P0102', 'P0103'])
    await list.getByRole('row', { name: code }).getByRole('checkbox').click()
  const confirm = button(list, '确定')
  // The place of the button is taken before the first click. The second click goes to bare
  // coordinates, since a click through the locator would wait until the button can be clicked
  // again and so miss the busy moment.
  const { x = 0, y = 0 } = (await confirm.boundingBox()) ?? {}
  await confirm.click()
  await page.getByText('数据处理中').waitFor()
  // P0102 among the codes shows that the picked lines are already being filled in, which puts the
  // second click in the middle of the work rather than before it.
  await expect.poll(codes).toContain('P0102')
  await page.mouse.click(x + 9, y + 9)
  await list.waitFor({ state: 'hidden' })
  expect(await codes()).toEqual(['P0101', 'P0102', 'P0103'])
})

// The customer's look-up writes the name into cmemo, which is the field behind Head. A filled Head
// therefore proves that the save waited for the reference, although nobody left that field.
test("a script's save waits for a head reference that is still being typed", async () => {
  const { page } = await openLines({}, { delay: 200 })
  await typeInto(page, 0, 0, 'P0101')
  await field(page, 'Customer').click()
  await field(page, 'Customer').pressSequentially('C0001')
  await save(page)
  expect(await isSaved(page)).toBe(true)
  expect(await field(page, 'Head').inputValue()).not.toBe('')
})

// The save resolves without having saved: the open list asks for a choice, and the record stays
// unsaved.
test('a code that the list does not know stops the save that waited for it', async () => {
  const { page } = await openLines({}, { delay: 200 })
  await typeInto(page, 0, 0, 'nothing')
  await save(page)
  await page.getByRole('dialog').waitFor()
  expect(await isSaved(page)).toBe(false)
})

test('a save that is clicked out of a refused number or date does not go on, and the next one does', async () => {
  const { page } = await openLines({})
  await typeInto(page, 0, 0, 'P0101')
  // Holding the button for 100 ms separates leaving the field from the click itself, so the
  // refusal happens before the save begins. Awaiting window.saving then gives the outcome of that
  // very save instead of an early look at the state.
  async function press(): Promise<boolean> {
    await button(page, '保存').click({ delay: 100 })
    await page.evaluate('saving')
    return isSaved(page)
  }
  // 'two' is no number, and 30 February is no date. Each refusal stops the save that ran into it,
  // yet a later press goes through without the field being corrected by hand.
  await typeInto(page, 0, 1, 'two')
  expect(await press()).toBe(false)
  await write(page.getByLabel('Day'), '2026/02/30')
  expect(await press()).toBe(false)
  // Buttons pass over a second click that comes too soon.
  await expect.poll(press).toBe(true)
})

/**
 * Fields are paired by position with the returned ones, cproductname, cproduct and iprice, so
 * ccode twice means that the name column receives the code as well. With droprefer the tests hold
 * back referdata requests, which the delay in openLines doesn't touch.
 */
const searched = (more: Settings = {}) => product({ droprefer: 1, referfield: 'ccode,ccode,iprice', ...more })

test('a drop-down keeps what was typed: a price before its slow answer, a code whose search is lost, a free text', async () => {
  const { page, lines } = await openLines({ cols: [searched({ autocheck: 0 }), column('iprice', 'number')] })
  // The executor of a promise runs at once, so `answer` is already its resolver when the next line
  // is reached. Calling it releases the requests held so far, and later ones pass without waiting.
  let answer = () => {}
  const held = new Promise<void>((resolve) => (answer = resolve))
  await page.route(/referdata/, (route) => held.then(() => route.continue()))
  await typeInto(page, 1, 0, 'P0102')
  for (const key of ['Enter', 'Control+z']) await page.keyboard.press(key)
  await typeInto(page, 0, 0, 'P0101')
  await page.keyboard.press('Enter')
  await page.keyboard.type('199\n')
  await expect.poll(() => cell(page, 0, 0).textContent()).toBe('P0101')
  answer()
  await expect.poll(async () => (await lines())[0]?.cproduct).toBe('P0101')
  expect((await lines())[1]?.cproduct ?? '').toBe('')
  await typeInto(page, 1, 0, 'free')
  await page.keyboard.press('Tab')
  await expect.poll(async () => (await lines())[1]?.cproductname).toBe('free')
  // Registered last, this handler is asked before the one above, so searches from here on fail
  // instead of being let through.
  await page.route(/referdata/, (route) => route.abort())
  await typeInto(page, 2, 0, 'P0101\n')
  await save(page)
  expect(await isSaved(page)).toBe(true)
  expect(await lines()).toMatchObject([
    { iprice: 199 },
    { cproductname: 'free' },
    { cproduct: 'P0101', iprice: 260 },
  ])
})

// P0101 is settled at 260, P0102 is asked for and held, and P0101 is typed again before the
// answer. When the answer for P0102 arrives it is out of date, so the line must still show P0101
// and 260, not 312.
test('a code that is typed back counts, however late the answer for the one between them comes', async () => {
  const { page, lines } = await openLines({ cols: [searched(), column('iprice', 'number')] })
  await typeInto(page, 0, 0, 'P0101\n')
  await page.evaluate('form.pending.settled()')
  expect((await lines())[0]).toMatchObject({ iprice: 260 })
  let answer = () => {}
  const held = new Promise<void>((resolve) => (answer = resolve))
  await page.route(/referdata/, (route) => held.then(() => route.continue()))
  // Listening begins before the typing, as the request might otherwise be over before anyone waits
  // for it. Address and body are searched together, so the code is found in either.
  const asked = page.waitForRequest((request) => `${request.url()} ${request.postData()}`.includes('P0102'))
  await typeInto(page, 0, 0, 'P0102')
  await asked
  await page.keyboard.press('Tab')
  await typeInto(page, 0, 0, 'P0101\n')
  answer()
  await page.evaluate('form.pending.settled()')
  expect((await lines())[0]).toMatchObject({ cproduct: 'P0101', iprice: 260 })

  // The same rule for a reference in the head: two names follow each other quickly, and the later
  // one must stand once all look-ups have settled.
  const order = await openAs('sunyue', '/show?formid=order&isnew=1')
  const person = order.getByLabel('业务员', { exact: true })
  await write(person, '张伟')
  await order.keyboard.press('Tab')
  await write(person, '孙悦')
  await order.keyboard.press('Tab')
  await order.evaluate('activehost.pending.settled()')
  expect(await person.inputValue()).toBe('孙悦')
})

// The copy is asked for right after Enter, half a second before the answer. Both lines must have
// code and price, so copying has to wait for the look-up instead of duplicating a half-filled
// line.
test('a row is copied with what its look-up brings', async () => {
  const { page, lines } = await openLines({}, { delay: 500 })
  await typeInto(page, 0, 0, 'P0101\n')
  await page.evaluate('form.copyRow("lines", [form.data.order_lines[0]])')
  const filled = { cproduct: 'P0101', iprice: 260 }
  expect((await lines()).slice(0, 2)).toMatchObject([filled, filled])
})

// The box is clicked directly, without opening its cell first, and the first click must already
// count. The column knows its set state as the text '1', so counting two ticked boxes after the
// save checks that a stored number is recognised too.
test('the first click ticks a box in any row, and the tick is shown when the server answers with a number', async () => {
  const tick = column('iquantity', 'checkbox', { options: { options: { truelabel: '1', falselabel: '0' } } })
  const { page, heard } = await openLines({ cols: [tick] })
  for (const row of [0, 1]) await cell(page, row, 0).locator('input').click()
  await expect.poll(heard).toEqual(['iquantity=1', 'iquantity=1'])
  await save(page)
  expect(await isSaved(page)).toBe(true)
  expect(await page.locator('tbody input:checked').count()).toBe(2)
})

// Tab leads from cspec over the hidden cunit to the quantity. The 1 sets itotal, which hides the
// price, so Enter must go on to cmemo, where 'b' is heard. Shift+Tab later passes over cunit in
// the other direction and puts 'c' into cspec.
test('the keyboard passes over hidden columns, also one that the entry itself hides', async () => {
  const cols = [
    column('cspec', 'text'),
    column('cunit', 'text', { visibleformula: 'return false' }),
    column('iquantity', 'number'),
    column('iprice', 'number', { visibleformula: 'return !this.form.data.itotal' }),
    column('cmemo', 'text'),
  ]
  const valuechanged = "if (field == 'iquantity') this.form.data.itotal = value"
  const { page, heard } = await openLines({ cols, valuechanged })
  await typeInto(page, 0, 0, 'a')
  for (const key of ['Tab', '1', 'Enter', 'b', 'Enter', '2', 'Shift+Tab', 'c', 'Enter']) {
    await page.keyboard.press(key)
  }
  await expect.poll(heard).toEqual(['cspec=a', 'iquantity=1', 'cmemo=b', 'iquantity=2', 'cspec=c'])
})

// The grid begins with three lines, so the fourth text of the first column needs a line that
// addrow supplies. After 'd' the arrow leads below the fourth line; ArrowUp comes back, and 'e'
// replaces the 'd' there. Just the first four lines are compared, since more may follow.
test('arrows take what was typed and lead down a column, also to lines that are still to come', async () => {
  const cols = [
    product(),
    column('iquantity', 'number'),
    column('ddelivery', 'date'),
    column('cmemo', 'text'),
  ]
  const { page, lines } = await openLines({ cols, addrow: 1 })
  const typed = [
    ['P0101', 'P0102', 'P0103', 'P0104'],
    ['5', '6', '7', '8'],
    ['2027-1-5', '2027-1-6', '2027-1-7', '2027-1-8'],
    ['a', 'b', 'c', 'd'],
  ]
  for (const [place, texts] of typed.entries()) {
    await cell(page, 0, place).click()
    await page.locator('.cell-editor :focus').waitFor()
    for (const text of texts) {
      await page.keyboard.type(text)
      await page.keyboard.press('ArrowDown')
    }
  }
  await page.keyboard.press('ArrowUp')
  await page.keyboard.type('e')
  await page.keyboard.press('Enter')
  await expect.poll(async () => (await lines())[3]?.iprice).toBeTruthy()
  expect((await lines()).slice(0, 4)).toMatchObject([
    { cproduct: 'P0101', iquantity: 5, ddelivery: '2027/01/05', cmemo: 'a' },
    { cproduct: 'P0102', iquantity: 6, ddelivery: '2027/01/06', cmemo: 'b' },
    { cproduct: 'P0103', iquantity: 7, ddelivery: '2027/01/07', cmemo: 'c' },
    { cproduct: 'P0104', iquantity: 8, ddelivery: '2027/01/08', cmemo: 'e' },
  ])
})

// Without delay and with 300 ms the same keys must give the same lines. Place 0 is the code that
// can't be typed, so entry starts at place 1. The letter O in 'PO102' makes that code unknown: its
// line keeps quantity and memo but gets no code, and the lines after it must not shift.
test.each([0, 300])(
  'lines come from paper by Enter, with answers after %i ms, and arrows pass over the cells that stay',
  async (delay) => {
    const cols = [
      column('cproduct', ''),
      product(),
      column('iquantity', 'number'),
      column('ddelivery', 'date'),
      column('cmemo', 'text'),
    ]
    const { page, lines } = await openLines({ cols, addrow: 1 }, { delay })
    const { keyboard } = page
    // Keys are written as on paper: the text is split at blanks, ⏎ stands for Enter and ↓ for
    // ArrowDown, and anything else is typed.
    const enter = async (text: string) => {
      for (const part of text.split(' '))
        await (part === '⏎'
          ? keyboard.press('Enter')
          : part === '↓'
            ? keyboard.press('ArrowDown')
            : keyboard.type(part))
    }
    // Blank values stay as gaps between the joining spaces. Code P0101, quantity 1, no date and
    // memo 'a' give 'P0101 1  a' with two spaces; without a code the leading space is trimmed,
    // leaving '2  b'.
    const stored = async () =>
      (await lines()).map(({ cproduct, iquantity, ddelivery, cmemo }) =>
        [cproduct, iquantity, ddelivery, cmemo]
          .map((value) => value ?? '')
          .join(' ')
          .trim(),
      )
    await cell(page, 0, 1).click()
    await page.locator('.cell-editor :focus').waitFor()
    // Nobody sees the answer for the misspelt code before the next lines are written.
    await enter('P0101 ⏎ 1 ⏎ ⏎ a ⏎ PO102 ⏎ 2 ⏎ ⏎ b ⏎ P0103 ⏎ 3 ⏎ ⏎ c ⏎ P0104 ⏎ 4 ⏎ ⏎ d ⏎')
    const written = ['P0101 1  a', '2  b', 'P0103 3  c', 'P0104 4  d']
    await expect.poll(async () => (await stored()).slice(0, 4)).toEqual(written)
    await cell(page, 0, 1).click()
    await enter('P0201 ↓ ↓ ↓ P0202 ⏎')
    await cell(page, 0, 3).click()
    await enter('2027-2-1 ↓ ↓ ↓ 2027-2-4 ⏎')
    const corrected = ['P0201 1 2027/02/01 a', '2  b', 'P0103 3  c', 'P0202 4 2027/02/04 d']
    await expect.poll(async () => (await stored()).slice(0, 4)).toEqual(corrected)
  },
)

test('choices are entered as in a sheet, and a click means the line that it was made on, though a filter takes that away', async () => {
  const options = ['red', 'blue'].map((name) => ({ label: name, value: name }))
  const choice = (name: string) => column(name, 'select', { options: { options: { options } } })
  const cols = [choice('cspec'), choice('cmemo'), column('iquantity', 'number')]
  const { page, lines } = await openLines({
    cols: [...cols, column('ddelivery', 'time'), column('iprice', 'number')],
  })
  const { keyboard } = page
  const entered = async () =>
    (await lines()).map(({ cspec, cmemo, iquantity }) => [cspec, cmemo, iquantity].join(' ').trim())
  // Escape closes the editor but leaves the cell chosen, so the word typed next begins an entry
  // there, as in a sheet, and ArrowRight takes it and moves on.
  for (const row of [0, 1]) {
    await cell(page, row, 0).click({ force: true })
    await keyboard.press('Escape')
    for (const text of ['red', 'blue', '5']) {
      await keyboard.type(text)
      await keyboard.press('ArrowRight')
    }
  }
  await expect.poll(entered).toEqual(['red blue 5', 'red blue 5', ''])
  await cell(page, 0, 1).click({ force: true })
  await keyboard.press('Escape')
  for (const key of ['red', 'ArrowDown', 'ArrowDown', 'red', 'ArrowUp'])
    await (key === 'red' ? keyboard.type(key) : keyboard.press(key))
  await expect.poll(entered).toEqual(['red red 5', 'red blue 5', 'red'])
  // The last 'red' of the third line stands in cmemo, not in cspec, so the filter keeps the first
  // two lines. Entering 'blue' takes the first line out of the filter at the moment its quantity
  // is clicked. The 77 must still land in that line and not in the one that moves up, which keeps
  // its 5.
  await page.evaluate("form.tbrefs.lines.doFilter((rows) => rows.filter(({ cspec }) => cspec === 'red'))")
  await cell(page, 0, 0).click()
  await page.locator('.cell-editor :focus').waitFor()
  await keyboard.type('blue')
  await cell(page, 0, 2).click({ force: true })
  await page.locator('.cell-editor .number:focus').waitFor()
  await keyboard.type('77')
  await keyboard.press('Enter')
  await expect.poll(entered).toEqual(['blue red 77', 'red blue 5', 'red'])
  for (const text of ['8:30', '9']) {
    await keyboard.type(text)
    await keyboard.press('Enter')
  }
  await expect.poll(lines).toMatchObject([{ ddelivery: expect.stringContaining('08:30'), iprice: 9 }, {}, {}])
})

// A new line can come from the grid's addrow or from the script, which adds one when the last line
// gets its product, and a page holds three lines. The quantities show that no line is skipped or
// entered twice. The patterns are tied to the start alone, because empty lines may follow.
test('lines go on by Enter, Tab and arrows at the edge of a page, whoever adds them, and Shift marks', async () => {
  const { page, lines } = await openLines({
    cols: [column('cproduct', ''), product(), column('iquantity', 'number')],
    ...{ addrow: 1, addrowcount: 1, pagesize: 3 },
    valuechanged:
      "if (field === 'cproductname' && row === this.form.data.order_lines.at(-1)) await this.form.addRow('lines', 1)",
  })
  const { keyboard } = page
  const press = async (...keys: readonly string[]) => {
    // Texts beginning with P or a digit are typed, everything else is pressed as a key. A key name
    // such as PageDown would be typed out here.
    for (const key of keys) await (/^[P\d]/.test(key) ? keyboard.type(key) : keyboard.press(key))
  }
  const quantities = async () => (await lines()).map(({ iquantity }) => iquantity ?? '').join(' ')
  await cell(page, 0, 1).click()
  await page.locator('.cell-editor :focus').waitFor()
  for (const count of ['1', '2', '3', '4']) await press('P0101', 'Enter', count, 'Enter')
  await press('P0102', 'Tab', '5', 'Tab', 'P0103', 'Tab', '6', 'ArrowUp', 'Escape')
  await expect.poll(quantities).toMatch(/^1 2 3 4 5 6/)
  await press('ArrowDown', 'ArrowDown', '7', 'ArrowUp', 'Escape')
  await expect.poll(quantities).toMatch(/^1 2 3 4 5 6 7/)
  // The mark covers the lines with 5 and 6, and Delete empties both. Two blanks between 4 and 7
  // leave three spaces in a row, which is what ` {3}` stands for.
  await press('Shift+ArrowUp', 'Delete')
  await expect.poll(quantities).toMatch(/^1 2 3 4 {3}7/)
  // Removing the first two lines and taking that back must restore 1 and 2, without also undoing
  // the Delete before it.
  await page.evaluate('form.tbrefs.lines.setSelection(form.data.order_lines.slice(0, 2))')
  await button(page, '删行').click()
  await expect.poll(quantities).toMatch(/^3 4 {3}7/)
  await press('Control+z')
  await expect.poll(quantities).toMatch(/^1 2 3 4 {3}7/)
})

// Without addrow there is nothing below the third line. In the first round 5, 6 and 7 fill the
// quantities and 8 must go nowhere. In the second, Enter leaves the last cell, so 'P' and '5' are
// dropped; two steps left from the memo lead back to the quantity, where 9 replaces 7.
test('what is typed behind the last line replaces nothing', async () => {
  const { page, lines } = await openLines({})
  const quantities = async () => (await lines()).map(({ iquantity }) => iquantity)
  const message = page.getByText('后面没有可填的行，没有录入')
  for (const [place, keys] of [
    [1, ['5', 'ArrowDown', '6', 'ArrowDown', '7', 'ArrowDown', '8', 'Escape']],
    [3, ['Enter', 'P', 'Enter', '5', 'ArrowLeft', 'ArrowLeft', '9', 'Enter']],
  ] as const) {
    await cell(page, place === 1 ? 0 : 2, place).click()
    await page.locator('.cell-editor :focus').waitFor()
    for (const key of keys) await page.keyboard.press(key)
    await message.first().waitFor()
  }
  await expect.poll(quantities).toEqual([5, 6, 9])
  expect((await lines())[2]?.cmemo ?? '').toBe('')
})

// The grid is as high as the window and starts below its top, so its lower part lies outside.
// After twenty steps down, the current cell must have been scrolled into view. If it has no box at
// all, y falls back to 0 and the check fails.
test('arrows lead to no cell below the edge of the window', async () => {
  const { page } = await openLines({ height: '500px' })
  await page.setViewportSize({ width: 1366, height: 500 })
  await page.evaluate("form.addRow('lines', 30)")
  await cell(page, 0, 1).click()
  await page.locator('.cell-editor :focus').waitFor()
  for (const key of ['Escape', ...Array.from({ length: 20 }, () => 'ArrowDown')])
    await page.keyboard.press(key)
  const { y = 0, height = 0 } = (await page.locator('.scroller .here').boundingBox()) ?? {}
  expect([y > 0, y + height <= 500]).toEqual([true, true])
})

test('an order is written and corrected as in a sheet', async () => {
  // The code column here is typed into directly. Just `field` is replaced in it, and the name
  // stands beside it as a column that can't be edited. The places are therefore 0 code, 1 name, 2
  // quantity, 3 price, 4 memo.
  const byCode = product({ referfield: 'ccode,cname,iprice', retfield: 'cproduct,cproductname,iprice' })
  const cols = [
    { ...byCode, field: 'cproduct' },
    column('cproductname', '', { align: 'left' }),
    ...defaultColumns.slice(1),
  ]
  // Closes the price of any line whose product is P0102, whichever line that is at the moment.
  const cellclick = "return column.property != 'iprice' || row.cproduct != 'P0102'"
  const { page, lines } = await openLines({ cols, cellclick })
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  const { keyboard, mouse } = page
  const press = async (...keys: string[]) => {
    // Single characters are typed and longer names are pressed as keys or shortcuts, so a number
    // has to be given digit by digit.
    for (const key of keys) await (key.length > 1 ? keyboard.press(key) : keyboard.type(key))
  }
  const copy = (text: string) => page.evaluate((text) => navigator.clipboard.writeText(text), text)
  const copied = () => page.evaluate(() => navigator.clipboard.readText())
  async function drag(from: [row: number, place: number], to: [row: number, place: number]): Promise<void> {
    await cell(page, ...from).hover()
    await mouse.down()
    await cell(page, ...to).hover()
    await mouse.up()
  }
  const fields = ['cproduct', 'iquantity', 'iprice', 'cmemo']
  const stored = async () => (await lines()).map((line) => fields.map((field) => line[field] ?? '').join(' '))
  // The steps can't be reordered or run alone: each starts from the lines, clipboard, chosen cell
  // and undo history that the one before left. A line reads code, quantity, price, memo, so 'P0101
  // 260 ' has neither quantity nor memo.
  const steps: [what: string, act: () => Promise<unknown>, expected: string[]][] = [
    [
      'codes are pasted',
      async () => {
        await copy('P0101\nP0102\nP0103\n')
        await cell(page, 0, 0).click()
        await page.locator('.cell-editor :focus').waitFor()
        await press('Control+v')
      },
      ['P0101  260 ', 'P0102  312 ', 'P0103  374.4 '],
    ],
    [
      'letters on a cell begin its entry, and an arrow leads on',
      async () => {
        // The name can't be edited, so 'x' on it must change nothing. ArrowRight leads to the
        // quantity, where 50 and 6 are taken by the arrows, while the 7 is given up by Escape.
        await press('Escape')
        await cell(page, 0, 1).click()
        await press('x', 'ArrowRight', '5', '0', 'ArrowDown', '6', 'ArrowDown', '7', 'Escape', 'Escape')
      },
      ['P0101 50 260 ', 'P0102 6 312 ', 'P0103  374.4 '],
    ],
    [
      'one entry is taken back, and the next letters correct it',
      () => press('Control+z', '8', 'Enter'),
      ['P0101 50 260 ', 'P0102 8 312 ', 'P0103  374.4 '],
    ],
    [
      'a column is pasted where the mouse has marked it, whichever cell is open',
      async () => {
        await copy('7\n8\n9\n')
        await drag([0, 2], [2, 2])
        await press('Control+v')
      },
      ['P0101 7 260 ', 'P0102 8 312 ', 'P0103 9 374.4 '],
    ],
    ['Delete empties what is marked', () => press('Delete'), ['P0101  260 ', 'P0102  312 ', 'P0103  374.4 ']],
    [
      'which is taken back as one',
      () => press('Control+z'),
      ['P0101 7 260 ', 'P0102 8 312 ', 'P0103 9 374.4 '],
    ],
    [
      'an entry is taken back from the next cell, too, where nothing was typed',
      async () => {
        await cell(page, 0, 2).click()
        await press('5', '0', 'ArrowDown', 'Control+z')
      },
      ['P0101 7 260 ', 'P0102 8 312 ', 'P0103 9 374.4 '],
    ],
    [
      'codes are taken back while they are still being pasted, and the next letters go on there',
      async () => {
        // Control+z comes before the pasted codes are answered. The lines must be as they were,
        // and the late answers must not bring the pasted codes back.
        await copy('P0103\nP0101\n')
        await cell(page, 0, 0).click({ force: true })
        await page.locator('.cell-editor :focus').waitFor()
        await press('Control+v', 'Control+z')
        await page.locator('.word-box:focus').waitFor()
        await press('P', 'Escape', 'Escape')
      },
      ['P0101 7 260 ', 'P0102 8 312 ', 'P0103 9 374.4 '],
    ],
    [
      'a cell is copied into the next one, and the keys pass over what a script keeps closed',
      async () => {
        // The second line holds P0102, so ArrowDown passes its closed price and stops on 374.4 in
        // the third. That value is copied up into the first line, while 312 stays as it is.
        await cell(page, 0, 3).click()
        await press('ArrowDown', '1', 'Escape', 'Escape', 'Control+c', 'ArrowUp', 'ArrowUp', 'Control+v')
      },
      ['P0101 7 374.4 ', 'P0102 8 312 ', 'P0103 9 374.4 '],
    ],
    [
      'a value is filled down',
      async () => {
        await cell(page, 0, 4).click()
        await press('a', 'Escape')
        await drag([0, 4], [2, 4])
        await press('Alt+s', 'Alt+e')
      },
      ['P0101 7 374.4 a', 'P0102 8 312 a', 'P0103 9 374.4 a'],
    ],
    [
      'lines are copied over others',
      async () => {
        // The first two lines are marked and pasted one line lower, so source and target overlap.
        // The third line must receive what the second held before it was overwritten: P0102 with 8
        // and 312.
        await cell(page, 0, 0).click()
        await press('Escape')
        await cell(page, 1, 4).click({ modifiers: ['Shift'] })
        await press('Control+c', 'ArrowDown', 'Control+v')
      },
      ['P0101 7 374.4 a', 'P0101 7 374.4 a', 'P0102 8 312 a'],
    ],
    [
      'any arrow ends an entry that was begun on a cell, and none that was begun within it',
      async () => {
        // After Escape digits begin an entry, and ArrowLeft ends it and moves to the next cell.
        // After a click the editor is open, so ArrowLeft just moves the caret: 7, one step left,
        // then 1 makes 17.
        await cell(page, 0, 2).click()
        await press('Escape', '1', '5', 'ArrowRight', '2', '0', 'ArrowLeft', '1', '6', 'PageDown')
        await cell(page, 0, 2).click()
        await page.locator('.cell-editor :focus').waitFor()
        await press('7', 'ArrowLeft', '1', 'Enter', '3', '7', '4', '.', '4', 'Enter')
      },
      ['P0101 17 374.4 a', 'P0101 7 374.4 a', 'P0102 8 312 a'],
    ],
    [
      'what is cut goes into another line, and so does what was empty',
      async () => {
        // The lines end as they began. What is cut is pasted again, the emptied quantity is copied
        // into the line below, and the two undos then bring back that line's 7 and the first
        // line's 17.
        await cell(page, 0, 3).click()
        await press('Escape')
        await cell(page, 0, 4).click({ modifiers: ['Shift'] })
        await press('Control+x', 'Control+v')
        await cell(page, 0, 2).click()
        await press('Escape', 'Delete')
        await cell(page, 0, 4).click({ modifiers: ['Shift'] })
        await press('Control+c', 'ArrowDown', 'Control+v', 'Control+z', 'ArrowUp', 'Control+z')
      },
      ['P0101 17 374.4 a', 'P0101 7 374.4 a', 'P0102 8 312 a'],
    ],
    [
      'a composed word begins an entry as a whole, and one that is given up begins none',
      async () => {
        // '你好' starts an entry to which '!' is added. The composition of 'ni' yields no text, so
        // it must not open an entry, and ArrowLeft still moves between cells: two steps lead from
        // the memo to the quantity, which then takes the composed 9.
        await cell(page, 2, 4).click()
        await press('Escape')
        await compose(page, 'nihao', '你好')
        await press('!', 'ArrowUp', 'Escape')
        await compose(page, 'ni')
        await press('ArrowLeft', 'ArrowLeft')
        await compose(page, 'jiu', '9')
        await press('Enter', 'Escape')
      },
      ['P0101 17 374.4 a', 'P0101 9 374.4 a', 'P0102 8 312 你好!'],
    ],
    [
      'a copied line fills all lines that are marked',
      async () => {
        // One copied line fills three marked ones. Its second value has no column to go to, as the
        // memo is the last, so just 'x' arrives.
        await copy('x\ty')
        await drag([0, 4], [2, 4])
        await press('Control+v')
      },
      ['P0101 17 374.4 x', 'P0101 9 374.4 x', 'P0102 8 312 x'],
    ],
    [
      'a text that was written over comes back by Escape',
      async () => {
        await cell(page, 0, 4).click()
        await press('Escape', 'x', 'y', 'Escape')
      },
      ['P0101 17 374.4 x', 'P0101 9 374.4 x', 'P0102 8 312 x'],
    ],
  ]
  // This entry in the head comes before all steps. That cmemo is still 'h' at the end shows that
  // none of the undos in the grid reached it.
  await field(page, 'Head').click()
  await press('h')
  for (const [what, act, expected] of steps) {
    await act()
    // The name of the step is part of the compared value, so a mismatch says which step it belongs
    // to.
    await expect.poll(async () => [what, ...(await stored())]).toEqual([what, ...expected])
  }
  // Within a cell the mouse marks text.
  const name = cell(page, 0, 1)
  await name.hover({ position: { x: 10, y: 18 } })
  await mouse.down()
  await name.hover({ position: { x: 25, y: 18 } })
  await mouse.up()
  await press('Control+c')
  expect(await copied()).toBe('办')
  await save(page)
  expect(await isSaved(page)).toBe(true)
  expect(await page.evaluate('form.data.cmemo')).toBe('h')
})

// Each answer takes a second, and nobody waits for it. P0101 is taken back before it is answered
// and P0102 entered instead; the price 55 is taken back as well, so the look-up's 312 must show.
// At the end the first undo removes the new 5 and the second the earlier 9, leaving the quantity
// blank.
test('on a slow line people correct a code, a price and a quantity without waiting for what they take back', async () => {
  const { page, lines } = await openLines({}, { delay: 1000 })
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key)
  }
  await typeInto(page, 0, 0, 'P0101')
  await press('Enter', 'Escape', 'Control+z')
  await page.keyboard.type('P0102')
  await press('Enter', '9', 'Enter', '5', '5', 'Enter', 'Escape', 'Control+z')
  const first = () => lines().then(([line]) => line)
  await expect.poll(first).toMatchObject({ cproduct: 'P0102', iquantity: 9, iprice: 312 })
  await cell(page, 0, 1).click()
  await page.locator('.cell-editor :focus').waitFor()
  await press('5', 'Control+z', 'Control+z')
  await expect.poll(async () => (await first())?.iquantity ?? '').toBe('')
})

// The price 88 is agreed for P0101. Writing p0101, the incomplete P01 and P0101 again must keep
// it, because no other product was chosen in between. P0102 is another product and brings its own
// 312.
test('what was agreed for a product or a customer outlives slips in their codes, and goes with another code', async () => {
  const { page, lines } = await openLines({}, { delay: 300 })
  const list = page.getByRole('dialog')
  const settled = () => page.evaluate('form.pending.settled().then(() => undefined)')
  async function closeList(code: string): Promise<void> {
    await list.getByText(code).first().waitFor()
    await page.keyboard.press('Escape')
    await list.waitFor({ state: 'hidden' })
  }
  const price = (row: number) => lines().then((all) => all[row]?.iprice)
  const memo = () => page.evaluate('form.data.cmemo')
  // Enter takes the entry and opens the next cell; Escape leaves that one, so the following entry
  // starts from a closed editor.
  const enter = async (row: number, place: number, text: string) => {
    await typeInto(page, row, place, text)
    await page.keyboard.press('Enter')
    await page.keyboard.press('Escape')
  }
  await enter(0, 0, 'P0101')
  await expect.poll(() => price(0)).toBe(260)
  await enter(0, 2, '88')
  for (const [code, expected] of [
    ['p0101', 88],
    ['P01', 88],
    ['P0101', 88],
    ['P0102', 312],
  ] as const) {
    await enter(0, 0, code)
    if (code === 'P01') await closeList('P0101')
    await settled()
    await expect.poll(() => price(0).then((now) => [code, now])).toEqual([code, expected])
  }
  // The list doesn't know the first code, whose answer comes when the price is there already.
  let answer = () => {}
  const isPriced = new Promise<void>((resolve) => (answer = resolve))
  // `times: 1` holds the check for P01 alone. The one for P0103 goes to the handler of openLines
  // with its 300 ms. The 99 is typed while P01 is still open, so it must outlive both the failed
  // code and the arrival of P0103, which would otherwise bring 374.4.
  await page.route(/refercheck/, (route) => isPriced.then(() => route.continue()), { times: 1 })
  await enter(1, 0, 'P01')
  await enter(1, 2, '99')
  answer()
  await enter(1, 0, 'P0103')
  const second = () => lines().then((all) => [all[1]?.cproduct, all[1]?.iprice])
  await expect.poll(second).toEqual(['P0103', 99])

  // The same rule in the head: the customer's name fills Head and is replaced by 'agreed'. The
  // incomplete C000 empties the field, and c0003, the same customer in small letters, must bring
  // back 'agreed' rather than the name.
  await write(field(page, 'Customer'), 'C0003')
  await page.keyboard.press('Enter')
  await expect.poll(memo).toContain('远帆')
  await write(field(page, 'Head'), 'agreed')
  await write(field(page, 'Customer'), 'C000')
  await page.keyboard.press('Enter')
  await closeList('C0002')
  expect(await memo()).toBe('')
  await write(field(page, 'Customer'), 'c0003')
  await page.keyboard.press('Enter')
  await expect.poll(memo).toBe('agreed')
})

test('a click beside the cells interrupts no entry, and keys on a ticked box are no longer about the open cell', async () => {
  const tick = column('iprice', 'checkbox', { options: { options: { truelabel: '1', falselabel: '0' } } })
  const quantity = column('iquantity', 'number', { viewtype: 'number', autosum: 1 })
  const { page, lines } = await openLines({ cols: [quantity, tick] })
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  // In place of the bar that scrolls, which this browser hides.
  await page.addStyleTag({ content: '.scroller { padding-bottom: 20px }' })
  await typeInto(page, 0, 0, '12')
  const { height = 0 } = (await page.locator('.scroller').boundingBox()) ?? {}
  // The point lies 8 pixels above the lower edge, inside the added padding of 20, so the click
  // hits the scroller but no cell. The entry goes on afterwards, and 12 followed by 5 gives 125.
  await page.locator('.scroller').click({ position: { x: 100, y: height - 8 } })
  await page.keyboard.type('5')
  await cell(page, 1, 1).locator('input').click()
  await expect.poll(lines).toMatchObject([{ iquantity: 125 }, { iprice: '1' }, {}])

  await cell(page, 0, 0).click()
  await page.locator('.cell-editor :focus').waitFor()
  await cell(page, 1, 1).locator('input').focus()
  await page.keyboard.press('Control+a')
  await page.keyboard.press('Control+c')
  // Marking all covers the whole grid although the focus is on a box: the first line starts with
  // 125, and the second starts with an empty quantity before its tab.
  expect(await page.evaluate(() => navigator.clipboard.readText())).toMatch(/^125\t.*\r\n\t/)
  await cell(page, 0, 0).click()
  await page.locator('.cell-editor :focus').waitFor()
  await cell(page, 2, 1).locator('input').click()
  // The undo must concern the tick just made, not the quantity of the cell that was open before
  // it.
  await page.keyboard.press('Control+z')
  await expect.poll(async () => (await lines())[2]?.iprice ?? '').toBe('')
  expect((await lines())[0]).toMatchObject({ iquantity: 125 })

  // The editor stays open while somebody is in the head.
  await typeInto(page, 0, 0, '6')
  await field(page, 'Head').click()
  // Coming back from the head through the word box begins the entry anew, so 78 replaces the 6
  // instead of following it.
  await page.locator('.word-box').focus()
  await page.keyboard.type('78')
  await page.keyboard.press('Enter')
  await expect.poll(lines).toMatchObject([{ iquantity: 78 }, {}, {}])

  await cell(page, 0, 0).click()
  await page.locator('.cell-editor :focus').waitFor()
  await page.locator('tfoot td').first().click()
  await compose(page, 'jiu', '9')
  await page.keyboard.press('Enter')
  await expect.poll(lines).toMatchObject([{ iquantity: 9 }, {}, {}])
})

// Enter is pressed while the check is held, and the list opens once the answer shows that the name
// fits several products. After the choice the number editor must be next: the tick box and cspec,
// which the script keeps closed, are passed over.
test("on a phone the list opens for a name that several have; Enter passes over what isn't typed into", async () => {
  const tick = column('cunit', 'checkbox', { options: { options: { truelabel: '1', falselabel: '0' } } })
  const cols = [product(), tick, column('cspec', 'text'), column('iquantity', 'number')]
  const cellclick = "return column.property != 'cspec'"
  const { page, lines } = await openLines({ cols, cellclick, mobiletype: 'template' }, { isPhone: true })
  // Who has written elsewhere when the answer comes is told in place of the list.
  let answer = () => {}
  const held = new Promise<void>((resolve) => (answer = resolve))
  await page.route(/refercheck/, (route) => held.then(() => route.continue()))
  await page.locator('.cards .idle').first().tap()
  await write(page.locator('.cell-editor :focus'), '办公椅')
  await page.keyboard.press('Enter')
  answer()
  const named = page.getByRole('dialog').getByText('P0102')
  await named.waitFor()
  await named.dblclick()
  await write(page.locator('.cell-editor .number'), '3')
  await page.keyboard.press('Enter')
  await expect
    .poll(async () => (await lines())[0])
    .toMatchObject({ cproduct: 'P0102', iprice: 312, iquantity: 3 })
})

// The product may not be empty, and its search is held until the checks are done. In between, the
// cell must show the typed code, and neither a message nor a mark on the line may claim that it is
// missing.
test('a code stays in sight while it is looked up, and nobody on a phone is told that it is missing', async () => {
  const cols = [{ ...searched(), allownull: false }, column('iquantity', 'number')]
  const { page, lines } = await openLines({ cols, mobiletype: 'template' }, { isPhone: true })
  let answer = () => {}
  const held = new Promise<void>((resolve) => (answer = resolve))
  await page.route(/referdata/, (route) => held.then(() => route.continue()))
  const code = page.locator('.cards .value').first()
  await code.tap()
  await page.locator('.cell-editor :focus').waitFor()
  await page.keyboard.type('P0101')
  await page.keyboard.press('Tab')
  // The focus in the number editor proves that the code's cell has been left while its answer is
  // still held, which is the state the next three checks are about.
  await page.locator('.cell-editor .number:focus').waitFor()
  expect(await code.textContent()).toBe('P0101')
  expect(await page.getByText('不能为空').count()).toBe(0)
  // Passes when the property is absent or has a value other than '1'.
  expect((await lines())[0]).not.toHaveProperty('sys_zolvaflag', '1')
  answer()
  await expect.poll(async () => (await lines())[0]).toMatchObject({ cproduct: 'P0101', iprice: 260 })
})
