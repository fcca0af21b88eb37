// @vitest-environment happy-dom
import '@/lib/test-page'
import { createApp, defineComponent, h, nextTick, reactive, type App } from 'vue'
import { afterEach, expect, test, vi } from 'vitest'
import type { GridColumn, TableDescriptor } from '@common/design'
import { followHands } from '@/kit/fields/hands'
import { toast } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { toasts } from '@/lib/testing'
import { provideHost } from '@/components/host'
import type { FormHost, Row } from '@/components/host/host'
import { fakeHost } from '@/components/host/testing'
import { ZolvaTable, type Grid, type GridProps } from '.'

// Without a factory, vitest puts mocks in place of the module, which lets the tests ask what
// `toast.warning` was called with. Vitest hoists the call above the imports, so the grid gets the
// mocks too.
vi.mock('@/lib/messages')

// Only `callOperation` is replaced; the rest of the module stays real. A bare `vi.fn()` returns
// undefined, so tests that look something up set their own reply.
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original<object>()),
  callOperation: vi.fn(),
}))

// Narrow pages show cards, and only what is in sight is drawn.
let pageWidth = 1366
// The test page has no layout, so widths must be made up. Every element reports the same
// `pageWidth`, and because this is a getter, `turn` can change it for elements that already exist.
Object.defineProperty(HTMLElement.prototype, 'clientWidth', { get: () => pageWidth })

// Vue passes over events of the very millisecond in which their listeners came.
let clock = Date.now()
// Each call gives a number one higher than the last, so a listener added at 100 meets events
// stamped 101 or later. The clock counts calls and not time, so a duration measured with
// `Date.now` means nothing here.
vi.spyOn(Date, 'now').mockImplementation(() => ++clock)

let app: App | undefined
// Clearing the mocks forgets their calls but keeps their implementations. The `Date.now` spy must
// outlast each test, and a reply given to `callOperation` stays until another test sets its own.
// Only the app mounted last is unmounted here, so a test that calls `show` twice unmounts the
// first one itself.
afterEach(() => {
  app?.unmount()
  document.body.innerHTML = ''
  vi.clearAllMocks()
})

/**
 * The label is the field's own name, and `more` is spread last, so a test can override any
 * default, even `label` or `visible`. Columns get no `key` here; tests with two columns of one
 * field must tell them apart by giving one.
 */
const text = (field: string, more: GridColumn = {}): GridColumn => ({
  field,
  label: field,
  visible: true,
  editable: true,
  edittype: 'text',
  ...more,
})

/**
 * Mounts a grid named `grid` on a fake host whose rows lie in `data.lines`, and returns what tests
 * need to drive and read it. `members` override the host, `config` the table's design and `props`
 * the grid's own props. The returned `lines` is the array as read back from the host at that
 * moment: once a test assigns another array to `host.data.lines`, it has to read that one from the
 * host again.
 */
async function show(
  config: Partial<TableDescriptor>,
  rows: Row[],
  members: Partial<FormHost> = {},
  props = {},
) {
  const host = fakeHost([], {
    formlock: false,
    isapproving: false,
    vostate: 'edit',
    setCurrentRow: vi.fn(),
    ...members,
  } as Partial<FormHost>)
  host.voucherinfo.bodys = ['lines']
  const table = reactive({
    type: 'table',
    name: 'grid',
    datasource: 'lines',
    cols: [],
    ...config,
  }) as TableDescriptor
  host.data.lines = rows
  const page = document.body.appendChild(document.createElement('div'))
  // Called in the render function, so a new array in `host.data.lines`, or a change in a reactive
  // `props`, reaches the grid with the next drawing. As `props` comes last, it can also turn the
  // page type into `remote`.
  const given = () =>
    ({ config: table, pagetype: 'inner', innerdata: host.data.lines, ...props }) as GridProps
  app = createApp(
    defineComponent(() => {
      // The host is provided in the setup of a component around the grid, before the grid below it
      // is created.
      provideHost(host)
      return () => h(ZolvaTable, given())
    }),
  )
  app.mount(page)
  await nextTick()
  const grid = host.tbrefs.grid as Grid
  // Looks the cells up afresh at each call, by row and then by column as they stand on the screen.
  // Rows with the class `gap` hold no data and would shift the row numbers, so they are left out.
  const cells = () =>
    [...page.querySelectorAll('tbody tr:not(.gap)')].map((row) => [...row.querySelectorAll('td')])
  const texts = () => cells().map((row) => row.map(({ textContent }) => textContent).join('|'))
  const input = () => page.querySelector<HTMLInputElement>('.cell-editor input')
  return { host, grid, page, cells, texts, input, lines: host.data.lines as Row[] }
}

/**
 * Sets the width before it sends the event, because whoever listens for `resize` measures at once.
 * The tick lets Vue draw the new layout.
 */
async function turn(width: number): Promise<void> {
  pageWidth = width
  dispatchEvent(new Event('resize'))
  await nextTick()
}

const twoRows = () => [
  { a: 'x', b: 1 },
  { a: '<b>y</b>', b: 2 },
]

// Were the stored markup parsed as HTML, the text of the second row would read `y` without its
// tags. Comparing the text node of the neighbouring cell by identity shows that it was not drawn
// again, which equal text alone could not prove.
test('stored values show as text, and a value that a script writes changes its own cell alone', async () => {
  const { texts, cells, lines } = await show({ cols: [text('a'), text('b')] }, twoRows())
  expect(texts()).toEqual(['x|1', '<b>y</b>|2'])
  const other = cells()[0]?.[0]?.firstChild
  Object.assign(lines[0] ?? {}, { b: 7 })
  await nextTick()
  expect(texts()[0]).toBe('x|7')
  expect(cells()[0]?.[0]?.firstChild).toBe(other)
})

// `none` is not defined, so the formula throws. Adding column b afterwards changes the design once
// more: the text `x|1` shows that column a is still there, and the single toast that the failure
// was not told a second time.
test('a column whose formula fails stays as its design has it, and the user is told once', async () => {
  const { grid, texts } = await show(
    { cols: [text('a', { visibleformula: 'return none.there' })] },
    twoRows(),
  )
  grid.config.cols.push(text('b'))
  await nextTick()
  expect(texts()[0]).toBe('x|1')
  expect(toasts()).toHaveLength(1)
})

