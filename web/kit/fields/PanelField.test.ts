// @vitest-environment happy-dom
import { createApp, h, nextTick, type Component } from 'vue'
import { expect, test } from 'vitest'
import PanelField from './PanelField.vue'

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
