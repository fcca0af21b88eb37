// @vitest-environment happy-dom
import '@/lib/test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { alertBox, toast } from '@/lib/messages'
import { toasts } from '@/lib/testing'
import { formHost } from '@/components/host/testing'
import { itemOf } from './testing'

// Exercises form items from the outside: a test fills a fake host, builds an item on it with
// itemOf, acts through change, enter, keyEnter, btnclick or selectSearch, and then reads the
// host's data or the item's getters. Values come first, then access, scripts, visibility,
// keyboard, card rows, buttons and searches. Messages are mocked, so what the user would be told
// is asserted as calls. The order inside a test matters wherever one host serves several items or
// steps.
vi.mock('@/lib/messages')
// The message mocks are shared by the whole module. Without clearing them, the tests that count
// calls or list toasts would also see those of earlier tests.
beforeEach(() => {
  vi.clearAllMocks()
  vi.spyOn(console, 'error').mockReturnValue()
})

/**
 * The overrides are spread last, so a test can replace the name or field as well. The default name
 * matters to scripts: a text item is called text_1, which is where text_1_click and
 * select_1_search below come from.
 */
const field = (type: string, more: ControlDescriptor = {}): ControlDescriptor => ({
  type,
  key: '1',
  name: `${type}_1`,
  field: 'f',
  ...more,
})

// Columns are type, options, stored value, value handed over by the control, and value expected in
// the record. A number without a precision is rounded to a whole one, so 3.14159 becomes 3, while
// the two decimals of the formatter '#,###.00' keep 3.14. Lists are stored as text joined by
// commas, but a cascader's path as JSON, and an emptied one as ''.
test.each([
  ['number', { precision: 2 }, 1, 3.14159, 3.14],
  ['number', {}, 1, 3.14159, 3],
  ['number', { formatter: '#,###.00' }, 1, 3.14159, 3.14],
  ['number', {}, 1, undefined, undefined],
  ['date', {}, '2024-03-05', new Date(2024, 2, 5), '2024/03/05'],
  ['date', {}, '', '', ''],
  ['datetime', {}, '', '2024/3/5 8:07', '2024/03/05 08:07:00'],
  ['select', {}, 'a', 'b', 'b'],
  ['select', { multiple: 1 }, 'a,b,', ['a', 'b', 'c'], 'a,b,c'],
  ['checkboxgroup', {}, '', ['a'], 'a'],
  ['checkboxgroup', {}, 'a', [], ''],
  ['cascader', {}, 'old text', ['a', 'b'], '["a","b"]'],
  ['cascader', {}, '["a"]', null, ''],
])('a %s with %j that holds %j takes %j as %j', (type, options, stored, chosen, expected) => {
  const host = formHost()
  host.data.f = stored
  itemOf(host, field(type, { options })).change(chosen)
  expect(host.data.f).toEqual(expected)
})

// The record holds 7 beforehand, so an expected 7 means that the entry was refused. '1,500' is
// read as 1500 and then held to the maximum of 100; '5%' and '12a' are no numbers and change
// nothing. Each correction or refusal is told once, but a locked field ignores the entry silently.
test.each<[ControlDescriptor, unknown, unknown, string[]]>([
  [{ type: 'number', options: { max: 100 } }, '1,500', 100, ['“1,500” 超出限制，已改为 “100”']],
  [{ type: 'number' }, '2.5', 3, ['“2.5” 已四舍五入为 “3”']],
  [{ type: 'number', options: { precision: 1 } }, '5%', 7, ['“5%” 不是有效的数字，请重新输入']],
  [{ type: 'number' }, '12a', 7, ['“12a” 不是有效的数字，请重新输入']],
  [{ type: 'text', textlength: 3 }, '四个字儿', '四个字', ['“四个字儿” 超出限制，已改为 “四个字”']],
  [{ type: 'text', options: { locked: true } }, 'new', 7, []],
])('the field %j takes %j as %j', (config, entered, expected, told) => {
  const host = formHost()
  host.data.f = 7
  itemOf(host, field(config.type ?? '', config)).change(entered)
  expect(host.data.f).toBe(expected)
  expect(toasts().map(([, text]) => text)).toEqual(told)
})