// `isDear` takes nothing but `kind` from the form's data. Writing 5 into a summed cell therefore
// leaves the count at 1 and the column hidden, while setting `kind` raises it to 2 and shows the
// column with the 5 written before.
test('a formula of a column runs again only when something that it reads changes', async () => {
  const isDear = vi.fn(({ kind }: Row) => kind === 'dear')
  const price = { autosum: 1, viewtype: 'number', visibleformula: 'return this.form.isDear(this.form.data)' }
  const { grid, host, lines, texts } = await show({ cols: [text('a'), text('b', price)] }, twoRows(), {
    isDear,
  } as object)
  await grid.write(lines[0] ?? {}, grid.columnsByField.b ?? {}, 5, 'typed')
  await nextTick()
  expect([texts()[0], isDear.mock.calls.length]).toEqual(['x', 1])
  host.data.kind = 'dear'
  await nextTick()
  expect([texts()[0], isDear.mock.calls.length]).toEqual(['x|5', 2])
})

/**
 * Sends both halves of a key stroke to the same element, even if the first half has moved the
 * focus. Two ticks pass afterwards, since callers go straight on to the editor of the next cell.
 * With null nothing is sent and only the ticks pass.
 */
async function press(input: HTMLElement | null, key: string): Promise<void> {
  input?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
  input?.dispatchEvent(new KeyboardEvent('keyup', { key, bubbles: true }))
  await nextTick()
  await nextTick()
}

/**
 * Fires `input` alone and no `change`, so the value is typed but not yet committed. A missing
 * editor throws here, whereas `press` would pass over it in silence.
 */
function type(input: HTMLInputElement | null, value: string): void {
  if (!input) throw new Error('There is no editor')
  input.value = value
  input.dispatchEvent(new Event('input', { bubbles: true }))
}

test('typed values reach their row and flag it; Enter walks on, Escape takes a number back and then leaves the cell', async () => {
  followHands()
  const number = { edittype: 'number' as const, options: { options: { precision: 2 } } }
  const { cells, input, lines, grid } = await show({ cols: [text('a'), text('b', number)] }, twoRows())
  cells()[0]?.[0]?.click()
  await nextTick()
  type(input(), 'typed')
  await press(input(), 'Enter')
  expect(lines[0]).toMatchObject({ a: 'typed', sys_zolvaflag: '1' })
  expect(grid.editedCell?.field).toBe('b')
  type(input(), '1,234.567')
  // Never into the first column of the next row.
  await press(input(), 'Enter')
  // The comma counts as a thousands separator, and 1234.567 is rounded to the two decimals of the
  // column's precision.
  expect(lines[0]?.b).toBe(1234.57)
  expect(grid.editedCell?.field).toBe('b')
  type(input(), '')
  // The first Escape undoes the emptied number and the second closes the editor. The input is
  // looked up again for each stroke, and the row must end without the flag of a changed one.
  for (let count = 0; count < 2; count++) await press(input(), 'Escape')
  expect(lines[1]).not.toHaveProperty('sys_zolvaflag')
  expect(lines[1]?.b).toBe(2)
  expect(input()).toBeNull()
})

test('Tab and Enter lead through the cells of a row as they stand on the screen, fixed ones first', async () => {
  const number = { key: 'n', coltype: 'index', visible: true }
  const cols = [number, text('a'), text('b', { fixed: 'right' }), text('c'), text('d', { fixed: 'left' })]
  const { cells, input, lines, grid } = await show({ cols }, twoRows())
  cells()[0]?.[0]?.click()
  await nextTick()
  // Each entry is noted before its key is pressed, so the list begins with the clicked cell, and
  // where the last Enter leads is not recorded. `0d` means the row at index 0 and field d. The
  // design lists n, a, b, c, d, but the fixed columns put d first and b last on the screen; the
  // index column n is no stop.
  const walked = []
  for (const key of ['Tab', 'Enter', 'Tab', 'Enter', 'Enter']) {
    walked.push(
      `${lines.findIndex(({ sys_zolvaguid: id }) => id === grid.currow?.sys_zolvaguid)}${grid.editedCell?.field}`,
    )
    await press(input(), key)
  }
  expect(walked).toEqual(['0d', '0a', '0c', '0b', '1d'])
})

test('the editor of a file comes late, and leaves the keyboard to whoever has gone on to another field', async () => {
  const { cells, page } = await show({ cols: [text('a', { edittype: 'image' })] }, twoRows())
  cells()[0]?.[0]?.click()
  // The cell has the keyboard before its editor is there.
  await nextTick().then(nextTick)
  expect(document.activeElement?.className).toContain('cell-editor')
  // This field stands outside the grid and takes the focus while the editor is still loading. When
  // the file input appears at last, it must not pull the focus back into the cell. The long limit
  // leaves time for loading the editor.
  const contact = document.body.appendChild(document.createElement('input'))
  contact.focus()
  await vi.waitFor(() => expect(page.querySelector('[type=file]')).not.toBeNull(), 10_000)
  expect(document.activeElement).toBe(contact)
})

// The old text has 19 characters and the pasted one 13, both above the limit of 3. The paste has
// to be let through all the same because it makes the text shorter; otherwise a value that is
// already too long could only be cut to the limit in one go.
test('a cell keeps the line breaks of its text, and what is too long there can be shortened', async () => {
  const long = { a: 'Street 12\n5th floor', b: 1 }
  const { page, cells, lines, grid } = await show({ cols: [text('a', { textlength: 3 }), text('b')] }, [long])
  cells()[0]?.[0]?.click()
  await nextTick()
  const box = page.querySelector('textarea')
  expect(box?.value).toBe(long.a)
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/plain', 'Street 12\n5th')
  // The event must be cancelable, or `defaultPrevented` would stay false even if the grid refused
  // the paste. An event made by a script inserts no text, so the test sets the value itself
  // afterwards and sends `input`.
  const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
  box?.dispatchEvent(paste)
  expect(paste.defaultPrevented).toBe(false)
  Object.assign(box ?? {}, { value: 'Street 12\n5th' })
  box?.dispatchEvent(new Event('input', { bubbles: true }))
  await press(box, 'Enter')
  expect([lines[0]?.a, grid.editedCell?.field]).toEqual(['Street 12\n5th', 'b'])
})

// The tab in the copied text parts two cells of one row, so p goes to a and q to b.
// `approveeditablecols` locks nothing yet, because it counts only once `isapproving` is set; from
// then on b is locked, and the arrow leads the cursor there.
test('a copied block goes into the cell that the arrows have led to, and into no locked one', async () => {
  const config = { cols: [text('a'), text('b')], approveeditablecols: ['a'] }
  const { host, page, lines } = await show(config, twoRows())
  const table = page.querySelector<HTMLElement>('.scroller')
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/plain', 'p\tq')
  const paste = () => table?.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }))
  table?.focus()
  await press(table, 'ArrowDown')
  paste()
  await vi.waitFor(() => expect(lines[0]).toMatchObject({ a: 'p', b: 'q', sys_zolvaflag: '1' }))

  // The editor is still open where the block went.
  Object.assign(host, { isapproving: true })
  clipboardData.setData('text/plain', 'r')
  table?.focus()
  await press(table, 'ArrowRight')
  paste()
  // The expected values are there already, so waiting for them would succeed at once. One turn of
  // the event loop gives a wrong write time to land before the check.
  await new Promise((done) => setTimeout(done))
  expect(lines[0]).toMatchObject({ a: 'p', b: 'q' })
})

