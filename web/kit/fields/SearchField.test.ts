// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { createApp, h, nextTick, ref } from 'vue'
import SearchField from './SearchField.vue'

// Enter searches for "a", and emptying the box searches at once. Emptying it again does nothing,
// nor does typing "b" by itself, but the button that clears "b" searches once more.
test('an emptied box searches at once, by its button as by keys, and one that was empty does not', async () => {
  const text = ref('')
  const onSearch = vi.fn<(by: string) => void>()
  const page = document.createElement('div')
  const app = createApp(() =>
    h(SearchField, {
      label: '',
      modelValue: text.value,
      'onUpdate:modelValue': (now: string) => (text.value = now),
      // Notes the owner's text at the moment of the search. "emptying " with nothing after it
      // shows that the model was updated first; otherwise the old text would stand there.
      onSearch: (by) => onSearch(`${by} ${text.value}`),
    }),
  )
  app.mount(page)
  const input = page.querySelector('input') as HTMLInputElement
  const type = async (typed: string) => {
    input.value = typed
    input.dispatchEvent(new Event('input'))
    await nextTick()
  }
  await type('a')
  input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }))
  await type('')
  await type('')
  await type('b')
  page.querySelector('button')?.click()
  expect(onSearch.mock.calls.flat()).toEqual(['enter a', 'emptying ', 'emptying '])
  app.unmount()
})
