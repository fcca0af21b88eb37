// @vitest-environment happy-dom
import '@/lib/test-page'
import { createApp, defineComponent, h, nextTick, reactive, type App } from 'vue'
import { afterEach, expect, test, vi } from 'vitest'
import type { GridColumn, TableDescriptor } from '@common/design'
import { columnKind, columnKinds, drawnFields, type ColumnKindName } from '@common/fields/column-kinds'
import { confirm, toast } from '@/lib/messages'
import { store } from '@/lib/store'
import { toasts } from '@/lib/testing'
import { keepTable } from '@/lib/translation'
import { provideHost } from '@/components/host'
import { approvalTask } from '@/components/host/approval/task'
import type { AnyFeature } from '@/components/host/create-host'
import type { FormHost, Row } from '@/components/host/host'
import { fakeHost } from '@/components/host/testing'
import { ZolvaTable, type Grid } from '..'
import { plainMaker } from '../view/cells'
import { cardColumns, tickText } from './card-columns'
// The grid loads them when they are shown.
import './PhoneList.vue'
import './RowDetail.vue'

// Vitest lifts these calls above the imports, so the grid and the tests share the same mocked
// messages.
vi.mock('@/lib/messages')
vi.mock('@/lib/back-entry')
// happy-dom lays nothing out, so the page has to be told how wide it is. Defined this way the
// width can't be set again, and it holds for all tests here.
Object.defineProperty(document.documentElement, 'clientWidth', { value: 390 })

/**
 * What `show` mounted last. A test that calls `show` more than once has to unmount the earlier
 * ones itself.
 */
let app: App | undefined
// Clearing the mocks forgets their recorded calls, so that `not.toHaveBeenCalled` speaks of one
// test alone.
afterEach(() => {
  app?.unmount()
  document.body.innerHTML = ''
  vi.clearAllMocks()
})

/**
 * Mounts a grid of two rows in a fake host and waits for its first card. `config` goes over the
 * table's settings, `members` over those of the host and `props` over what the grid is given. It
 * rejects when no card comes, so it can't serve for an empty list.
 */
async function show(
  config: Partial<TableDescriptor>,
  members: Partial<FormHost> = {},
  props: object = {},
  features: AnyFeature[] = [],
) {
  // `members` is spread last, so a test can lock the record or replace a function of the host.
  const usual = { formlock: false, isapproving: false, vostate: 'edit', setCurrentRow: vi.fn() } as const
  const host = fakeHost(features, { ...usual, ...members })
  // The same name as the table's `datasource` below, which ties the grid's rows to a body of the
  // host's record.
  host.voucherinfo.bodys = ['lines']
  // The rows are reactive, so tests may change them in place and expect the cards to follow. Their
  // values are picked for edge cases: markup that must appear as text, an empty `b`, and a `c`
  // that is "yes" in one row and 1 in the other.
  const rows: Row[] = reactive([
    { a: '<i>x</i>', b: 1, c: 'yes' },
    { a: 'z', b: null, c: 1 },
  ])
  const table = { type: 'table', name: 'grid', datasource: 'lines', cols: [], ...config } as TableDescriptor
  // With "inner" the grid pages the rows itself and takes them from `innerdata`, not from
  // `griddata`.
  const given = { config: reactive(table), pagetype: 'inner', innerdata: rows, ...props }
  const page = document.body.appendChild(document.createElement('div'))
  app = createApp(
    defineComponent(() => {
      // The host is provided during setup, before the grid below is created and looks for it.
      provideHost(host)
      return () => h(ZolvaTable, given)
    }),
  )
  app.mount(page)
  // Asked anew at each call, as the elements may have been replaced since the last one.
  const cards = () => [...page.querySelectorAll('.cards > li')]
  await vi.waitFor(() => expect(cards().length).toBeGreaterThan(0))
  // Clicks the buttons of one card that have this name: their `aria-label`, or else their text. If
  // there is no such card or button, nothing happens and nothing fails, so a test has to check
  // what the press brought about.
  const press = (card: number, name: string) =>
    cards()
      [card]?.querySelectorAll<HTMLElement>('button')
      .forEach(
        (button) =>
          (button.getAttribute('aria-label') ?? button.textContent)?.trim() === name && button.click(),
      )
  // The grid is found under the table's name, so a `config` with another `name` would leave `grid`
  // undefined.
  return { host, grid: host.tbrefs.grid as Grid, rows, page, cards, press }
}

