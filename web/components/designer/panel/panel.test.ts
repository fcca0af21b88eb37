// @vitest-environment happy-dom
import '@/lib/test-page'
import { createApp, h, nextTick, reactive } from 'vue'
import { afterEach, expect, test, vi } from 'vitest'
import { toast } from '@/lib/messages'
import type { DataSourceField } from '../core/data-source'
import { openComponentSettings } from './component-settings'
import { createPanel } from './create-panel'
import PanelDialogs from './dialogs/PanelDialogs.vue'
import PanelRows from './PanelRows.vue'
import { modelSettings } from './refer-pairs/pairs'
import {
  area,
  buttonsOf,
  colour,
  list,
  number,
  numeric,
  select,
  text,
  type Editor,
  type Target,
} from './rows'

vi.mock('@/lib/messages')
// The code editor is still on its way.
vi.mock('@/kit/codebox/code-editor', () => ({ loadCodeEditor: () => new Promise(() => undefined) }))

// happy-dom lays nothing out and would give a width of 0, so whatever asks for the width of the
// page gets 1366 here.
vi.spyOn(document.documentElement, 'clientWidth', 'get').mockReturnValue(1366)

let leave: (() => void) | undefined
// Runs after a failed expectation too, so the next test finds no stale inputs. Only the latest
// `open` is remembered: a test that opened two panels would leave the first one mounted.
afterEach(() => leave?.())

/**
 * Draws one row for `options.value` with the dialogs beside it. The target must be reactive where
 * the row is to redraw after an edit. `input` is null in spite of its type where the editor draws
 * none, as for a textarea.
 */
function open(target: Target, editor: Editor) {
  const touch = vi.fn()
  const { panel, dialogs } = createPanel(() => target, { touch })
  const place = document.body.appendChild(document.createElement('div'))
  const app = createApp(() => [
    h(PanelRows, { rows: [{ label: '值', path: 'options.value', editor }], target, panel }),
    h(PanelDialogs, { dialogs }),
  ])
  app.mount(place)
  leave = () => (app.unmount(), place.remove())
  return { panel, touch, input: place.querySelector('input') as HTMLInputElement }
}

const button = (text: string) =>
  [...document.querySelectorAll('button')].find(({ textContent }) => textContent?.trim() === text)

const macros = select(
  [
    ['@@year', '年份'],
    ['', '无'],
    [undefined, 'null'],
  ],
  { free: true },
)

test.each<[editor: Editor, stored: unknown, typed: string | undefined, then: unknown]>([
  [text(), undefined, 'a', 'a'],
  [numeric(), '', '1.50', 1.5],
  [numeric(), 5, '50%', '50%'],
  [numeric(), '', '007', '007'],
  [number({ max: 100 }), 5, '200', 100],
  [number({ min: 1 }), 0, undefined, 0],
  [number(), 5, '', undefined],
  [macros, '@@year', undefined, '@@year'],
  [macros, '@@year', '2020', '2020'],
  [macros, 'x', '年份', '@@year'],
  [macros, 'x', '无', ''],
  [macros, 'x', 'null', undefined],
])('%j: %j becomes what is typed: %j', async (editor, stored, typed, then) => {
  // Without a stored value even `options` is missing, so the edit has to create it.
  const target = reactive<Target>(stored === undefined ? {} : { options: { value: stored } })
  const { input, touch } = open(target, editor)
  input.focus()
  if (typed !== undefined) {
    input.value = typed
    input.dispatchEvent(new InputEvent('input', { bubbles: true }))
  }
  await nextTick()
  input.blur()
  await nextTick()
  expect((target.options as Target).value).toBe(then)
  // Entering and leaving a box must not mark the design as unsaved.
  expect(touch.mock.calls.length > 0).toBe(typed !== undefined)
})

// Text that is still being composed must not reach the record. The end of the composition and the
// blur must store it at once, as the last check waits for no tick.
test.each([text(), area(), colour()])('%j takes what an input method has written', async (editor) => {
  const target = reactive<Target>({ options: { value: '' } })
  open(target, editor)
  const input = document.querySelector('input, textarea') as HTMLInputElement
  input.value = 'red'
  input.dispatchEvent(new InputEvent('input', { isComposing: true }))
  await nextTick()
  expect(target).toEqual({ options: { value: '' } })
  input.dispatchEvent(new CompositionEvent('compositionend', { data: 'red' }))
  input.dispatchEvent(new FocusEvent('blur'))
  expect(target).toEqual({ options: { value: 'red' } })
})

test('the empty text can be chosen where a missing key acts as something else', async () => {
  const target = reactive<Target>({})
  const sizes = [
    ['', '最大'],
    ['small', '中'],
  ] as const
  // `input` is the first button, '最大'. A missing key acts as 'small', so the click has to store
  // the '' itself, or '中' would count as pressed.
  const { input: largest } = open(target, buttonsOf(sizes, { unset: 'small' }))
  largest.click()
  await nextTick()
  expect([target.options, largest.checked]).toEqual([{ value: '' }, true])
})

