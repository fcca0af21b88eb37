// @vitest-environment happy-dom
import { createApp, h, nextTick, type Component } from 'vue'
import { expect, test, vi } from 'vitest'
import { KitDialog } from './dialog'
import { KitDrawer } from './drawer'

test.each<[string, Component]>([
  ['dialog', KitDialog],
  ['drawer', KitDrawer],
])(
  'whoever goes on to the last field of a %s with Tab stays in it, and leaves it with the next one',
  async (_, frame) => {
    const goOn = (event: KeyboardEvent) => {
      event.preventDefault()
      document.querySelector<HTMLElement>('.last')?.focus()
    }
    const fields = () => [h('input', { class: 'first', onKeydown: goOn }), h('input', { class: 'last' })]
    const app = createApp(() => h(frame, { modelValue: true }, { default: fields }))
    app.mount(document.body)
    await vi.waitFor(() => expect(document.querySelector('.last')).toBeTruthy())
    await nextTick()
    const press = () => {
      const tab = new KeyboardEvent('keydown', { key: 'Tab', code: 'Tab', bubbles: true, cancelable: true })
      document.activeElement?.dispatchEvent(tab)
      return document.activeElement?.className
    }
    document.querySelector<HTMLElement>('.first')?.focus()
    expect(press()).toBe('last')
    expect(press()).toMatch(/btn/)
    app.unmount()
  },
)