/**
 * A visible, editable text column. Its label is the field in capitals, which expected texts such
 * as "B不能为空" rest on.
 */
const column = (field: string, more: GridColumn = {}): GridColumn => ({
  field,
  label: field.toUpperCase(),
  visible: true,
  editable: true,
  edittype: 'text',
  ...more,
})

test('a card shows what its design marks for phones, or all where nothing is marked', () => {
  const cols: GridColumn[] = [
    { field: 'plain', visible: true },
    { field: 'late', bmobileshow: 1, sort: 2, visible: true },
    { field: 'early', bmobileshow: 1, sort: 1, visible: true },
    { field: 'hidden', bmobileshow: 1, visible: false },
    { field: 'link', coltype: 'link', bmobileshow: 1, sort: 3, visible: true },
    { coltype: 'custom', bmobileshow: 1 },
    { coltype: 'custom', bmobileshow: 1, visibleformula: 'return' },
  ]
  // A column with a formula counts as hidden here, even when `cardColumns` asks about a copy of it
  // that is set visible.
  const isShown = ({ visible, visibleformula }: GridColumn) => visible !== false && !visibleformula
  const names = (given: GridColumn[]) => {
    const { title, lines, actions } = cardColumns(given, isShown)
    return [title?.field, lines.map(({ field }) => field), actions.length]
  }
  // Without `sort`, "hidden" has place 0 and comes before 1, 2 and 3, so it is the title, but as
  // it is invisible it is no line. The link is both a line and an action. With the first custom
  // column that makes two actions, as the second has a formula.
  expect(names(cols)).toEqual(['hidden', ['early', 'late', 'link'], 2])
  // A column with `btitle` goes before the first one shown, even if it isn't marked for phones.
  expect(names([{ field: 'named', btitle: 1 }, ...cols])[0]).toBe('named')
  const unmarked = [
    { field: 'a' },
    { field: 'b' },
    { field: 'c', visible: false },
    { field: 'd', visibleformula: 'return' },
  ]
  // With nothing marked, `isShown` alone decides: "c" and "d" drop out, "a" becomes the title and
  // "b" is the only line left.
  expect(names(unmarked)).toEqual(['a', ['b'], 0])
})

// The three cases are a locked record, one that can be edited, and a table design that asks for
// cards. Captions are `dt` or `.caption` elements depending on how the card is drawn, so both are
// looked for.
test.each([{ formlock: true }, { formlock: false }, { mobiletype: 'grid', cardview: 1 }])(
  'cards name columns of one title together with their upper headers: %j',
  async ({ formlock = false, ...design }) => {
    const months = ['1月', '2月'].map((parentlabel, place) =>
      column(place ? 'b' : 'a', { label: '数量', parentlabel }),
    )
    // "C" has an upper header too, but no other column shares its title, so its caption stays
    // short.
    const cols = [column('c', { parentlabel: '其他' }), ...months]
    const { cards } = await show({ cols, ...design }, { formlock }, { formlock })
    const captions = [...(cards()[0]?.querySelectorAll('.caption, dt') ?? [])]
    expect(captions.map(({ textContent }) => textContent?.trim())).toEqual(['C', '1月 数量', '2月 数量'])
  },
)

