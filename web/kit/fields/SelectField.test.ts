// @vitest-environment happy-dom
import { createApp, h, nextTick, ref, type Component } from 'vue'
import { expect, test, vi } from 'vitest'
import { choiceMeant } from './choice-named'
import SelectField from './SelectField.vue'

// Each round opens the list, picks its first row and leaves with Tab. In the end 1 is still picked
// but no longer among the choices: a searched field goes on showing 一号, any other falls back to
// the value, 1.
test.each([
  ['keeps its name when the next search leaves it out', true, '一号、二号'],
  ['has no name among other choices', false, '1、二号'],
])('what was picked %s', async (_case, isSearched, text) => {
  const page = document.createElement('div')
  const value = ref<unknown>([])
  const choices = ref([{ value: '1', label: '一号' }])
  createApp(() =>
    h(SelectField as Component, {
      choices: choices.value,
      isMultiple: true,
      isSearched,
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
  expect([value.value, input?.value]).toEqual([['1', '2'], text])
})

// All three have the value 1, so the value can't tell the rows apart. The list goes from two rows
// to three and then to one, and no row of an earlier list may stay behind.
test('choices that share a code go with what they fit', async () => {
  const page = document.createElement('div')
  const choices = ['上海', '上饶', '北京'].map((label) => ({ value: '1', label }))
  createApp(() => h(SelectField as Component, { choices })).mount(page)
  const input = page.querySelector('input') as HTMLInputElement
  for (const text of ['上', '', '北']) {
    input.value = text
    input.dispatchEvent(new Event('input'))
    await nextTick()
    await nextTick()
  }
  expect([...page.querySelectorAll('li')].map((choice) => choice.textContent.trim())).toEqual(['北京'])
})

test('the first letter of a word leaves the box alone, in which it may be composed', async () => {
  const page = document.createElement('div')
  const words = { clear: '', nothing: '' }
  createApp(SelectField as Component, {
    choices: [{ value: 'a', label: 'A' }],
    modelValue: 'a',
    words,
  }).mount(page)
  const input = page.querySelector('input') as HTMLInputElement
  input.value = 's'
  // Comes after the test's own write, so that only the field's are counted. Even writing the same
  // s would count: setting a box's value can break off a word that is being composed there.
  const write = vi.spyOn(input, 'value', 'set')
  input.dispatchEvent(new Event('input'))
  await nextTick()
  await nextTick()
  expect([input.value, page.querySelectorAll('li').length, write.mock.calls]).toEqual(['s', 1, []])
})

// The numbers are places in the list and serve as values. 合格 is a full name and goes before 不合格,
// which contains it. 格 is no name, so the first that contains it is taken. w1 is a whole word of
// the note "W1 b", but only the beginning of W19.
test.each([
  ['合格', 1],
  ['格', 0],
  ['w1', 2],
])('Enter takes the choice that %s names, before those that contain it', async (text, place) => {
  const all = [{ label: '不合格' }, { label: '合格', note: 'W19 a' }, { label: '格外', note: 'W1 b' }]
  const choices = all.map((choice, value) => ({ ...choice, value }))
  // Each pair says whether the field is searched and whether its choices come only after the text
  // was typed.
  for (const [isSearched, areLate] of [
    [false, false],
    [false, true],
    [true, true],
  ]) {
    const page = document.createElement('div')
    const take = vi.fn()
    const given = ref(areLate ? [] : choices)
    // As new values may be created, Enter could also take the typed text itself; the call expected
    // below rules that out.
    const props = { isSearched, isCreating: true, words: { clear: '', nothing: '' } }
    createApp(() =>
      h(SelectField as Component, { ...props, choices: given.value, 'onUpdate:modelValue': take }),
    ).mount(page)
    const input = page.querySelector('input') as HTMLInputElement
    input.value = text
    input.dispatchEvent(new Event('input'))
    await nextTick()
    given.value = choices
    await nextTick()
    input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }))
    expect(take).toHaveBeenCalledExactlyOnceWith(place)
  }
})

// 02 is in none of the labels, so it counts as the code of Medium. s is a code as well, but Small
// contains it, and 1 stands in "10 days" and "12 days".
test.each([
  ['02', '02'],
  ['s', undefined],
  ['1', undefined],
])('%s names a choice by its code where it is no part of a name', (text, meant) => {
  const names = { s: 'Small', '02': 'Medium', 1: '10 days', 2: '12 days' }
  const choices = Object.entries(names).map(([value, label]) => ({ value, label }))
  expect(choiceMeant(text, choices, false)?.value).toBe(meant)
})

