// @vitest-environment happy-dom
import '@/lib/test-page'
import { beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { FormItem } from '@/components/formitem'
import { show } from '@/components/formitem/item/testing'
import { createHost, type Host } from '@/components/host'
import { alertBox, toast } from '@/lib/messages'
import { callOperation } from '@/lib/request/operation'
import { pageRenderers } from './page-renderers'

vi.mock('@/lib/messages')
// Everything but callOperation stays real, so a test only has to script the answer of the lookup.
vi.mock('@/lib/request/operation', async (original) => ({
  ...(await original()),
  callOperation: vi.fn(),
}))

// Clearing the recorded calls before each test is what lets the assertions count exactly one call.
beforeEach(() => {
  vi.clearAllMocks()
  vi.spyOn(console, 'error').mockReturnValue()
})

/**
 * Draws one control on a fresh host with the renderers of pages, and returns helpers to type and
 * click. What a test gives is assigned after the mocks and so replaces them, and all of it is in
 * place before the first rendering.
 */
function draw(config: ControlDescriptor, given: Partial<Host> = {}) {
  const host = createHost({ features: [] })
  Object.assign(host, { valueChanged: vi.fn(), showDialog: vi.fn() }, given)
  const page = show(host, FormItem, { config }, pageRenderers)
  const fill = (css: string, text: string) => {
    const input = page.querySelector<HTMLInputElement>(css)
    if (!input) throw new Error(`There is no ${css}`)
    input.value = text
    // Setting value from a script fires no event, so the ones that a user would cause are sent by
    // hand, change last.
    for (const name of ['focus', 'input', 'change']) input.dispatchEvent(new Event(name, { bubbles: true }))
  }
  // Clicks the first button that contains the text. Without a match nothing happens, so a test has
  // to check the outcome.
  const press = (text: string) =>
    [...page.querySelectorAll('button')].find(({ textContent }) => textContent?.includes(text))?.click()
  return { host, page, fill, press }
}

// 0 and '' hide a control, but a missing visible does not, as undefined is not among the values
// that visible_formula treats as off. The second number counts what is inside the box, which tells
// an empty frame from a filled one.
test.each<[ControlDescriptor, number, number]>([
  [{ type: 'label', visible: 0 }, 0, 0],
  [{ type: 'label', visible: '' }, 0, 0],
  [{ type: 'label' }, 1, 1],
  [{ type: 'container' }, 1, 0],
  [{ type: 'container', visible: true }, 1, 1],
  [{ type: 'divider' }, 1, 0],
])('%j draws %i box with %i in it', (config, boxes, inner) => {
  const { page } = draw(config)
  expect([page.childElementCount, page.firstElementChild?.childElementCount ?? 0]).toEqual([boxes, inner])
})

test('phones leave out what is hidden there', () => {
  const width = vi.spyOn(document.documentElement, 'clientWidth', 'get')
  const drawn = [390, 1366].map((pixels) => {
    // The width has to be set before draw, which creates the host and renders at once.
    width.mockReturnValue(pixels)
    return draw({ type: 'label', mobilehidden: true }).page.childElementCount
  })
  // Restored before the assertion, so that a failure does not leave the false width to later
  // tests.
  width.mockRestore()
  expect(drawn).toEqual([0, 1])
})

// The number is stored as typed: -2 stays -2 although min is 0.
test.each<[ControlDescriptor, string, unknown]>([
  [{ type: 'number', options: { min: 0, precision: 1 } }, '-2', -2],
  [{ type: 'time' }, '08:05:09', [8, 5, 9]],
])('%j takes %j as %j', (config, typed, expected) => {
  const { host, fill } = draw({ ...config, key: 'k', field: 'f' })
  fill('input', typed)
  const stored = host.data.f
  // A time is stored as a Date. Only its clock parts are compared, so the day it carries does not
  // matter.
  const found =
    stored instanceof Date ? [stored.getHours(), stored.getMinutes(), stored.getSeconds()] : stored
  expect(found).toEqual(expected)
  expect(host.valueChanged).toHaveBeenCalledWith('f', stored)
})

// Steps count from 1, so a click on the second stores 2. An empty object matches any record, so
// the case without a field rests on the two marks.
test.each([
  [{ field: 'f' }, { f: 2 }],
  [{}, {}],
])('a step bar with %j marks the steps up to the one that was clicked', async (more, record) => {
  const options = { options: [{ title: '下单' }, { title: '发货' }, { title: '收款' }] }
  // Awaited before drawing, because the click follows at once and needs the buttons to be there.
  await pageRenderers.find('step').component?.preload?.()
  const { host, page, press } = draw({ type: 'step', key: 's', ...more, options })
  press('发货')
  await nextTick()
  expect(page.querySelectorAll('.done')).toHaveLength(2)
  expect(host.data).toMatchObject(record)
})

test.each<[ControlDescriptor, string]>([
  [
    { type: 'step', options: { options: [{ title: '下单' }, { title: '发货' }], defaultValue: '1' } },
    '✓下单2发货',
  ],
  [{ type: 'text', options: { defaultValue: '@@year 年' } }, '2026 年'],
  [{ type: 'number', options: { defaultValue: 7 } }, '7'],
])('without a field %j shows its default, and no record has it', async (config, shown) => {
  await pageRenderers.find('step').component?.preload?.()
  const { host, page } = draw(config, { transLateValue: (text) => String(text).replace('@@year', '2026') })
  // An input has its text in value, a step bar only in its content. With the default '1' the first
  // step is ticked and the second still shows its number, which gives ✓下单2发货.
  expect(page.querySelector('input')?.value ?? page.textContent).toBe(shown)
  // A missing field must not become an entry under the empty key.
  expect(Object.keys(host.data)).not.toContain('')
})

test.each<[ControlDescriptor, string]>([
  [{ type: 'button', text: '发送' }, 'button'],
  [{ type: 'tag', title: '发送' }, 'button'],
  [{ type: 'card', title: '订单', btns: [{ name: 'send', label: '发送' }] }, 'header button'],
])('a double click on %j runs its script once, and the next click again', async (config, css) => {
  // Faked timers let half a second pass between the clicks without waiting for it.
  vi.useFakeTimers()
  // As browsers do it.
  addEventListener('click', (event) => vi.stubGlobal('event', event), true)
  // Counts its own runs in the record, so the number there tells how often the script was called.
  const clickevent = 'this.form.data.runs = (this.form.data.runs ?? 0) + 1'
  const { host, page } = draw({ ...config, key: 'k', clickevent })
  await nextTick()
  // A double click arrives as two click events whose detail is 1 and then 2; only one of them may
  // run the script.
  for (const detail of [1, 2])
    page.querySelector(css)?.dispatchEvent(new MouseEvent('click', { bubbles: true, detail }))
  expect(host.data.runs).toBe(1)
  // After 500 ms a click stands on its own again, and the count goes from 1 to 2.
  vi.advanceTimersByTime(500)
  page.querySelector<HTMLElement>(css)?.click()
  expect(host.data.runs).toBe(2)
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

// 'return (' cannot be parsed, so the fault shows while the script is attached, before any click.
// The message names the control, and the columns are drawn regardless.
test('a script that is none is told, and the card is open all the same', async () => {
  const { page } = draw({
    type: 'card',
    name: 'c',
    clickevent: 'return (',
    cols: [{ type: 'label', options: { displaytext: '内容' } }],
  })
  expect(page.querySelector('.body')?.textContent).toBe('内容')
  expect(alertBox).toHaveBeenCalledExactlyOnceWith(expect.stringMatching(/^挂载按钮\[c]点击事件出错:/))
})

test('a control that lacks the data set of its choices says so', () => {
  draw({ type: 'select', name: 's', field: 'f', options: { bremote: 1 } })
  expect(toast.note).toHaveBeenCalledExactlyOnceWith('控件[s]未设定数据源')
})

/**
 * referfield and retfield belong together by position: code fills cust and city fills town.
 */
const reference = {
  ...{ refertype: 'Customer', referformid: 'x', keyfield: 'code' },
  ...{ referfield: 'code,city', retfield: 'cust,town', autorefer: 1, autocheck: 1 },
}
// A match copies its values into the filters. No match empties both, including the 'old' that town
// had, and opens the list for choosing.
test.each([
  [[{ code: 'C1', city: '上海' }], { cust: 'C1', town: '上海' }, 0],
  [[], { cust: '', town: '' }, 1],
])('a filter reference that finds %j fills the filters and tells the page', async (rows, filters, opened) => {
  vi.mocked(callOperation).mockResolvedValue({ bsuc: true, result: rows })
  const config = { type: 'refer', key: 'r', field: 'cust', isfilter: true, options: reference }
  const { host, fill } = draw(config, { filterdata: { cust: '', town: 'old' } })
  fill('input', 'x')
  // The page is told the typed 'x', while the filter itself holds what the lookup found, 'C1' in
  // the first case.
  await vi.waitFor(() => expect(host.valueChanged).toHaveBeenCalledExactlyOnceWith('cust', 'x'))
  expect(host.filterdata).toMatchObject(filters)
  // A function, so that each retry of waitFor reads the calls made up to then.
  const lists = () => vi.mocked(host.showDialog).mock.calls.map(([{ id }]) => id)
  // The list waits until the hands have rested.
  await vi.waitFor(() => expect(lists()).toEqual(opened ? ['form_r'] : []), 3000)
})