// Each case gives column `b` a reason to be shown, which the step's `hiddenfield` has to outweigh.
// The third entry, if there is one, adds settings to column `a`.
test.each<[string, GridColumn, GridColumn?]>([
  ['its formula shows it', { visibleformula: 'return true' }],
  ['it is the title', { btitle: 1 }],
  ['it is the first on phones', { bmobileshow: 1 }, { bmobileshow: 1 }],
  ['it is a link on phones', { bmobileshow: 1, coltype: 'link', sort: 2 }, { bmobileshow: 1 }],
])(
  'what a step hides from its approver is on no card and in no form of a row, also where %s',
  async (_why, more, other) => {
    const apporvebodys = [{ bodyname: 'lines', hiddenfield: ['b'], editable: ['a'] }]
    for (const formlock of [true, false]) {
      const members = { formlock, approveediting: !formlock, apporvebodys, lineInputs: [] }
      const cols = [column('b', { label: 'Price', ...more }), column('a', other)]
      const { host, grid, rows } = await show({ cols }, members, { formlock }, [approvalTask])
      host.controls.list = [grid.config]
      // The approval begins only after the cards are drawn, so a column that was visible until
      // then has to go.
      Object.assign(host, { isapproving: true })
      grid.showRowDetail(rows[0] ?? {})
      grid.isRowFullscreen = true
      // The form of the row comes later than the call that opens it. Without this wait the next
      // check could pass before there is a form.
      await vi.waitFor(() => expect(document.querySelector('.fields.whole')).not.toBeNull())
      // The whole document is searched, so that the cards and the form are both covered.
      expect(document.body.textContent).not.toContain('Price')
      // `afterEach` unmounts only the last app, and the second round must not find the form of the
      // first.
      app?.unmount()
      document.body.innerHTML = ''
    }
  },
)

/** Of kinds that are told otherwise which field they show. */
const showingB: Partial<Record<ColumnKindName, GridColumn>> = {
  custom: { options: { custom: [{ type: 'tag', name: 'tag', field: 'b' }] } },
  formula: { field: '', displayFormula: 'return row.b' },
}
/**
 * Taken from the register of kinds, so a new kind is tested without being named here. If it
 * doesn't read its value from `field`, it needs an entry in `showingB`.
 */
const readKinds = (Object.keys(columnKinds) as ColumnKindName[]).filter(
  (name) => columnKinds[name].holds !== 'row',
)

test.each(readKinds)(
  'a column of the kind "%s" shows its value in the table and on a card',
  async (coltype) => {
    // The entry of `showingB` comes last, so that it can empty the `field` of a formula.
    const shown = { ...column('b', { key: 'b', editable: false }), coltype, ...showingB[coltype] }
    const { grid, cards, rows } = await show(
      { cols: [column('a'), shown] },
      { formlock: true },
      { formlock: true },
    )
    const cell = document.createElement('td')
    // The maker is called in three steps: for the column, then for a cell, then for a row and its
    // index.
    plainMaker(grid, shown)(cell)(rows[0] ?? {}, 0)
    expect(cell.textContent).toContain('1')
    // The title ends in "x</i>", so only the text behind it counts. If the markup were rendered
    // instead of shown, there would be no second part and the test would fail.
    expect(cards()[0]?.textContent?.split('x</i>')[1]).toContain('1')
    expect(drawnFields(shown)).toEqual(columnKind(shown).isComputed ? [] : ['b'])
  },
)

test('rows of a locked record are cards to read, with stored values as texts', async () => {
  // Only "yes" counts as ticked, so the 1 in the second row does not. As there is no `falseview`,
  // that row shows the text "false".
  const tick = { edittype: 'checkbox' as const, options: { options: { truelabel: 'yes', trueview: '是' } } }
  const rowclick = vi.fn()
  const { cards, page } = await show(
    { cols: [column('a'), column('b'), column('c', tick)] },
    { formlock: true },
    { formlock: true, tbrowclick: rowclick },
  )
  expect(
    cards().map((card) => [...card.querySelectorAll('.open, dd')].map((one) => one.textContent)),
  ).toEqual([
    ['<i>x</i>', '1', '是'],
    ['z', '', 'false'],
  ])
  // The click lands on a value inside the card and must reach the row's handler once, not once for
  // each element around it.
  page.querySelector('dd')?.click()
  expect(rowclick).toHaveBeenCalledOnce()
})

test('ticks on cards are told in the language of their reader', () => {
  keepTable({ langset: [{ clangdef1: 'English' }], langinfo: [{ cdes: '否', clang1: 'No' }] })
  store.set('zolva_lang', 'clang1')
  const tick = { field: 'c', options: { options: { truelabel: '1', trueview: '是', falseview: '否' } } }
  // 0 is not the `truelabel` "1", so the box is unticked. Its view "否" is then looked up in the
  // column `clang1`, which gives "No".
  expect(tickText(tick, { c: 0 })).toBe('No')
  // `afterEach` leaves the store alone, and later tests expect the texts untranslated.
  store.set('zolva_lang', '')
})