// The same figure leaves in two forms: the plain text gets 60995.33, rounded as shown but without
// separators, and the HTML gets 60,995.33. The formula gives 16 * 1.5 = 24. The code `0012` keeps
// its leading zeros, and `slice(1)` leaves it out of the comparison because only the numbers are
// expected to be aligned right. All this works in a locked record, since copying changes nothing.
test('sheets get the numbers that are shown, also of formula columns, whose figures a click marks as well', async () => {
  const sum = text('sum', { viewtype: 'number', viewformatter: '#,###.00' })
  const formula = { key: 'f', coltype: 'formula', visible: true, displayFormula: 'return item.count * 1.5' }
  const rows = [{ code: '0012', count: 16, sum: 60995.329999999994 }]
  const { page, cells, grid } = await show({ cols: [text('code'), text('count'), sum, formula] }, rows, {
    formlock: true,
  })
  cells()[0]?.[3]?.click()
  expect(String(getSelection())).toBe('24')
  page.querySelector<HTMLElement>('.scroller')?.focus()
  grid.markAllCells()
  const clipboardData = new DataTransfer()
  document.dispatchEvent(new ClipboardEvent('copy', { clipboardData }))
  expect(clipboardData.getData('text/plain')).toBe('0012\t16\t60995.33\t24')
  const cellsOf = clipboardData.getData('text/html').match(/<td.*?<\/td>/g)
  expect(cellsOf?.slice(1)).toEqual(['16', '60,995.33', '24'].map((one) => `<td align="right">${one}</td>`))
})

// The click lands on the index column, which has no field, so Delete must leave the whole row
// alone; the `x0` at the end proves it.
test('Delete beside all values empties none, and a value for marked cells keeps to them, also across groups', async () => {
  const rows = ['x', 'x', 'y', 'y'].map((g, a) => ({ g, a: String(a) }))
  const cols = [{ coltype: 'index', visible: true }, text('g', { isgroup: 1 }), text('a')]
  const { grid, page, cells, lines } = await show({ cols, isgroup: 1 }, rows)
  const table = page.querySelector<HTMLElement>('.scroller')
  cells()[0]?.[0]?.click()
  table?.focus()
  await press(table, 'Delete')
  for (const column of grid.groupableColumns) column.isgroupcheck = column.field === 'g'
  grid.setGroup()
  // The groups are opened so that their rows are on the screen and can be marked.
  for (const group of grid.groupedRows) grid.toggleRowExpansion(group, true)
  await nextTick()
  const column = grid.columnsByField.a
  // Rows 1 and 2 are the last of group x and the first of group y, so the marked block reaches
  // across the border between the groups. One copied value fills both cells, and rows 0 and 3
  // outside the block keep theirs.
  const [, start = {}, end = {}] = lines
  grid.enterCell({ row: start, column })
  grid.markCells({ row: start, column }, { row: end, column })
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/plain', 'new')
  table?.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }))
  await vi.waitFor(() => expect(lines[2]?.a).toBe('new'))
  // Waits for whatever the paste still has under way, so that a write beyond the marked cells
  // would be seen below.
  await grid.parent?.pending.settled()
  expect(lines.map(({ g, a }) => `${g}${a}`)).toEqual(['x0', 'xnew', 'ynew', 'y3'])
})

// Sorted downwards by b, the rows stand as 4, 3, 2, 1. The keys enter at row 4, go to column b,
// empty it there and in row 3, and walk on to row 1, where Ctrl+D takes the 2 from the cell above.
// In stored order b is then 2, 2, empty, empty. A new sort after each change would move the lines
// away from under the cursor, so it waits for the blur; then 1 and 2 come first.
test('keys correct sorted lines one after the other where they stand, until the keyboard leaves them', async () => {
  const rows = [1, 2, 3, 4].map((b) => ({ a: `${b}`, b }))
  const { grid, page, texts, lines } = await show({ cols: [text('a'), text('b')] }, rows)
  const table = page.querySelector<HTMLElement>('.scroller')
  grid.tableSortChange({ prop: 'b', order: 'descending' })
  await nextTick()
  table?.focus()
  for (const key of ['ArrowDown', 'ArrowRight', 'Delete', 'ArrowDown', 'Delete', 'ArrowDown', 'ArrowDown'])
    await press(document.activeElement as HTMLElement, key)
  document.activeElement?.dispatchEvent(
    new KeyboardEvent('keydown', { key: 'd', ctrlKey: true, bubbles: true, cancelable: true }),
  )
  // An emptied cell may hold any falsy value, and `|| 0` makes them comparable.
  await vi.waitFor(() => expect(lines.map(({ b }) => b || 0)).toEqual([2, 2, 0, 0]))
  expect(texts()).toEqual(['4|', '3|', '2|2', '1|2'])
  ;(document.activeElement as HTMLElement).blur()
  await vi.waitFor(() => expect(texts().slice(0, 2)).toEqual(['1|2', '2|2']))
})

test('no keys write into a line that a filter has taken from under the cursor', async () => {
  const { grid, page, lines, input } = await show({ cols: [text('a'), text('b')] }, twoRows())
  page.querySelector<HTMLElement>('.scroller')?.focus()
  await press(document.activeElement as HTMLElement, 'ArrowDown')
  const frame = () => page.querySelector('.here')
  expect(frame()).not.toBeNull()
  // The snapshot covers whole rows, so a flag set on one would be noticed as well as a changed
  // value.
  const before = JSON.stringify(lines)
  // A filter that returns no rows takes the line with the cursor away. The frame must go with it,
  // for otherwise the next key would open an editor for a row that nobody sees. Clearing the
  // filter brings the rows back for the comparison.
  grid.doFilter(() => [])
  await nextTick()
  await nextTick()
  expect(frame()).toBeNull()
  await press(document.activeElement as HTMLElement, 'k')
  grid.clearFilter()
  await nextTick()
  expect([input(), JSON.stringify(lines)]).toEqual([null, before])
})