// The field's dbtype decides what is stored, not the kind of control: '50' becomes 50 even from a
// text box.
test.each(['text', 'select'])('what a %s enters into a number field is a number', (type) => {
  const host = formHost()
  host.headitems.f = { field: 'f', title: '', type: 'string', dbtype: 'number' }
  itemOf(host, field(type)).change('50')
  expect(host.data.f).toBe(50)
})

test('stored values are read as their controls need them', () => {
  const host = formHost()
  // Builds a new item for each reading. The calls share host.data.f, which works because value is
  // read before the next call overwrites it.
  const shown = (type: string, stored: unknown, options = {}) => {
    host.data.f = stored
    return itemOf(host, field(type, { options })).value
  }
  // 'Acme, Inc.,b' has to give two values: the comma before a space belongs to the name. What
  // can't be read does not throw: broken JSON gives an empty path, and a text that is no date is
  // shown as it stands.
  expect([
    shown('select', 'a,b,', { multiple: 1 }),
    shown('select', 'Acme, Inc.,b', { multiple: 1 }),
    shown('select', null),
    shown('checkboxgroup', null),
    shown('switch', 1),
    shown('cascader', 'no json'),
    shown('date', '2024-03-05 08:00:00'),
    shown('date', '待定 5'),
  ]).toEqual([['a', 'b'], ['Acme, Inc.', 'b'], '', [], '1', [], '2024/03/05', '待定 5'])
})

test('a value that its field offers no longer has its name and can be chosen again, as long as the record is open', () => {
  const choices = ['a', 'b', 'c'].map((code) => ({ code, name: code.toUpperCase() }))
  const host = formHost()
  host.headitems.f = { field: 'f', title: '', type: 'string', choices }
  host.data.f = 'a,c'
  // The design offers only a, and the field's own choices supply the name of c. Because the stored
  // record still holds c, it stays on offer after the change to ['a'] has taken it out of the
  // current value.
  host.record.storedhead.f = 'a,c'
  const options = { options: [{ value: 'a', label: 'Ah' }] }
  const item = itemOf(host, field('checkboxgroup', { options }))
  const names = () => item.choices.map(({ label }) => label)
  expect(names()).toEqual(['Ah', 'C'])
  item.change(['a'])
  expect([host.data.f, names()]).toEqual(['a', ['Ah', 'C']])
  host.record.storedhead = {}
  expect(names()).toEqual(['Ah'])
  // A select without multiple that holds several codes gets one extra choice for the whole value.
  // Its label joins the names: B from the field's choices, Ah from the design, which wins over the
  // field's A.
  host.data.f = ['b', 'a']
  expect(itemOf(host, field('select', { options })).choices.at(-1)).toEqual({ value: 'b,a', label: 'B、Ah' })
})

test("the data model's precision wins over the design's, but not in filters", () => {
  const host = formHost()
  host.headitems.f = { field: 'f', title: '', type: 'string', dbtype: 'number', precision: '4' }
  const item = itemOf(host, field('number', { options: { precision: 2 } }))
  const filter = itemOf(host, field('number', { isfilter: true, options: { precision: 2 } }))
  expect([item.zolva_precision, filter.zolva_precision]).toEqual([4, 2])
})

// The card leads to its list through datasource, and the list's precision of '-1' must not count
// as one. The design's 2 then applies and 2.5 stays; rounded to a whole number it would be 3.
test('a number in the row of a list has the decimals of its design where the list names none', () => {
  const host = formHost()
  host.bindcards.lines = { datasource: 'list' }
  const items = { f: { field: 'f', title: '', dbtype: '数字', precision: '-1' } }
  host.bodyitems.list = { type: 'datalist', dscode: 'list', items }
  const row = { f: 1 }
  const given = { formdata: row, parentrow: 'lines' }
  itemOf(host, field('number', { options: { precision: 2 } }), given).change('2.5')
  expect(row.f).toBe(2.5)
})

test('a filter edits the filter values and starts with its default', () => {
  const host = formHost({ transLateValue: () => '2024-03-05' })
  const item = itemOf(host, field('date', { isfilter: true, options: { defaultValue: '@@curdate' } }))
  // filterdata is read before item.value, so the default must have been written when the item was
  // made, not when its value is first asked for. It is also normalised on the way, from 2024-03-05
  // to 2024/03/05.
  expect([host.filterdata.f, item.value]).toEqual(['2024/03/05', '2024/03/05'])
  item.change('2024/3/6')
  expect([host.filterdata.f, host.data.f]).toEqual(['2024/03/06', undefined])
})