test('rows that can be edited are forms: a field gets its editor when it is entered', async () => {
  const number = { edittype: 'number' as const, options: { options: { precision: 1 } } }
  // The host refuses the first copy and makes the second, so only the second may be reported to
  // the user.
  const copyRow = vi.fn().mockReturnValueOnce(false).mockReturnValue(true)
  const { cards, press, rows, page } = await show(
    { addrow: 1, copyrow: 1, cols: [column('a', { editable: false }), column('b', number)] },
    { copyRow },
  )
  expect(page.querySelectorAll('.cell-editor, input')).toHaveLength(0)
  // An empty field is a button named by its prompt. Only the second row has an empty `b`.
  press(1, '请输入B')
  await vi.waitFor(() => expect(cards()[1]?.querySelector('.cell-editor input')).toBeTruthy())
  const input = cards()[1]?.querySelector<HTMLInputElement>('.cell-editor input')
  if (input) input.value = '1,234.6'
  input?.dispatchEvent(new Event('input'))
  input?.dispatchEvent(new Event('change'))
  // The separator is dropped and the number stored. The flag "1" marks the row as changed, and the
  // row beside it must not get one.
  expect(rows[1]).toMatchObject({ b: 1234.6, sys_zolvaflag: '1' })
  expect(rows[0]).not.toHaveProperty('sys_zolvaflag')

  press(0, '复制行')
  expect(toasts()).toEqual([])
  press(0, '复制行')
  expect(copyRow).toHaveBeenLastCalledWith('grid', [rows[0]])
  await vi.waitFor(() => expect(toast.done).toHaveBeenCalledWith('成功复制一行'))
})

test('Enter goes through the fields of a card as they stand there, however the user has arranged the table', async () => {
  // By `colindex` the order would be c, b, a. The cards keep the order of `cols`, so Enter has to
  // go from `a` to `b` and then to `c`.
  const cols = [column('a', { colindex: 3 }), column('b', { colindex: 2 }), column('c', { colindex: 1 })]
  const { grid, rows } = await show({ cols })
  grid.setCellEditable(rows[0] ?? {}, 'a')
  const entered = [0, 1].map(() => {
    grid.keyEnter()
    return grid.editedCell?.field
  })
  expect(entered).toEqual(['b', 'c'])
})

test('what is pasted into a field of a card stays out of the other cards', async () => {
  const { cards, press, rows } = await show({ cols: [column('a'), column('b')] })
  press(0, '<i>x</i>')
  const input = () => cards()[0]?.querySelector('.cell-editor input')
  await vi.waitFor(() => expect(input()).toBeTruthy())
  const clipboardData = new DataTransfer()
  // Two lines, so that a paste spread over rows would reach the second card.
  clipboardData.setData('text/plain', 'Street 12\n5th floor')
  const paste = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
  input()?.dispatchEvent(paste)
  // Lets work that the paste may have put off run first, or the check could come too early to see
  // it. The event must also be left to the browser, which then fills the input itself.
  await new Promise((done) => setTimeout(done))
  expect([paste.defaultPrevented, rows[1]?.a]).toEqual([false, 'z'])
})

test('a required field says so once the user has left it empty in a line', async () => {
  const { cards, press, rows } = await show({ cols: [column('a'), column('b')] })
  // The second row has an empty `b`, but as long as its flag isn't "1", leaving the field brings
  // no message. Setting the flag to "1" further down does.
  Object.assign(rows[1] ?? {}, { sys_zolvaflag: '' })
  press(1, '请输入内容')
  await vi.waitFor(() => expect(cards()[1]?.querySelector('.cell-editor input')).toBeTruthy())
  // Entering a field of the other card is what leaves the first one.
  press(0, '1')
  await vi.waitFor(() => expect(cards()[0]?.querySelector('.cell-editor input')).toBeTruthy())
  expect(cards()[1]?.textContent).not.toContain('不能为空')
  Object.assign(rows[1] ?? {}, { sys_zolvaflag: '1' })
  await vi.waitFor(() => expect(cards()[1]?.textContent).toContain('B不能为空'))

  // What lies below stays under the finger that leaves the field.
  const faults = () => cards()[1]?.querySelectorAll('.fault').length
  press(1, '请输入内容')
  await vi.waitFor(() => expect(cards()[1]?.querySelector('.cell-editor input')).toBeTruthy())
  Object.assign(rows[1] ?? {}, { b: 'there' })
  await nextTick()
  // Once the field is filled its message is gone, but the element that held it stays until another
  // field is entered. If it went at once, the card would move under the user's finger.
  expect([faults(), cards()[1]?.textContent?.includes('不能为空')]).toEqual([1, false])
  press(1, 'z')
  await vi.waitFor(() => expect(faults()).toBe(0))
})