test('the cell under the cursor is the active one for assistive technology, with its column and value', async () => {
  const tick = { edittype: 'checkbox' as const, options: { options: { truelabel: 1, falselabel: 0 } } }
  const cols: GridColumn[] = [
    { coltype: 'selection', visible: true },
    text('a', { coltype: 'link' }),
    text('b', { automerge: true, parentlabel: 'Both' }),
    text('c', { ...tick, parentlabel: 'Both' }),
  ]
  const rows = ['x', 'y'].map((a) => ({ a, b: 'same', c: 1, d: 'one' }))
  const { page } = await show({ cols, mergeby: 'd' }, rows)
  const table = page.querySelector<HTMLElement>('.scroller')
  const active = () => document.getElementById(table?.getAttribute('aria-activedescendant') ?? '')
  // Puts together what is announced for the active cell: row and column number, then the texts of
  // the elements that label it, and whether it is selected. A head has no selected state, so its
  // line ends after the name.
  function heard(): string {
    const names = active()?.getAttribute('aria-labelledby')?.split(' ') ?? []
    const name = names.map((id) => document.getElementById(id)?.textContent).join(' ')
    const row = active()?.closest('tr')
    const line = row?.ariaRowIndex ?? row?.getAttribute('aria-rowindex')
    return `${line}/${active()?.ariaColIndex} ${name} ${active()?.ariaSelected ?? ''}`.trim()
  }
  const all = [heard()]
  for (const key of ['ArrowDown', ' ', 'ArrowDown', 'ArrowRight', 'ArrowRight']) {
    await press(table, key)
    all.push(heard())
  }
  // The shared label `Both` gives the head two rows, so the first line of data is row 3; the
  // selection column makes a the second column. Space ticks the first row, which turns false into
  // true. Column b merges equal values, so from row 4 the cursor reaches a cell that begins in row
  // 3, and one step further it is back in row 4.
  expect(all).toEqual([
    '1/2 a',
    '3/2 a x false',
    '3/2 a x true',
    '4/2 a y false',
    // The cell above reaches over this one.
    '3/3 Both b same false',
    '4/4 Both c 是 false',
  ])
  // The id moves along with the cursor; a second cell with one would make `aria-activedescendant`
  // ambiguous.
  expect(page.querySelectorAll('td[id]')).toHaveLength(1)
})

test('an approver reads in the heads what the step requires, and changes rows where it opens fields', async () => {
  const cols = [text('a', { allownull: true })]
  // One mock stands for all three host methods, so three calls mean that adding, copying and
  // deleting each got through, and none that the grid held all of them back.
  const change = vi.fn()
  const { host, grid, page, lines } = await show({ cols, approveeditablecols: ['a'] }, twoRows(), {
    addRow: change,
    copyRow: change,
    delRow: change,
  })
  const stars = () => page.querySelectorAll('th .star').length
  const before = stars()
  // The step names the body in capitals and the grid's data source is `lines`, so the two must
  // match regardless of case. The column itself allows null, which is why its head has no star
  // before.
  const apporvebodys = [{ bodyname: 'LINES', require: ['a'] }]
  Object.assign(host, { isapproving: true, approveediting: true, apporvebodys })
  await nextTick()
  expect([before, stars()]).toEqual([0, 1])
  async function changeRows(): Promise<number> {
    change.mockClear()
    // Copying and deleting need chosen rows, so they are set again for each round; otherwise a
    // missing selection could be what stops them.
    grid.reportedRows = [...lines]
    await grid.addRow()
    await grid.copyRow()
    await grid.delRow()
    return change.mock.calls.length
  }
  expect(await changeRows()).toBe(3)
  grid.config.approveeditablecols = []
  expect(await changeRows()).toBe(0)
})

test('Enter passes over what the approver may not edit, and check boxes are ticked on the way', async () => {
  const tick = { edittype: 'checkbox' as const, options: { options: { truelabel: 'yes', falselabel: 'no' } } }
  const config = { cols: [text('a'), text('b'), text('c', tick)], approveeditablecols: ['a', 'c'] }
  const { cells, input, lines, grid } = await show(config, twoRows(), { isapproving: true })
  cells()[0]?.[0]?.click()
  await nextTick()
  await press(input(), 'Enter')
  expect(grid.editedCell?.field).toBe('c')
  // The tick stores the column's `truelabel`, here `yes`, and not a boolean. Column b still holds
  // 1, since Enter only went past it.
  input()?.click()
  expect(lines[0]).toMatchObject({ b: 1, c: 'yes', sys_zolvaflag: '1' })
})

test('a whole code in a searched list counts, although the user goes on before the list has come', async () => {
  vi.mocked(callOperation).mockResolvedValue({ data: [{ code: 'P1', name: 'Desk' }] })
  // The two field lists pair up by position: `code` of the record found goes to a, and `name` to
  // b. The typed `p1` finds `P1` whatever its case, and the row gets the spelling of the list.
  const options = { referfield: 'code,name', retfield: 'a,b', autorefer: 1, droprefer: 1 }
  const refer = { edittype: 'refer' as const, options: { options } }
  const { cells, input, lines } = await show({ cols: [text('a', refer), text('b')] }, [{ a: '', b: '' }])
  cells()[0]?.[0]?.click()
  await nextTick()
  type(input(), 'p1')
  await nextTick()
  await press(input(), 'Tab')
  await vi.waitFor(() => expect(lines[0]).toMatchObject({ a: 'P1', b: 'Desk', sys_zolvaflag: '1' }))
})

// The product's record also brings a store, S1 with the name East, which would overwrite S2 and
// West if it simply came last. Both orders of the answers must end in the same row.
test.each([[['Product', 'Store']], [['Store', 'Product']]])(
  'a store that is typed beside a product keeps its own name when their lists come as %j',
  async (answers) => {
    const rows: Row = {
      Product: { code: 'P1', store: 'S1', storename: 'East' },
      Store: { code: 'S2', name: 'West' },
    }
    const replies: Record<string, (reply: unknown) => void> = {}
    // A lookup with a query stays open, its resolver kept under the name of its list, so that the
    // test decides who answers first. Other calls get an empty list at once.
    vi.mocked(callOperation).mockImplementation((_, { reftype, query } = {}) =>
      query ? new Promise((reply) => (replies[String(reftype)] = reply)) : Promise.resolve({ data: [] }),
    )
    const refer = (refertype: string, referfield: string, retfield: string) => ({
      edittype: 'refer' as const,
      options: { options: { refertype, referfield, retfield, autorefer: 1, autocheck: 1, droprefer: 1 } },
    })
    const cols = [
      text('product', refer('Product', 'code,store,storename', 'product,store,storename')),
      text('store', refer('Store', 'code,name', 'store,storename')),
      text('storename'),
    ]
    const { cells, input, lines } = await show({ cols }, [{ product: '', store: '', storename: '' }])
    cells()[0]?.[0]?.click()
    for (const code of ['P1', 'S2']) {
      await nextTick()
      type(input(), code)
      await nextTick()
      await press(input(), 'Tab')
    }
    // Both lookups must be waiting before one is answered, or the order under test would not be
    // the real one. The timer in the loop lets one answer be worked in fully before the next
    // comes.
    await vi.waitFor(() => expect(Object.keys(replies)).toHaveLength(2))
    for (const list of answers) {
      replies[list]?.({ data: [rows[list]] })
      await new Promise((later) => setTimeout(later))
    }
    await vi.waitFor(() => expect(lines[0]).toMatchObject({ product: 'P1', store: 'S2', storename: 'West' }))
  },
)