test.each([
  ['ab', 'ac'],
  ['a', 'a'],
])('of two tabs, a and ab, the chosen %s is %s when the second gets another name', async (value, then) => {
  const target = reactive<Target>({ value, options: { value: [{ name: 'a' }, { name: 'ab' }] } })
  open(target, list({ inputs: [{ path: 'name', heldAt: 'value' }] }))
  const input = document.querySelectorAll('input')[1] as HTMLInputElement
  // The new name passes through 'a', where both tabs are called the same. A choice of 'ab' follows
  // to 'a' and on to 'ac'; a choice of 'a' means the first tab and must not be carried off when
  // the second becomes 'ac'.
  for (const name of ['a', 'ac']) {
    input.value = name
    input.dispatchEvent(new InputEvent('input', { bubbles: true }))
    await nextTick()
  }
  expect(target.value).toBe(then)
})

test('a script that is kept before its editor has come is the one that was there', async () => {
  const { panel } = open({}, text())
  const keep = vi.fn()
  panel.openCode({ title: '事件', language: 'javascript', text: ' return 1\n', keep })
  await nextTick()
  // `loadCodeEditor` never resolves here, so the dialog has to give back its own text, with the
  // leading space and the line break.
  button('确 定')?.click()
  expect(keep).toHaveBeenCalledWith(' return 1\n')
})

// An `await` at the top level must pass the check, and a broken script is still kept, exactly
// once.
test.each([
  ['return await (1)', 0],
  ['return (1', 1],
])('a kept script %j is told %i times to be broken', async (script, times) => {
  vi.mocked(toast.warning).mockClear()
  const { panel } = open({}, text())
  const keep = vi.fn()
  panel.openCode({ title: '事件', language: 'javascript', text: script, keep })
  await nextTick()
  button('确 定')?.click()
  expect([keep.mock.calls, vi.mocked(toast.warning).mock.calls.length]).toEqual([[[script]], times])
})

test('a component whose scripts can’t run says so when its settings are closed', async () => {
  vi.mocked(toast.warning).mockClear()
  const method = { type: 'method', funname: 'load', body: 'return (1' }
  const { panel } = open({}, text())
  openComponentSettings({ options: { created: { body: 'return 1' }, methods: [method] } }, panel)
  await vi.waitUntil(() => document.querySelector('.component-settings'))
  // Unmounting the settings is what brings the warning. The list must hold one message for `load`
  // and none for `created`.
  leave?.()
  expect(vi.mocked(toast.warning).mock.calls.map(([fault]) => String(fault))).toEqual([
    expect.stringContaining('load: '),
  ])
})

test('a copy changes nothing before it is kept', async () => {
  const { panel, touch } = open({}, text())
  const entry = { name: '' }
  const keep = vi.fn()
  panel.openEntry({ title: '列', entry, isCopy: true, rows: [{ path: 'name' }], keep })
  await nextTick()
  const input = document.querySelector('.el-dialog input') as HTMLInputElement
  input.value = 'a'
  input.dispatchEvent(new InputEvent('input', { bubbles: true }))
  expect(touch).not.toHaveBeenCalled()
  button('确 定')?.click()
  expect(keep).toHaveBeenCalledWith({ name: 'a' })
  expect(touch).toHaveBeenCalled()
})

test('an input in a card of lines is offered the fields of the lines, and fills them from references', () => {
  const refer = { refertype: 'place', referfield: 'code', retfield: 'place' }
  const [line, head] = [
    { type: 'refer', field: 'place', options: { refertype: 'place' } },
    { type: 'text', field: 'name' },
  ]
  // 'Steps' and the source code 'steps' differ in case, and the fields of the lines must still be
  // found.
  const card = { type: 'card', databind: 1, datasource: 'Steps', cols: [{ type: 'block', cols: [line] }] }
  const source = (type: 'vohead' | 'vobody', sourcecode: string, cols: DataSourceField[]) => ({
    ...{ type, sourcecode, cols },
    ...{ dscode: 'trip', title: '' },
  })
  // The reference lies under `options.options` of the field, while `modelSettings` reads
  // `options`, so the panel has to lift the inner settings. It also has to offer `label` as the
  // title.
  const DataSource = [
    source('vohead', 'trip', [{ field: 'name', title: 'Name' }]),
    source('vobody', 'steps', [{ field: 'place', label: 'Place', options: { options: refer } }]),
  ]
  const form = { controls: { form: {}, list: [head, card] }, DataSource }
  const panelOf = (config: Target) => createPanel(() => config, form).panel
  expect(panelOf(head).bindableFields).toMatchObject([{ field: 'name', title: 'Name' }])
  expect(panelOf(line).bindableFields).toMatchObject([{ field: 'place', title: 'Place' }])
  expect(modelSettings(line, 'options', panelOf(line))).toEqual(refer)
})
