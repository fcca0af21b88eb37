// @vitest-environment happy-dom
import '@/lib/test-page'
import { expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import FlowToolbar from './FlowToolbar.vue'

test('a save by key comes after the field that is being typed into has told its text', async () => {
  const steps: string[] = []
  const tool = { text: '保存', main: true, run: () => steps.push('saved') }
  const app = createApp(FlowToolbar, { groups: [[tool]], isUnsaved: true, name: '' })
  app.mount(document.createElement('div'))
  const field = document.createElement('input')
  document.body.append(field)
  // Stands for a field that hands over its text only when it loses the focus.
  field.addEventListener('blur', () => steps.push('told'))
  field.focus()
  // The field lies outside the toolbar's element, so the key can reach the toolbar only by
  // bubbling up the document. The field has to lose its focus before the tool runs.
  field.dispatchEvent(new KeyboardEvent('keydown', { key: 's', ctrlKey: true, bubbles: true }))
  await vi.waitFor(() => expect(steps).toEqual(['told', 'saved']))
  field.remove()
  app.unmount()
})