// Both links are marked sortable, but only field a also has a plain column, though hidden. One
// button in the heads is therefore expected, and two clicks on it sort downwards.
test('a link is sorted by the hidden column of its field, and not without one', async () => {
  const links = ['a', 'b'].map((field) => text(field, { coltype: 'link', sortable: true }))
  const cols = [...links, text('a', { sortable: true, visible: false })]
  const { cells, page } = await show({ cols }, [{ a: '1' }, { a: '2' }])
  const heads = page.querySelectorAll<HTMLElement>('th button.label')
  expect(heads).toHaveLength(1)
  heads[0]?.click()
  heads[0]?.click()
  await vi.waitFor(() => expect(cells().map(([a]) => a?.textContent)).toEqual(['2', '1']))
})

test('what forms show as dots is read nowhere in a list, nor in the filter of its header', async () => {
  const secret = { isSecret: true, filterable: true }
  const { page } = await show({ cols: [text('a', secret), text('a', { ...secret, coltype: 'link' })] }, [
    { a: '440106' },
  ])
  page.querySelector<HTMLElement>('th [aria-label^="筛选"]')?.click()
  // The whole document is searched because the filter's list opens only on demand and need not lie
  // inside the page. The number stands in four places: the two cells, the link's button and the
  // label in the filter. Each must lie within something masked.
  const places = () => [...document.querySelectorAll('td, button.link, li label')]
  await vi.waitFor(() => expect(places().map(({ tagName }) => tagName)).toContain('LABEL'))
  const shown = places().filter(({ textContent }) => textContent.includes('440106'))
  expect(shown.map((place) => Boolean(place.closest('.masked')))).toEqual([true, true, true, true])
})

test('an edit stays with its row while the rows are sorted, and a cleared number is stored as null', async () => {
  const cols = [text('a', { sortable: true }), text('b', { edittype: 'number' })]
  const { cells, input, lines, grid } = await show({ cols }, [
    { a: '1', b: 5 },
    { a: '2', b: 6 },
  ])
  cells()[0]?.[1]?.click()
  await nextTick()
  type(input(), '')
  // The row being edited moves from the first place to the second while its editor holds an
  // uncommitted empty text. An editor that remembered the place and not the row would now empty
  // the 6.
  grid.tableSortChange({ prop: 'a', order: 'descending' })
  await nextTick()
  expect(cells().map(([a]) => a?.textContent)).toEqual(['2', '1'])
  grid.commitCell()
  expect(lines.map(({ b }) => b)).toEqual([null, 6])
})

// A refusal takes several forms: a script that returns false, one that throws because
// `row.customer` is undefined, and a handler that returns 0. In every case the click on the first
// cell must leave no editor behind.
test.each([
  ['a locked record', {}, { formlock: true }, {}],
  ['a field that the approver may not edit', { approveeditablecols: ['b'] }, { isapproving: true }, {}],
  ['a script that says no', { cellclick: 'return false' }, {}, {}],
  ['a script that fails', { cellclick: 'return row.customer.level' }, {}, {}],
  ['an outside handler that says no', {}, {}, { cellclickevent: () => 0 }],
])('%s keeps a cell closed', async (_case, config, members, props) => {
  const { cells, input } = await show({ cols: [text('a')], ...config }, twoRows(), members, props)
  cells()[0]?.[0]?.click()
  await nextTick()
  expect(input()).toBeNull()
})

// `row.a` is a string, so `row.a.x` is undefined and reading `y` from it throws. The engine's
// message contains the word `reading`, which is what the warning is searched for. The tick is
// taken back after the failure.
test('what a check fails for is not chosen, and its user reads why', async () => {
  const cols = [{ coltype: 'selection' }, text('a')]
  const { grid, lines } = await show(
    { cols, selectvalidate: 'return selection.filter((row) => row.a.x.y)' },
    twoRows(),
  )
  grid.tickRow(lines[0] ?? {})
  await vi.waitFor(() => expect(toast.warning).toHaveBeenCalledWith(expect.stringContaining('reading')))
  await nextTick()
  expect(grid.selection).toEqual([])
})

// The mocks never call the function handed to them, so `after` must stay silent, although the
// promise of `addRow` resolves. Deleting without a selection only warns. `beforedelrow` returns
// `this.no`: while that is undefined the deletion goes ahead, and once it is 0 it is refused, so
// the number of calls stays at one.
test('messages and scripts about rows come only when the host has done its part', async () => {
  const addRow = vi.fn().mockResolvedValue(undefined)
  const delRow = vi.fn()
  const after = vi.fn()
  const { grid, lines } = await show({ cols: [text('a')], beforedelrow: 'return this.no' }, twoRows(), {
    addRow,
    delRow,
  })
  await grid.addRow(after)
  expect(addRow).toHaveBeenCalledWith('grid', 5, -1, expect.any(Function))
  await grid.delRow(after)
  expect(toast.warning).toHaveBeenCalledWith('请选择需要删除的行')
  grid.setSelection(lines.slice(0, 1))
  await grid.delRow(after)
  expect(delRow).toHaveBeenCalledOnce()
  expect(after).not.toHaveBeenCalled()
  Object.assign(grid, { no: 0 })
  await grid.delRow(after)
  expect(delRow).toHaveBeenCalledOnce()
})

test('a single-select grid keeps the row selected last; rows that go leave the selection', async () => {
  const cols = [{ coltype: 'selection', singlesel: 1 }, text('a')]
  const heard = vi.fn()
  const { grid, host, lines } = await show({ cols }, twoRows(), {}, { selectionchangeevt: heard })
  grid.tickRow(lines[0] ?? {})
  grid.tickRow(lines[1] ?? {})
  await nextTick()
  expect(grid.selection).toEqual([lines[1]])
  host.data.lines = lines.slice(0, 1)
  await nextTick()
  expect(grid.reportedRows).toEqual([])
  app?.unmount()

  // A field that takes several rows opens the same reference list.
  const several = await show({ cols, isrefer: 1 }, twoRows(), { formpara: { multisel: '1' } })
  several.grid.tickRow(several.lines[0] ?? {})
  several.grid.tickRow(several.lines[1] ?? {})
  await nextTick()
  expect(several.grid.selection).toEqual(several.lines)
})

