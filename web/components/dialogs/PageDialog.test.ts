// @vitest-environment happy-dom
import '@/lib/test-page'
import { createApp, h } from 'vue'
import { expect, test, vi } from 'vitest'
import PageDialog from './PageDialog.vue'

vi.mock('@/lib/back-entry')
/** Tells at the end of its transition that it has opened; here, when the test says so. */
let stands: () => void
vi.mock('@/kit/controls/dialog', () => ({
  KitDialog: {
    emits: ['opened'],
    setup(_props: unknown, { slots, emit }: { slots: { default(): unknown }; emit(event: string): void }) {
      stands = () => emit('opened')
      return () => h('div', { class: 'el-dialog' }, slots.default() as [])
    },
  },
}))

test('a dialog leads to its first field, but not who types already', () => {
  const page = document.body.appendChild(document.createElement('div'))
  const lead = vi.fn()
  createApp(() =>
    h(PageDialog, { open: true, title: '', onOpened: lead }, { default: () => h('input') }),
  ).mount(page)
  stands()
  expect(lead).toHaveBeenCalledOnce()
  page.querySelector('input')?.focus()
  stands()
  expect(lead).toHaveBeenCalledOnce()
})