// P020 fits P0201 and P0202, and in the first another digit follows its last one, so it counts as
// cut off. P030 is cut off too, but fits one choice alone. P ends before the digits, so the first
// choice is taken.
test.each([
  ['P020', undefined],
  ['020', undefined],
  ['P0301', 'P0301'],
  ['P030', 'P0301'],
  ['P', 'P0201'],
])('Enter takes no number whose end is missing, where it could be several: %s is %s', (text, meant) => {
  const choices = ['P0201', 'P0202', 'P0301'].map((label) => ({ value: label, label }))
  expect(choiceMeant(text, choices, true)?.value).toBe(meant)
})

test('Enter takes the first pattern that fits, however its name is spaced', () => {
  const choices = ['年月yyyy -MM', '短日期yyyy -MM-dd', '长日期yyyy-MM-dd HH:mm'].map((label) => ({
    value: label,
    label,
  }))
  // Blanks around the hyphen don't count, so yyyy-MM fits all three, yyyy-MM-dd the last two and
  // the longest text only the last. The first that fits each is therefore the choices in their
  // order.
  const meant = ['yyyy-MM', 'yyyy-MM-dd', 'yyyy-MM-dd HH'].map((text) => choiceMeant(text, choices, true))
  expect(meant).toEqual(choices)
})

// A row gives extra props, the texts typed in turn, how the field is left and the value after
// that. Without a modelValue of its own, a row starts with a.
test.each<[string, object, string[], string, unknown]>([
  ['deleted', {}, [''], 'Tab', ''],
  ['deleted', {}, [''], 'a click elsewhere', ''],
  ['deleted, which Escape takes back', {}, [''], 'Escape', 'a'],
  ['only looked at', {}, [], 'Tab', 'a'],
  ['only looked at', { isMultiple: true, modelValue: ['a', 'b'] }, [], 'Enter', ['a', 'b']],
  ['joined by the first that is found', { isMultiple: true, modelValue: ['a'] }, ['b'], 'Enter', ['a', 'b']],
  ['replaced by what nothing is found for', {}, ['x'], 'Tab', 'a, for x is no choice'],
  ['replaced by a name in full', {}, ['b'], 'Tab', 'b'],
  ['replaced by a name in full', {}, ['B'], 'a click elsewhere', 'b'],
  ['replaced by a name in full, which Escape takes back', {}, ['B'], 'Escape', 'a'],
  ['replaced by a name that two values have', {}, ['C'], 'Tab', 'a, for C is no choice'],
  ['replaced by a new one', { isCreating: true }, ['x'], 'Tab', 'x'],
  ['joined by another', { isMultiple: true, modelValue: ['a'] }, ['B'], 'Tab', ['a', 'b']],
  ['deleted where it is needed', { isNeeded: true }, [''], 'Tab', 'a'],
  ['deleted where others are looked up', { isSearched: true }, [''], 'Tab', ''],
  ['replaced by what is still looked up', { isSearched: true, isSearching: true }, ['x'], 'Tab', 'a'],
  ['deleted, and others stay', { isMultiple: true, modelValue: ['a', 'b'] }, [''], 'Tab', ['a']],
  [
    'one of several, and a search is given up',
    { isMultiple: true, modelValue: ['a'] },
    ['x', ''],
    'Tab',
    ['a'],
  ],
])('a value is %s: %j, typing %j and leaving with %s', async (_case, props, typed, how, left) => {
  const page = document.createElement('div')
  const value = ref<unknown>((props as { modelValue?: unknown }).modelValue ?? 'a')
  createApp(() =>
    h(SelectField as Component, {
      choices: ['a', 'b', 'c', 'd'].map((value) => ({ value, label: value.toUpperCase().replace('D', 'C') })),
      words: { clear: '', nothing: '' },
      // Writes the refused text into the value, so that one comparison shows both what is left and
      // what was reported. The values c and d share the label C, which therefore names neither.
      onMistyped: (text: string) => (value.value = `${String(value.value)}, for ${text} is no choice`),
      ...props,
      modelValue: value.value,
      'onUpdate:modelValue': (picked: unknown) => (value.value = picked),
    }),
  ).mount(page)
  const input = page.querySelector('input') as HTMLInputElement
  input.click()
  await nextTick()
  for (const text of typed) {
    input.value = text
    input.dispatchEvent(new Event('input'))
    await nextTick()
    await nextTick()
  }
  if (how !== 'a click elsewhere') {
    input.dispatchEvent(new KeyboardEvent('keydown', { key: how, bubbles: true }))
    await nextTick()
  }
  // Follows the keys as well, so leaving must not bring back what Escape has just undone. Without
  // a relatedTarget the keyboard counts as gone from the whole field.
  input.dispatchEvent(new FocusEvent('focusout', { bubbles: true }))
  expect(value.value).toEqual(left)
})