// Each call of `rowsOf` makes new objects, so ticks can follow their rows only by content. Row 3
// vanishes without a change of page, which counts as deleted and is not told. After `toPage(2)`
// the two remaining ticks go with their page, and the hint names that number.
test('ticks that go with a page of the server are told, and not those of rows that were deleted', async () => {
  const rowsOf = (...codes: string[]) => codes.map((keyid) => ({ keyid, a: keyid }))
  const props = reactive({ pagetype: 'remote', griddata: rowsOf('1', '2', '3') })
  const cols = [{ coltype: 'selection' }, text('a')]
  const { grid } = await show({ cols, pagesize: 3, totalcount: 9 }, [], { toPage: vi.fn() }, props)
  for (const row of grid.selectableRows) grid.tickRow(row)
  props.griddata = rowsOf('1', '2')
  await nextTick()
  expect([grid.selection.length, toasts()]).toEqual([2, []])
  grid.toPage(2)
  props.griddata = rowsOf('4', '5')
  await nextTick()
  expect([grid.selection, toasts()]).toEqual([[], [['hint', '已取消勾选 2 条，它们不在当前显示的记录中']]])
})

// Five rows at two a page make three pages, and the last holds only the row with 4. With the type
// `remote` the host's total counts instead: 9 makes five pages, whatever rows are there. The mock
// calls `done`, after which the pager must be free again.
test('pages: held rows are cut by the grid, others asked of the host', async () => {
  const rows = Array.from({ length: 5 }, (_, a) => ({ a }))
  const { grid } = await show({ cols: [text('a')], pagesize: 2 }, rows)
  grid.toPage(3)
  expect([grid.pageData.map(({ a }) => a), grid.totalCount, grid.pageCount]).toEqual([[4], 5, 3])
  app?.unmount()

  const toPage = vi.fn((_page, _name, _export, done?: () => void) => done?.())
  const config = { cols: [text('a')], pagesize: 2, totalcount: 9 }
  const remote = await show(config, [], { toPage }, { pagetype: 'remote', griddata: rows })
  remote.grid.toPage(4)
  expect(toPage).toHaveBeenCalledWith(4, 'grid', undefined, expect.any(Function))
  expect([remote.grid.pagerdisabled, remote.grid.pageCount]).toEqual([false, 5])
})

// Without its fifth row the grid has two pages, so it falls back from page 3 to page 2; a row
// added later does not move it forward. The new `keyid` marks another record: page 1 comes up and
// the filter on 9 is gone, as the total of 6 shows. `page` and `currentPage` have to agree
// throughout.
test('a grid never stays behind its last page, and another record begins on the first, with all its lines', async () => {
  const numbered = (length: number) => Array.from({ length }, (_, a) => ({ a }))
  const { grid, host, lines } = await show({ cols: [text('a')], pagesize: 2 }, numbered(5))
  const pages = () => [grid.page, grid.currentPage]
  grid.toPage(3)
  lines.pop()
  await nextTick()
  expect([pages(), grid.pageData.length]).toEqual([[2, 2], 2])
  lines.push({ a: 9 })
  await nextTick()
  expect(pages()).toEqual([2, 2])
  grid.selectChange({ type: 'a', value: '9' })
  grid.toPage(2)
  Object.assign(host.data, { keyid: 'other', lines: numbered(6) })
  await nextTick()
  expect([pages(), grid.totalCount]).toEqual([[1, 1], 6])
  grid.toPage(3)
  grid.doFilter((rows: Row[]) => rows.slice(0, 1))
  expect([pages(), grid.pageData.length]).toEqual([[1, 1], 1])
})

test('a list that has become shorter goes back to its last page', async () => {
  // The host finds only 3 records when asked for page 5, which leaves two pages of two. The grid
  // then has to ask again for page 2 by itself. The mock may name `grid` before its declaration
  // because it runs only after `show` has returned.
  const toPage = vi.fn<FormHost['toPage']>((_page, _name, _export, done) => {
    grid.config.totalcount = 3
    done?.({ bsuc: true })
  })
  const { grid } = await show({ pagesize: 2, totalcount: 9 }, [], { toPage }, { pagetype: 'remote' })
  grid.toPage(5)
  expect([toPage.mock.calls.map(([page]) => page), grid.currentPage]).toEqual([[5, 2], 2])
})

test('scripts find the props of their grid, and the fields that it does not show', async () => {
  const tbbtnclick =
    'this.found = [this.formlock, this.pagetype, this.innerdata.length, this.remotedata, this.listfields]'
  const bodyitems = { lines: { items: { a: 'A', b: { title: 'B' } } } } as unknown as FormHost['bodyitems']
  const props = { formlock: true, remotedata: { units: [] } }
  const { grid } = await show({ cols: [text('a')], tbbtnclick }, twoRows(), { bodyitems }, props)
  // The script runs with the grid as `this`, so `found` ends up on the grid; its type does not
  // know that member, hence `Reflect.get`. `listfields` names only b, because a has a column
  // already.
  await grid.tbbtnClick({ btnid: 'go' })
  expect(Reflect.get(grid, 'found')).toMatchObject([
    true,
    'inner',
    2,
    { units: [] },
    [{ field: 'b', title: 'B' }],
  ])
})

// Sorted downwards the rows are 3, 2, 1, so page 2 of size 2 holds the 1. Setting `initsort` to
// `1` brings back the order in which they were given, and the same page then holds the 3. A new
// filter leads back to page 1.
test('scripts may write members that the grid itself knows by other names', async () => {
  const cols = [text('a', { sortinfo: 'desc' })]
  const { grid } = await show({ cols }, [{ a: 1 }, { a: 2 }, { a: 3 }])
  grid.config1.pagesize = 2
  grid.page = 2
  expect([grid.pageData, grid.pageCount]).toMatchObject([[{ a: 1 }], 2])
  grid.initsort = '1'
  expect(grid.pageData).toMatchObject([{ a: 3 }])
  grid.filterdata = { a: { type: 'a', value: '2' } }
  expect([grid.page, grid.tableData]).toMatchObject([1, [{ a: 2 }]])
})

test('a pivot cell keeps the decimals that the data model gives its measure', async () => {
  const cols = [text('a'), text('month'), text('q', { edittype: 'number' })]
  const items = { q: { dbtype: '数字', precision: 2 } }
  const { cells, input, grid } = await show(
    { cols, bpivot: 1, pivotcol: 'month', pivotcol1: 'q' },
    [{ a: 'x', month: 'M1', q: 1 }],
    { bodyitems: { lines: { items } } as never },
  )
  cells()[0]?.[1]?.click()
  await nextTick()
  type(input(), '2.754')
  grid.commitCell()
  // The key of a pivot cell joins the column's value and the measure with a dollar sign. The
  // design gives q no precision, so the 2 in `bodyitems` is what rounds 2.754 to 2.75.
  expect(grid.pivotData[0]?.M1$q).toBe(2.75)
})