test.each([
  ['of a locked record', {}, {}, {}, true],
  [
    'of a form without a data model',
    {},
    { voucherinfo: { voucherno: '', bodys: [], autocode: false } },
    {},
    false,
  ],
  ['that an approver may edit', { approveeditable: 1 }, { isapproving: true }, {}, false],
  ['that nobody may edit', { approveeditable: 1 }, { isapproving: true }, { allowedit: 1 }, true],
  ['of an open record', {}, { formlock: false }, {}, false],
  ['that is locked by itself', {}, { formlock: false }, { locked: true }, true],
  ['that filters', { isfilter: true }, {}, { locked: true }, false],
])('a field %s', (_name, config, members, options, expected) => {
  const voucherinfo = { voucherno: 'order', bodys: [], autocode: false }
  const host = formHost()
  // The members of the row are assigned last, so they can override the locked form and its data
  // model. Rows that name neither test a locked record.
  Object.assign(host, { voucherinfo, formlock: true }, members)
  expect(itemOf(host, field('text', { ...config, options })).isReadOnly).toBe(expected)
})

test('scripts run as the item; a broken one is shown and the others work', async () => {
  const host = formHost()
  const item = itemOf(
    host,
    field('text', {
      txtbtnclickevent: 'this.form.data.pressed = pos + this.config.field',
      txtenterevent: 'return (',
      labelclickevent: 'this.form.data.label = config.name',
    }),
  )
  // The method is made from the design's script and unknown to the type, hence the cast. Its
  // argument arrives as pos, so 'pre' and the field name 'f' make 'pref'.
  await (item as unknown as Record<string, (pos: string) => Promise<void>>).text_1_click?.('pre')
  // Nothing is awaited between this click and the check, so the label's script must have written
  // its result before labelClick returns.
  item.labelClick()
  expect(host.data).toMatchObject({ pressed: 'pref', label: 'text_1' })
  expect(alertBox).toHaveBeenCalledExactlyOnceWith(
    expect.stringMatching(/^挂载文本框\[text_1\]进入事件出错:./),
  )
})

// The focus script goes first and the enter script runs only in its absence; a blank one counts as
// absent. In the last row the enter script can't be parsed, yet nobody is told, since the focus
// script takes its place.
test.each([
  [{ txtfocusevent: 'this.form.data.entered = "focus"' }, 'focus'],
  [{ txtenterevent: 'this.form.data.entered = "enter"' }, 'enter'],
  [{ txtfocusevent: ' ', txtenterevent: 'this.form.data.entered = "enter"' }, 'enter'],
  [{ txtfocusevent: 'this.form.data.entered = "focus"', txtenterevent: 'return (' }, 'focus'],
])('entering a text box with %j runs the script of "%s"', (scripts, expected) => {
  const host = formHost()
  itemOf(host, field('text', scripts)).enter(new Event('focus'))
  expect(host.data.entered).toBe(expected)
  expect(alertBox).not.toHaveBeenCalled()
})

// An answer of "0" hides the item although it is a truthy string. A formula that fails leaves the
// item as its visible setting says: one that throws while running does so quietly, one that can't
// be parsed gives a single warning.
test.each([
  ['return this.form.data.kind === "a"', true, true],
  ['return this.form.data.kind === "b"', true, false],
  ['return this.form.data.off', true, false],
  ['return this.no.such', true, true],
  ['return (', false, false],
])('the formula %j of an item that is usually visible: %s', (visibleformula, visible, expected) => {
  const host = formHost()
  Object.assign(host.data, { kind: 'a', off: '0' })
  const item = itemOf(host, field('text', { visibleformula, visible }))
  expect(item.visible_formula()).toBe(expected)
  expect(toast.warning).toHaveBeenCalledTimes(visibleformula === 'return (' ? 1 : 0)
})

test('Enter goes on to the next input that takes a value', () => {
  const settings = { a: {}, b: { breadonly: 1 }, c: { allowedit: 0 }, d: {} }
  const inputs = Object.entries(settings).map(([name, options]) =>
    field('text', { name, field: name, options }),
  )
  const host = formHost({ inputControls: inputs })
  const press = (name: string) => {
    itemOf(host, { type: 'text', name, field: name }).keyEnter()
    return host.inputControls.filter(({ iscurrent }) => iscurrent).map((input) => input.name)
  }
  // Both presses share one host and run from left to right. From a, Enter skips b and c and marks
  // d; from d there is no further input, and the mark that the first press left on d has to go.
  expect([press('a'), press('d')]).toEqual([['d'], []])
})

