// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import { nextTick, reactive } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { formHost } from '@/components/host/testing'
import { show } from './item/testing'
import * as controls from './controls'
import FormItem from './FormItem.vue'

vi.mock('@/lib/messages')

/** Those with an editor of code or formatted text need a real browser. */
const inputs = Object.values(controls).filter(({ type, value }) => value && !/coder|richtext/.test(type))

// The one-item tuples leave the options out, so they fall back to an empty object; the extra
// cascader runs with two settings that its plain run lacks.
test.each<[string, object?]>([
  ...inputs.map(({ type }): [string] => [type]),
  ['cascader', { ispanel: 1, multisel: 1 }],
])(
  'opening a record with a %s %j changes no value and calls no script',
  async (type, options = {}) => {
    // Stands in for the script of a changed value, so that a control which reports its own tidying
    // on load is caught.
    const valueChanged = vi.fn()
    const host = formHost({ valueChanged })
    // Only n is described as a number of the database, so each control is drawn once for a field
    // without a description and once for a numeric one.
    host.headitems.n = { field: 'n', title: '', type: 'string', dbtype: 'number' }
    Object.assign(host.data, { f: null, n: undefined })
    // The same settings go to all controls. The defaultValue is there to tempt them: it must not
    // be written into a record that is merely opened.
    const settings = { min: 1, max: 5, defaultValue: 'x', ...options }
    const cols = ['f', 'n'].map((field) => ({ type, field, options: settings }))
    const page = show(host, FormItem, { config: { type: 'card', cols } })
    // While a control is loading it has aria-busy. Checking earlier could pass before the control
    // had any chance to write.
    await vi.waitFor(() => expect(page.querySelector('[aria-busy]')).toBeNull())
    // Lists keep the empty text for "nothing".
    expect([host.data.f ?? '', host.data.n]).toEqual(['', undefined])
    // A value that no option stands for, in the form of a stored list. A control that drops
    // unknown entries would overwrite it within the tick.
    host.data.f = '["gone"]'
    await nextTick()
    expect(host.data.f).toBe('["gone"]')
    expect(valueChanged).not.toHaveBeenCalled()
  },
  60_000,
)

// The columns are type, stored value, text at rest and text while editing. The datetime rests
// without its seconds, 08:07, but must offer 08:07:30 for editing, or a small edit would lose
// them.
test.each<[string, unknown, string, string, object?]>([
  ['number', 1234567, '1,234,567', '1234567', { formatter: '#,###' }],
  ['datetime', '2026/05/04 08:07:30', '2026-05-04 08:07', '2026-05-04 08:07:30'],
])('a %s is changed as it is typed, also by mouse alone', (type, value, resting, typed, options = {}) => {
  const host = formHost()
  host.data.f = value
  const page = show(host, FormItem, {
    config: { type, field: 'f', options },
    formdata: host.data,
  })
  const box = page.querySelector('input')
  expect(box?.value).toBe(resting)
  // No focus or key comes first, as when text is dropped with the mouse. The next check has no
  // tick between, so the handler itself must swap the text before the browser changes it.
  box?.dispatchEvent(new Event('beforeinput'))
  expect(box?.value).toBe(typed)
})

test('a star that the user picks is stored', async () => {
  const valueChanged = vi.fn()
  const page = show(formHost({ valueChanged }), FormItem, { config: { type: 'rate', field: 'f' } })
  // Queried anew on each use, because the stars appear only some time after mounting and drawing
  // may replace them.
  const stars = () => page.querySelectorAll<HTMLElement>('.el-rate__item')
  await vi.waitFor(() => expect(stars()).toHaveLength(5))
  // Index 2 is the third star, hence the 3 below. A second report of the same pick would fail the
  // test too.
  stars()[2]?.click()
  expect(valueChanged).toHaveBeenCalledExactlyOnceWith('f', 3)
})