test('two columns of one field each go by their own settings; for scripts the one that shows counts', async () => {
  const number = { viewtype: 'number', viewformatter: '#,###.00', zeroshow: 1, autosum: 1 }
  const cols = [
    text('a'),
    text('n', { ...number, edittype: 'number', key: 'shown', options: { options: { precision: 2 } } }),
    text('n', { label: 'plain', key: 'plain', cellcolorset: 'return "color: red"' }),
    text('n', { label: 'hidden', key: 'hidden', visible: false, editable: false, allownull: false }),
  ]
  const { grid, page, cells, texts, input } = await show({ cols }, [{ a: 'x', n: 1234 }])
  expect(texts()).toEqual(['x|1,234.00|1234'])
  expect(cells()[0]?.map(({ style }) => style.color)).toEqual(['', '', 'red'])
  expect([...page.querySelectorAll('tfoot td')].map(({ textContent }) => textContent)).toEqual([
    '合计',
    '1,234.00',
    '',
  ])
  // Three columns share the field n but the index has room for one. It has to be the first visible
  // one, neither the hidden column nor whichever comes last, as `setCellEditable` below finds its
  // cell by field name.
  expect(grid.columnsByField.n?.key).toBe('shown')
  // The keyboard goes through both, and each has its own editor.
  cells()[0]?.[0]?.click()
  await nextTick()
  const editors = []
  for (let step = 0; step < 2; step++) {
    await press(input(), 'Enter')
    editors.push([grid.editedCell?.column.key, input()?.className.includes('number')])
  }
  expect(editors).toEqual([
    ['shown', true],
    ['plain', false],
  ])
  grid.setCellEditable(grid.pageData[0] ?? {}, 'n')
  expect(grid.editedCell?.column.key).toBe('shown')
})

test('a sum has the decimals that its cells show', async () => {
  const summed = (field: string, viewtype: string) => text(field, { viewtype, autosum: 1 })
  const cols = [text('a'), summed('written', 'number'), summed('plain', 'text'), summed('whole', 'number')]
  // The data model has more decimals than the design since then.
  cols.push({ ...summed('kilos', 'number'), viewformatter: '#,###.0' })
  const items = { kilos: { dbtype: '数字', precision: 3 } }
  const { page, texts } = await show(
    { cols },
    [
      { a: 'x', written: '1,200.50', plain: 1200.5, whole: 1200.5, kilos: 12.345 },
      { a: 'y', written: '85', plain: 0.25, whole: 3, kilos: 1.001 },
    ],
    { bodyitems: { lines: { items } } as never },
  )
  // Stored strings such as `1,200.50` are added up as numbers too: with 85 they make 1,285.5. The
  // column `whole` shows 1200.5 as 1,201 and sums the stored values, 1203.5, before rounding to
  // 1,204. For kilos the three decimals of the data model win over the one in the format, so the
  // sum is 13.346.
  expect(texts()).toEqual(['x|1,200.50|1200.5|1,201|12.345', 'y|85|0.25|3|1.001'])
  const sums = [...page.querySelectorAll('tfoot td')].map(({ textContent }) => textContent)
  expect(sums).toEqual(['合计', '1,285.5', '1,200.75', '1,204', '13.346'])
})

test('choices typed into a cell that holds several join the picked ones', async () => {
  const choices = ['红', '黄', '蓝'].map((label, at) => ({ label, value: String(at) }))
  const colours = text('a', { edittype: 'select', options: { options: { multiple: 1, options: choices } } })
  const { grid, texts, input } = await show({ cols: [colours] }, [{ a: '2' }])
  // The row starts with 2, which is 蓝. The first round appends 1 and 0 in the order typed, giving
  // `2,1,0`. In the second, 绿 is no choice and causes the warning, while 红 is picked already and
  // must not be taken out or added twice.
  for (const names of ['黄、红', '绿、红']) {
    grid.setCellEditable(grid.pageData[0] ?? {}, 'a')
    await nextTick()
    await nextTick()
    type(input(), names)
    grid.commitCell()
    await nextTick()
  }
  expect(grid.pageData).toMatchObject([{ a: '2,1,0' }])
  expect(toast.warning).toHaveBeenLastCalledWith(expect.stringContaining(': 绿、红'), 6000)
  grid.editedCell = undefined
  await nextTick()
  expect(texts()).toEqual(['蓝、黄、红'])
})

test('codes get their names as soon as the data set with the choices has come', async () => {
  const options = { options: { bremote: 1, datasource: 'units', labelname: 'name', valuename: 'code' } }
  const unit = text('unit', { edittype: 'select', options })
  const remotedata = reactive<Row>({ units: undefined })
  const { texts } = await show({ cols: [unit] }, [{ unit: 'kg' }], {}, { remotedata })
  expect(texts()).toEqual(['kg'])
  remotedata.units = [{ code: 'kg', name: '公斤' }]
  await nextTick()
  expect(texts()).toEqual(['公斤'])
  app?.unmount()

  const pivot = { bpivot: 1, pivotcol: 'unit', pivotcol1: 'n', cols: [text('a'), unit, text('n')] }
  const pivoted = await show(pivot, [{ a: 'x', unit: 'kg', n: 1 }], {}, { remotedata })
  expect(pivoted.page.querySelector('thead')?.textContent).toContain('公斤')
  // The head shows the name, but the key of the pivot cell keeps the code, so that data stays the
  // same whether or not the names have come.
  expect(pivoted.grid.pivotData).toMatchObject([{ kg$n: 1 }])
})

test('a cell whose choices did not come asks for them again', async () => {
  const options = { options: { bremote: 1, datasource: 'units', labelname: 'name', valuename: 'code' } }
  const loadUserDefData = vi.fn()
  const members = { dsconfig: [{ DsCode: 'units', DataType: 'userdef' }], loadUserDefData }
  const { host, cells, input, page } = await show(
    { cols: [text('unit', { edittype: 'select', options })] },
    [{ unit: 'kg' }],
    members,
    { remotedata: {} },
  )
  // Marks the data set as one whose loading failed. Opening the cell has to ask for it exactly
  // once; the mock brings nothing and the fault stays, so the opened list tells of the failure.
  host.dataRules.faults?.add('units')
  cells()[0]?.[0]?.click()
  await nextTick()
  expect(loadUserDefData).toHaveBeenCalledExactlyOnceWith('units', undefined)
  input()?.click()
  await nextTick()
  expect(page.ownerDocument.body.textContent).toContain('加载失败')
})

