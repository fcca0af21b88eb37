// @vitest-environment happy-dom
import { createApp, h, nextTick, ref, type Component } from 'vue'
import { expect, test, vi } from 'vitest'
import { KitDialog } from './dialog'
import { KitDrawer } from './drawer'

test.each<[string, Component]>([
  ['dialog', KitDialog],
  ['drawer', KitDrawer],
])(
  'whoever goes on to the last field of a %s with Tab stays in it, and leaves it with the next one',
  async (_, frame) => {
    // Acts as a table does that goes on to its next cell. The prevented default is the mark that
    // `keepTab` looks for; without it the kit would move on from the last field at once.
    const goOn = (event: KeyboardEvent) => {
      event.preventDefault()
      document.querySelector<HTMLElement>('.last')?.focus()
    }
    const fields = () => [h('input', { class: 'first', onKeydown: goOn }), h('input', { class: 'last' })]
    const app = createApp(() => h(frame, { modelValue: true }, { default: fields }))
    app.mount(document.body)
    await vi.waitFor(() => expect(document.querySelector('.last')).toBeTruthy())
    await nextTick()
    // Each press starts from what has the keyboard now, so the second one comes from the last
    // field. The event has to bubble to reach the frame, and be cancelable for `defaultPrevented`
    // to become true.
    const press = () => {
      const tab = new KeyboardEvent('keydown', { key: 'Tab', code: 'Tab', bubbles: true, cancelable: true })
      document.activeElement?.dispatchEvent(tab)
      return document.activeElement?.className
    }
    document.querySelector<HTMLElement>('.first')?.focus()
    expect(press()).toBe('last')
    // The last field has no handler of its own, so here the kit leads on to the closing button.
    expect(press()).toMatch(/btn/)
    app.unmount()
  },
)

test('the keyboard is back where a dialog was opened, also when a mask had taken it from the dialog', async () => {
  const opener = document.body.appendChild(document.createElement('button'))
  // Has to come before mounting: the wrapper notes the opener in its setup.
  opener.focus()
  const isOpen = ref(true)
  const app = createApp(() => h(KitDialog, { modelValue: isOpen.value }, () => h('input', { class: 'only' })))
  app.mount(document.body.appendChild(document.createElement('div')))
  const field = await vi.waitFor(() => document.querySelector<HTMLElement>('.only') ?? expect.fail())
  field.focus()
  field.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }))
  field.blur()
  isOpen.value = false
  await vi.waitFor(() => expect(document.activeElement).toBe(opener))
  app.unmount()
})