// The parentrow 'lines' picks the handler cardValueChanged_lines on the host. The form's own
// valueChanged must stay silent, or a row's field would pass for one of the head.
test('a change in a card row goes to its card and marks the row for saving', () => {
  const valueChanged = vi.fn()
  const host = formHost({ valueChanged })
  host.bindcards.lines = { datasource: 'body' }
  host.bodyitems.body = { type: 'datamodel', dscode: 'body', items: {} }
  const told = vi.fn()
  Object.assign(host, { cardValueChanged_lines: told })
  const row = { f: 'old' }
  itemOf(host, field('text'), { formdata: row, parentrow: 'lines' }).change('new')
  expect(row).toEqual({ f: 'new', sys_zolvaflag: '1' })
  expect(told).toHaveBeenCalledExactlyOnceWith('f', 'new', row)
  expect(valueChanged).not.toHaveBeenCalled()
})

test('a button runs its script once in a moment, and the script may stop the usual action', async () => {
  const runButtonFunction = vi.fn()
  const host = formHost({ runButtonFunction })
  const click = async (key: string, clickevent: string) => {
    const item = itemOf(host, {
      type: 'button',
      key,
      name: key,
      btnfun: 'save',
      filterpanel: key,
      clickevent,
    })
    // Both clicks start before either has finished, so the second meets the guard. Of six clicks
    // in all, one saves (button a) and one shows a note (button c); b's script returns "0" and so
    // stops both the save and the opening of its panel.
    await Promise.all([item.btnclick(item.config), item.btnclick(item.config)])
    return host.drawvisibles[`v_${key}`]
  }
  vi.spyOn(console, 'info').mockReturnValue()
  expect([
    await click('a', ''),
    await click('b', 'return "0"'),
    await click('c', 'throw new Error("no")'),
  ]).toEqual([true, undefined, undefined])
  expect(toast.note).toHaveBeenCalledExactlyOnceWith('自定义代码错误,原因:no')
  expect(runButtonFunction).toHaveBeenCalledExactlyOnceWith('save')
})

test('a button that is pressed before the form has started waits for its first script', async () => {
  const host = formHost()
  host.waitFor(new Promise((later) => setTimeout(later)))
  // This callback is registered before the click, so it fills data.first before a waiting button
  // goes on. A button that did not wait would copy undefined.
  const first = host.whenReady().then(() => (host.data.first = 'has run'))
  const clickevent = 'this.form.data.pressed = this.form.data.first'
  const item = itemOf(host, { type: 'button', key: 'a', name: 'a', clickevent })
  await Promise.all([item.btnclick(item.config), first])
  expect(host.data.pressed).toBe('has run')
})

test('a select keeps the options of its newest search', async () => {
  const host = formHost()
  const answers: ((rows: unknown[]) => void)[] = []
  const item = itemOf(
    host,
    field('select', { options: { bremote: 1, remotesearch: 1, valuename: 'v', labelname: 'l' } }),
  )
  Object.assign(item, { select_1_search: () => new Promise((resolve) => answers.push(resolve)) })
  const searches = [item.selectSearch('a'), item.selectSearch('ab')]
  // The newer search is answered first, and the older answer that follows must not replace it.
  // Both resolvers have to be in the list already, so selectSearch must call the search before it
  // waits for anything; otherwise the optional call would do nothing and the test would hang.
  answers[1]?.([{ v: 1, l: 'ab' }])
  answers[0]?.([{ v: 2, l: 'a' }])
  await Promise.all(searches)
  await nextTick()
  expect(item.choices).toEqual([{ value: 1, label: 'ab' }])
})

test('scripts find the row that stands in its place now', async () => {
  const item = itemOf(formHost(), field('text'), { formdata: { id: 1 }, parentrow: 'repeated' })
  // Stands for a parent that hands another row to the same item. The item's currentitem is state
  // of its own, so it follows the given row only after a tick.
  Object.assign(item.given, { formdata: { id: 2 } })
  await nextTick()
  expect(item.currentitem).toEqual({ id: 2 })
})
