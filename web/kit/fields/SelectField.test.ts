// @vitest-environment happy-dom
import { createApp, h, nextTick, ref, type Component } from 'vue'
import { expect, test } from 'vitest'
import SelectField from './SelectField.vue'

test('what was picked keeps its name when the next search leaves it out', async () => {
  const page = document.createElement('div')
  const value = ref<unknown>([])
  const choices = ref([{ value: '1', label: '一号' }])
  createApp(() =>
    h(SelectField as Component, {
      choices: choices.value,
      isMultiple: true,
      isSearched: true,
      words: { clear: '', nothing: '' },
      modelValue: value.value,
      'onUpdate:modelValue': (picked: unknown) => (value.value = picked),
    }),
  ).mount(page)
  const input = page.querySelector('input')
  for (let round = 0; round < 2; round++) {
    input?.click()
    await nextTick()
    page.querySelector('li')?.click()
    input?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Tab' }))
    await nextTick()
    choices.value = [{ value: '2', label: '二号' }]
    await nextTick()
  }
  expect([value.value, input?.value]).toEqual([['1', '2'], '一号、二号'])
})

test.each([
  ['Tab', 'keydown', ''],
  ['a click elsewhere', 'focusout', ''],
  ['Escape', 'keydown', 'typed'],
])('a value that was typed can be deleted again, by leaving with %s', async (how, type, left) => {
  const page = document.createElement('div')
  const value = ref<unknown>('typed')
  createApp(() =>
    h(SelectField as Component, {
      choices: [],
      isCreating: true,
      words: { clear: '', nothing: '' },
      modelValue: value.value,
      'onUpdate:modelValue': (picked: unknown) => (value.value = picked),
    }),
  ).mount(page)
  const input = page.querySelector('input') as HTMLInputElement
  input.value = ''
  input.dispatchEvent(new Event('input'))
  await nextTick()
  await nextTick()
  const leave =
    type === 'keydown'
      ? new KeyboardEvent(type, { key: how, bubbles: true })
      : new FocusEvent(type, { bubbles: true })
  input.dispatchEvent(leave)
  await nextTick()
  input.dispatchEvent(new FocusEvent('focusout', { bubbles: true }))
  expect(value.value).toBe(left)
})
