// @vitest-environment happy-dom
import '@/lib/test-page'
import { createApp, h, nextTick, shallowRef } from 'vue'
import { expect, test, vi } from 'vitest'
import { fieldNames, TemplateText, withBraces } from '.'

test('the next record shows its own fields, and leaves the one before alone', async () => {
  const first = { code: 'A', memo: 'old', form: 'own' }
  const record = shallowRef<object>(first)
  // Becomes '{{ code }}/{{ memo }}/{{ form }}', because the second reference stands for a closing
  // brace.
  const text = withBraces('&#123;&#123; code &#124;&#124;/{{ memo }}/{{ form }}')
  const page = document.createElement('div')
  createApp(() => h(TemplateText, { text, names: fieldNames(record.value) })).mount(page)
  await vi.waitFor(() => expect(page.textContent).toBe('A/old/own'))
  // This record has neither memo nor form, so both places must turn empty instead of keeping 'old'
  // and 'own'. The refs write through to their record, hence the last check on `first`.
  record.value = { code: 'B' }
  await nextTick()
  expect(page.textContent).toBe('B//')
  expect(first).toEqual({ code: 'A', memo: 'old', form: 'own' })
})