// The columns are options, stored value and whether it is ticked. A number 1 matches the text '1',
// but once trueval is 'Y' a 1 no longer ticks.
test.each([
  [{}, 1, true],
  [{}, '0', false],
  [{ trueval: '1' }, 1, true],
  [{ trueval: 'Y' }, 1, false],
])('a switch with %j shows a stored %j as %j', (options, f, isTicked) => {
  const host = formHost()
  host.data.f = f
  const page = show(host, FormItem, { config: { type: 'switch', field: 'f', options } })
  expect(page.querySelector('input')?.checked).toBe(isTicked)
})

test.each(['text', 'refer'])('a %s hides a password and keeps lines apart', async (type) => {
  const host = formHost()
  host.data.f = 'a'
  const config = reactive<ControlDescriptor>({ type, field: 'f', options: { showpwd: true } })
  const page = show(host, FormItem, { config })
  expect(page.querySelector('input')?.type).toBe('password')
  // A single-line input cannot hold a line break, so the control has to change to a textarea and
  // still mask the text.
  host.data.f = 'a\nb'
  await nextTick()
  expect(page.querySelector('textarea.masked')).toHaveProperty('value', 'a\nb')
  // Replacing the whole object also drops showpwd, so the plain textarea with its rows is expected
  // now.
  config.options = { multiline: true, rows: 4 }
  await nextTick()
  const lines = page.querySelector('textarea')
  expect([lines?.getAttribute('rows'), lines?.value]).toEqual(['4', 'a\nb'])
})

test('the header tab follows its descriptor and gives its script what it shows', async () => {
  const host = formHost()
  host.data.people_list = [{ cname: 'c', cicon: 'el-icon-star' }]
  // Joins name and icon so that one text proves both: a tab without an icon must give an empty
  // text, as 'b' plus undefined would read 'bundefined'.
  const clickevent = 'this.form.data.picked = data.name + data.icon'
  const config = reactive<ControlDescriptor>({
    type: 'zolvaheadertab',
    defaultvalue: 0,
    cols: [{ title: 'a' }, { title: 'b' }],
    clickevent,
  })
  const page = show(host, FormItem, { config })
  const current = () => page.querySelector<HTMLElement>('[aria-current]')
  await vi.waitFor(() => expect(current()?.textContent).toBe('a'))
  config.defaultvalue = 1
  await nextTick()
  current()?.click()
  expect(host.data.picked).toBe('b')
  // The source is written in another case than the people_list of the data and must still be
  // found. The default returns to 0 because that list has a single row.
  Object.assign(config, { defaultvalue: 0, isbind: 1, datasource: 'People_List' })
  Object.assign(config, { titlefield: 'cname', iconfield: 'cicon' })
  await nextTick()
  current()?.click()
  expect(host.data.picked).toBe('cel-icon-star')
})

test.each(['view', 'card'])('a %s in the row of a card follows what the script binds', async (type) => {
  const host = formHost()
  const row = reactive({ word: '甲' })
  host.remotedata.rows = [row]
  const inner = { type, key: 'i', cols: [{ type: 'text', key: 't', field: 't' }] }
  // The condition lets the script pass over controls without cols, such as the text inside. The
  // title it sets is what the page shows.
  const cardDataBind = 'if (config.cols) config.cols[0].title = _this.cardData[0].word'
  const config = { type: 'card', key: 'c', name: 'c', databind: 1, datasource: 'rows', cardDataBind }
  const page = show(host, FormItem, { config: { ...config, cols: [inner] } })
  await vi.waitFor(() => expect(page.textContent).toBe('甲'))
  // Changes the row and not the config, so the new title can only come from the script running
  // again.
  row.word = '乙'
  await vi.waitFor(() => expect(page.textContent).toBe('乙'))
  expect(page.querySelector('.closed')).toBeNull()
})

// The last column is a selector that matches only if the setting has reached the drawn element as
// an attribute.
test.each<[string, object, string]>([
  ['link', { notice: '查看明细' }, '[title=查看明细]'],
  ['progress', { options: { type: 'dashboard', strokelinecap: 'butt' } }, 'circle[stroke-linecap=butt]'],
])('a %s with %j has %s', async (type, settings, expected) => {
  const page = show(formHost(), FormItem, { config: { type, field: 'f', ...settings } })
  await vi.waitFor(() => expect(page.querySelector(expected)).toBeTruthy())
})