test('labels take the colours of their form, and a box that may not be written stays as it is', async () => {
  const tick = { edittype: 'checkbox' as const, allownull: true, options: { options: { truelabel: 'yes' } } }
  // One column for each colour: `a` must be filled, `b` can't be edited, and `c` may be empty and
  // is editable.
  const cols = [column('a', { allownull: 0 }), column('b', { editable: 0 }), column('c', tick)]
  const { host, grid, cards } = await show({ cols })
  Object.assign(host.controls.form, {
    labelcolor_notnull: 'red',
    labelcolor_readonly: 'gray',
    labelcolor: 'blue',
  })
  // The grid asks this before a cell is written. It agrees only for the row with "z", so the box
  // on the first card is disabled.
  grid.cellclick1 = (row) => (row as Row).a === 'z'
  await nextTick()
  const captions = [...(cards()[0]?.querySelectorAll<HTMLElement>('.caption') ?? [])]
  expect(captions.map(({ style }) => style.color)).toEqual(['red', 'gray', 'blue'])
  expect(cards().map((card) => card.querySelector('input')?.disabled)).toEqual([true, false])
})

test('a template on a card selects its row, and has a picture for every file', async () => {
  const template = `<input type="checkbox" v-model="item.bzolva_check" @change="ck_change()"><img :src="imageurl('a')">`
  const cols = [column('a'), { coltype: 'custom', visible: true, istemplate: 1, template }]
  const { grid, page, rows } = await show({ cols }, { formlock: true }, { formlock: true })
  // The value of `a` is no picture, so `imageurl` answers with the icon for files.
  await vi.waitFor(() => expect(page.querySelector('img')?.getAttribute('src')).toBe('img/file.png'))
  page.querySelector('input')?.click()
  expect(grid.tickedCards).toEqual([rows[0]])
})

test('rows ticked in a reference window stay ticked when they come again, until they are taken', async () => {
  const formpara = { bhead: false, fromtmp: '0', reffield: 'a', retfield: 'x' }
  const cols = [{ coltype: 'selection' }, column('a', { editable: false })]
  const { host, grid, rows, page } = await show({ cols, isrefer: 1 }, { formpara }, { formlock: true })
  const boxes = () => [...page.querySelectorAll<HTMLInputElement>('.tick input')]
  boxes()[0]?.click()
  // Both rows are replaced by new objects, as when a list is loaded again. The ticked one comes
  // back in second place with only `a` in common, so neither its position nor its identity can be
  // what keeps the tick.
  rows.splice(0, 2, { a: 'other' }, { a: '<i>x</i>' })
  await nextTick()
  expect(boxes().map(({ checked }) => checked)).toEqual([false, true])
  boxes()[0]?.click()
  // The selection is in the order of ticking, not in that of the list, where "other" stands first.
  expect(host.userdata.selection?.map(({ a }) => a)).toEqual(['<i>x</i>', 'other'])
  await nextTick()
  grid.clearSelection()
  await nextTick()
  expect([boxes().some(({ checked }) => checked), host.userdata.selection]).toEqual([false, []])
})

test('what a template on a card shows follows its row', async () => {
  const template = '<b>{{ itemValue("b") }}</b>'
  const cols = [column('a'), { coltype: 'custom', visible: true, istemplate: 1, template }]
  const { cards, rows } = await show({ cols }, { formlock: true }, { formlock: true })
  await vi.waitFor(() => expect(cards()[0]?.querySelector('b')?.textContent).toBe('1'))
  Object.assign(rows[0] ?? {}, { b: 2 })
  await vi.waitFor(() => expect(cards()[0]?.querySelector('b')?.textContent).toBe('2'))
})

