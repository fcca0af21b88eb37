// @vitest-environment happy-dom
import '@/lib/test-page'
import { afterAll, expect, test, vi } from 'vitest'
import { nextTick, reactive } from 'vue'
import type { ControlDescriptor } from '@common/design'
import { formHost } from '@/components/host/testing'
import * as controls from '.'
import { show } from '../item/testing'
import FormItem from '../FormItem.vue'

vi.mock('@/lib/messages')
// What a control draws itself with may still be on its way.
afterAll(() => vi.dynamicImportSettled())

/**
 * The name, label and text are alike, so the tests can tell a part by its text whichever of them a
 * control shows.
 */
const cols = ['a', 'b'].map((name) => ({ name, label: name, text: name, items: [] }))
/**
 * Tabs tell that they are open by aria-selected, and collapsible panels by aria-expanded.
 */
const isOpen = '[aria-selected=true], [aria-expanded=true]'

test.each([
  ['tabpanel', 'value'],
  ['collapse', 'defaultValue'],
])('a script opens a part of a %s, also after the user has left it', async (type, setting) => {
  // With accordion on, a collapse has one open panel at a time, so a single name can stand for
  // what is open, as it does for tabs.
  const config = reactive<ControlDescriptor>({ type, key: 'k', accordion: true, cols, [setting]: 'a' })
  const page = show(formHost(), FormItem, { config })
  const shown = async () => (await nextTick(), page.querySelector(isOpen)?.textContent.trim())

  config[setting] = 'b'
  expect(await shown()).toBe('b')
  // The first button belongs to part a, so this is the user leaving b.
  page.querySelector('button')?.click()
  expect(await shown()).toBe('a')
  // This counts as a change only because the click has written "a" to the setting. Had the setting
  // still been "b", writing "b" again would trigger nothing.
  config[setting] = 'b'
  expect(await shown()).toBe('b')
})

test('the rows of a card open their own tabs', async () => {
  const host = formHost()
  // Both rows get this one descriptor, so a choice written to it would open b in both of them.
  const config = reactive({ type: 'tabpanel', key: 'k', value: 'a', cols })
  const rows = [1, 2].map((id) => show(host, FormItem, { config, parentrow: 'card', formdata: { id } }))
  rows[0]?.querySelectorAll('button')[1]?.click()
  await nextTick()
  // The first row keeps its own "b", while the second has made no choice and falls back to the "a"
  // of the shared config.
  expect(rows.map((row) => row.querySelector(isOpen)?.textContent)).toEqual(['b', 'a'])
})

test.each([
  ['tabpanel', { value: 'a' }],
  ['collapse', { defaultValue: 'a' }],
  ['card', { title: 'b', bcollapse: 1, collapsed: 1 }],
  ['container', { layout: 'lr', aside: { defhidden: 1 } }],
])('a %s opens for a field that stops the save', async (type, settings) => {
  // Every app counts its ids anew.
  document.body.innerHTML = ''
  const field = reactive<ControlDescriptor>({ type: 'text', key: 'f', field: 'f' })
  const host = formHost({ fieldErrors: { f: '不能为空' } })
  // A card holds its fields directly in cols, while tabs and panels hold them in the items of a
  // part. Here the field is in b, the part that is closed at first.
  const parts =
    type === 'card' ? [field] : cols.map((part) => ({ ...part, items: part.name === 'b' ? [field] : [] }))
  const held = type === 'container' ? { asideitems: [field] } : { cols: parts }
  const page = show(host, FormItem, { config: { type, key: 'k', ...held, ...settings } })
  // The field is in the page even while its part is closed, so waiting for it does not mean that
  // the part is open.
  await vi.waitFor(() => expect(page.querySelector('input')).not.toBeNull())
  // The last match is part b where there are two parts.
  const part = [...page.querySelectorAll('[role=tab], [aria-expanded]')].at(-1)
  const opened = () => part?.getAttribute('aria-selected') ?? part?.getAttribute('aria-expanded')

  expect(opened()).toBe('false')
  // Marks the field at which the save stopped. The field is reactive, so the parts around it
  // notice.
  field.iscurrent = true
  await nextTick()
  expect(opened()).toBe('true')
})

/**
 * Controls are picked by what they declare, so a new one that is framed and has a value joins the
 * test below by itself.
 */
const inputs = Object.values(controls).filter(({ framed, value }) => framed && value)

test.each(inputs.map(({ type }) => type))('a tab opens for a %s that stops the save', async (type) => {
  document.body.innerHTML = ''
  const field = reactive<ControlDescriptor>({ type, key: 'f', title: 'F', field: 'f', options: {} })
  const host = formHost({ fieldErrors: { f: '不能为空' } })
  const parts = cols.map((part) => ({ ...part, items: part.name === 'b' ? [field] : [] }))
  const page = show(host, FormItem, { config: { type: 'tabpanel', key: 'k', cols: parts, value: 'a' } })
  // Waits for the field's frame and not for an input element, as the controls tested here differ
  // in what they draw inside.
  await vi.waitFor(() => expect(page.querySelector('.field')).not.toBeNull())
  field.iscurrent = true
  await nextTick()
  expect(page.querySelector('[aria-selected=true]')?.textContent).toBe('b')
})

test('the arrow keys go through the tabs', async () => {
  const page = show(formHost(), FormItem, { config: { type: 'tabpanel', key: 'k', cols, value: 'a' } })
  // Sends the key to whatever has the focus, so each press goes on from where the last one left
  // it. The result pairs the focused tab with the open one, which have to move together.
  const press = async (key: string) => {
    document.activeElement?.dispatchEvent(
      new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }),
    )
    await nextTick()
    return [document.activeElement, page.querySelector(isOpen)].map((tab) => tab?.textContent)
  }
  page.querySelector('button')?.focus()
  expect(await press('ArrowRight')).toEqual(['b', 'b'])
  // From b, the last tab, the next one is a again. The down arrow goes forward just as the right
  // arrow does.
  expect(await press('ArrowDown')).toEqual(['a', 'a'])
  // Other keys leave both the focus and the open tab alone.
  expect(await press('Tab')).toEqual(['a', 'a'])
})