test('of two names that wait for the choices of a cell, the later one counts', async () => {
  const options = { options: { bremote: 1, datasource: 'units', labelname: 'name', valuename: 'code' } }
  const remotedata = reactive<Row>({ units: [] })
  const config = { cols: [text('unit', { edittype: 'select', options })] }
  const { grid, host, cells, input } = await show(config, [{ unit: 'kg' }], {}, { remotedata })
  // As long as `units` counts as under way, a typed name cannot be turned into its code and has to
  // wait. Both names are typed into the same cell in that time; when the list has come, the
  // earlier one must not overwrite the later one.
  host.dataRules.underWay?.add({ name: 'units', isAwaited: true })
  for (const name of ['米', '吨']) {
    cells()[0]?.[0]?.click()
    await nextTick()
    type(input(), name)
    await nextTick()
    await press(input(), 'Tab')
    grid.editedCell = undefined
    await nextTick()
  }
  remotedata.units = ['米', '吨'].map((name) => ({ code: `code of ${name}`, name }))
  host.dataRules.underWay?.clear()
  await host.pending.settled()
  expect(grid.pageData).toMatchObject([{ unit: 'code of 吨' }])
})

// The rows are made anew for each page and their `place` differs every time, so a picked row is
// known again only by what its visible column shows. `takenWith` tells what choosing a row would
// give, the picks of other pages included, before it is ticked.
test('a reference window that takes several rows keeps those of other pages, in the order of picking', async () => {
  // They have no key, and what nobody sees of them may change.
  const rowsOf = (...codes: string[]) => codes.map((a) => ({ a, place: Math.random() }))
  const formpara = { bhead: false, fromtmp: '0', reffield: 'a', retfield: 'x' }
  const config = { cols: [{ coltype: 'selection' }, text('a')], isrefer: 1 }
  const { grid, host } = await show(config, rowsOf('1', '2'), { formpara })
  const rows = () => host.data.lines as Row[]
  const picked = () => host.userdata.selection?.map(({ a }) => a)
  const turnTo = async (...codes: string[]) => {
    host.data.lines = rowsOf(...codes)
    await nextTick()
  }
  grid.tickRow(rows()[1] ?? {})
  await turnTo('3')
  grid.tickRow(rows()[0] ?? {})
  await turnTo('1', '2')
  expect(rows().map(grid.isSelected)).toEqual([false, true])
  expect(grid.takenWith(rows()[0] ?? {}).map(({ a }) => a)).toEqual(['2', '3', '1'])
  grid.tickRow(rows()[0] ?? {})
  expect(picked()).toEqual(['2', '3', '1'])

  // The same window may open again for a field that takes one row.
  host.formpara = { ...formpara, bhead: true }
  await nextTick()
  expect(picked()).toEqual(['2', '1'])
  expect(grid.takenWith(rows()[0] ?? {})).toHaveLength(1)
})

// The stool agrees with the lamp in two of three shown values, kind and unit. When the first page
// returns, the lamp stands between the two picked rows and must not pass for the stool, whose own
// pick stays in second place. `turnTo` copies the rows, so identity cannot help.
test('a row between two picked ones is not taken for a picked one of another page that is like it', async () => {
  const row = (code: string, kind: string) => ({ a: code, kind, unit: '件' })
  const [desk, lamp, chair, stool] = [row('1', 'desk'), row('2', 'lamp'), row('3', 'chair'), row('4', 'lamp')]
  const formpara = { bhead: false, fromtmp: '0', reffield: 'a', retfield: 'x' }
  const config = { cols: [{ coltype: 'selection' }, text('a'), text('kind'), text('unit')], isrefer: 1 }
  const { grid, host } = await show(config, [{ ...desk }, { ...lamp }, { ...chair }], { formpara })
  const rows = () => host.data.lines as Row[]
  const turnTo = async (...next: Row[]) => {
    host.data.lines = next.map((one) => ({ ...one }))
    await nextTick()
  }
  grid.tickRow(rows()[0] ?? {})
  await turnTo(stool)
  grid.tickRow(rows()[0] ?? {})
  await turnTo(desk, lamp, chair)
  grid.tickRow(rows()[2] ?? {})
  await turnTo(stool)
  await turnTo(desk, lamp, chair)
  expect(rows().map(grid.isSelected)).toEqual([true, false, true])
  expect(host.userdata.selection?.map(({ a }) => a)).toEqual(['1', '4', '3'])
})

test('a tablet is turned: ticks, the page and what is being typed stay', async () => {
  const cols = [{ coltype: 'selection', visible: true }, text('a')]
  const { grid, page, input, lines } = await show({ cols, pagesize: 2 }, [...twoRows(), ...twoRows()])
  grid.toPage(2)
  await nextTick()
  // Page 2 holds `lines[2]` and `lines[3]`: the first is being edited and the second is ticked
  // when the layout changes.
  const [first = {}, second = {}] = grid.pageData
  grid.toggleRowSelection(second, true)
  grid.setCellEditable(first, 'a')
  await nextTick()
  const typed = input()
  if (typed) typed.value = 'new'
  typed?.dispatchEvent(new Event('input'))

  await turn(820)
  await vi.waitFor(() => expect(page.querySelectorAll('.cards > li')).toHaveLength(2))
  expect(lines[2]?.a).toBe('new')
  // Cards keep their ticks in `tickedCards` and the table keeps its own in `selection`, so a turn
  // has to hand them over and empty the side that it leaves. `reportedRows` gives the ticked rows
  // again once the table is back.
  expect([grid.tickedCards, grid.selection]).toEqual([[second], []])
  // The frame around the page shows another tab.
  await turn(0)
  await turn(1366)
  expect(page.querySelector('.cards')).toBeNull()
  expect([grid.tickedCards, grid.reportedRows, grid.currentPage]).toEqual([[], [second], 2])
})

test('pages and filtered rows begin with the first one, and other changes leave the rows in their place', async () => {
  const { grid, page } = await show({ cols: [text('a')], pagesize: 1 }, twoRows())
  const table = page.querySelector('.scroller')
  Object.assign(table ?? {}, { scrollTop: 50 })
  // Stands for a change that concerns neither the page nor the filter; the place scrolled to must
  // survive it.
  grid.rowsVersion++
  await nextTick()
  expect(table?.scrollTop).toBe(50)
  grid.toPage(2)
  await nextTick()
  expect(table?.scrollTop).toBe(0)
  Object.assign(table ?? {}, { scrollTop: 50 })
  grid.selectChange({ type: 'a', value: 'x' })
  await nextTick()
  expect(table?.scrollTop).toBe(0)
})

test('the filter of a column names its values as their rows show them', async () => {
  // The formatter reads b from the row, so the filter cannot name a value from the bare `x`; it
  // needs a row that holds it to arrive at `x (1)`.
  const formatter = "return column.property === 'a' ? cellvalue + ' (' + row.b + ')' : cellvalue"
  const { page } = await show({ cols: [text('a'), text('b')], formatter }, [{ a: 'x', b: 1 }])
  page.querySelector<HTMLElement>('th .filter')?.click()
  const offered = () =>
    [...document.querySelectorAll('.values label')].map((label) => label.textContent?.trim())
  await vi.waitFor(() => expect(offered()).toEqual(['x (1)']))
})