test('a row over the whole screen closes when nothing is missing in it', async () => {
  const { grid, rows } = await show({ cols: [column('a'), column('b')] }, { formlock: true })
  // A row that the grid doesn't find by its mark is reported and not opened.
  grid.showDetailRowForMobil({ sys_zolvaguid: 'unknown' })
  expect(toast.failure).toHaveBeenCalledWith('数据源不存在此行数据')
  grid.showDetailRowForMobil(grid.pageData[1] ?? {})
  expect([grid.isRowFullscreen, grid.rowtable]).toEqual([true, [rows[1]]])
  // `b` is still null here, so the row stays open and the message names the field.
  grid.confirmRowEdit()
  await vi.waitFor(() => expect(document.body.textContent).toContain('B不能为空'))
  // Zero counts as filled: only an empty value keeps the row from closing.
  Object.assign(rows[1] ?? {}, { b: 0 })
  grid.confirmRowEdit()
  expect([grid.isRowFullscreen, grid.rowtable]).toEqual([false, []])
})

test('a row over the whole screen is put back when it closes in any other way, once the user agrees', async () => {
  const cols = [column('a'), column('b', { edittype: 'number' }), column('c', { editable: false })]
  // The script writes outside the row as well as into it, so giving up has to undo more than the
  // field that was edited.
  const valuechanged = 'this.form.data.total = row.b\nrow.c = "made"'
  const { grid, host, rows } = await show({ cols, valuechanged })
  // A copy, because the row itself is changed in place below.
  const before = { ...rows[0] }
  grid.showRowDetail(rows[0] ?? {})
  // Nothing has changed yet, so the row closes without a question.
  expect(await grid.giveUpRow()).toBe(true)
  expect(confirm).not.toHaveBeenCalled()

  // The values are written into the row before `cellChanged` is called, which then runs the
  // script: `total` becomes 9 and `c` becomes "made".
  await grid.cellChanged(Object.assign(rows[0] ?? {}, { b: 9, new: 1 }), cols[1] ?? {}, 9)
  expect(host.data.total).toBe(9)
  // Here the mocked `confirm` gives no consent, so the row keeps its changes. Consent is given for
  // one call only, further down.
  expect(await grid.giveUpRow()).toBe(false)
  expect(rows[0]).toMatchObject({ b: 9, c: 'made' })
  vi.mocked(confirm).mockResolvedValueOnce(true)
  expect(await grid.giveUpRow()).toBe(true)
  // `b` is 1 again and so is `total`, which the script derives from it. `c` is back at "yes",
  // although the script writes "made".
  expect([rows[0], host.data.total]).toEqual([before, 1])
})

test('a button with others below it runs the script with the name of the chosen one', async () => {
  const custom = [{ type: 'button', name: 'main', label: 'M', buttons: [{ name: 'sub', label: 'S' }] }]
  const cols = [column('a'), { coltype: 'custom', visible: true, label: '', options: { custom } }]
  const { grid, page, rows } = await show({ cols }, { formlock: true }, { formlock: true })
  const pressed = vi.fn()
  grid.custombtnclick1 = pressed
  const menu = page.querySelector<HTMLSelectElement>('.split select')
  // Entry 0 stands for the main button, so "sub" is entry 1.
  if (menu) menu.selectedIndex = 1
  menu?.dispatchEvent(new Event('change'))
  expect(pressed).toHaveBeenCalledWith(rows[0], 'sub')
  // The menu goes back to its first entry. A select fires no change when the same entry is chosen
  // again, so "sub" could otherwise not be run twice in a row.
  expect(menu?.selectedIndex).toBe(0)
})

test.each([{ mobiletype: 'template' }, { mobiletype: 'grid', cardview: 1 }])(
  'cards of %j show the members of groups',
  async (design) => {
    const { grid, cards } = await show({ ...design, cols: [column('a'), column('b')] })
    // The rows differ in `a`, so there are two groups of one member each. That makes four cards:
    // each group's own, which is inert, followed by its member.
    grid.displayByGroup(['a'], false)
    await vi.waitFor(() =>
      expect(cards().map((card) => card.hasAttribute('inert'))).toEqual([true, false, true, false]),
    )
  },
)
