// @vitest-environment happy-dom
import { createApp, h, nextTick, type Component } from 'vue'
import { expect, test } from 'vitest'
import { followHands } from './hands'
import PanelField from './PanelField.vue'

followHands()

// Either event alone has to close the panel that the click opened: text that arrives without a
// key, or a key that changes no text.
test.each(['input', 'keydown'])('an open panel makes room when somebody types: %s', async (type) => {
  const page = document.createElement('div')
  document.body.append(page)
  createApp(() => h(PanelField as Component, { text: '', icon: 'calendar' })).mount(page)
  const input = page.querySelector('input')
  const isOpen = () => input?.getAttribute('aria-expanded')
  input?.click()
  await nextTick()
  expect(isOpen()).toBe('true')
  input?.dispatchEvent(type === 'input' ? new Event(type) : new KeyboardEvent(type, { key: 'Enter' }))
  await nextTick()
  expect(isOpen()).toBe('false')
})

// `way` is how many pixels the pointer moves between press and release. After 40 the marked part
// stays; 3 still count as a plain click, which marks the whole text.
test.each([
  ['what the mouse has marked', 40, '09:30'],
  ['everything after a click, also of an unsteady hand', 3, '2026-05-04 09:30'],
])('what is typed next replaces %s', (_, way, marked) => {
  const page = document.createElement('div')
  document.body.append(page)
  const text = '2026-05-04 09:30'
  createApp(() => h(PanelField as Component, { text, icon: 'calendar' })).mount(page)
  const input = page.querySelector('input')
  input?.dispatchEvent(new MouseEvent('mousedown', { clientX: 100, bubbles: true }))
  // Dispatched mouse events mark nothing, so the mark is set by hand. Index 11 is where the time
  // begins, after ten characters of date and a blank.
  input?.setSelectionRange(11, text.length)
  input?.dispatchEvent(new MouseEvent('click', { clientX: 100 + way, bubbles: true }))
  expect(text.slice(input?.selectionStart ?? 0, input?.selectionEnd ?? 0)).toBe(marked)
})

// The focused button vanishes along with the panel, and the focus would be lost with it unless the
// field gave it back to the input. The key has to bubble, as it is pressed on the button and not
// on the field.
test('Escape in the panel leads back to the input', async () => {
  const page = document.createElement('div')
  document.body.append(page)
  const panel = () => h('button', { class: 'inside' })
  createApp(() => h(PanelField as Component, { text: '', icon: 'calendar' }, panel)).mount(page)
  const input = page.querySelector('input')
  input?.focus()
  input?.click()
  await nextTick()
  const inside = page.querySelector<HTMLElement>('.inside')
  inside?.focus()
  inside?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true }))
  await nextTick()
  expect([page.querySelector('.inside'), document.activeElement]).toEqual([null, input])
})
