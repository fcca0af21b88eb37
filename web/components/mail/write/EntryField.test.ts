// @vitest-environment happy-dom
import '@/lib/test-page'
import { createApp, h, nextTick, reactive, type Component } from 'vue'
import { expect, test } from 'vitest'
import { meantBy, suggestPerson } from './entries'
import EntryField from './EntryField.vue'

const people = [
  { code: 'a', name: '李伟' },
  { code: 'b', name: '李伟' },
  { code: 'c', name: '王芳' },
].map(suggestPerson)

test.each([
  ['王', ['[c]王芳'], 0],
  ['李伟', [], 2],
  ['李', [], 2],
  ['王, 李四', [], 1],
])(
  'Enter behind "%s" takes whom the list offers for the last name, but nobody of several with one name',
  async (text, taken, offered) => {
    const state = reactive({ entries: [] as readonly string[], typed: '' })
    const place = document.createElement('div')
    const app = createApp(() =>
      h(EntryField as Component, {
        name: '收件人',
        modelValue: state.entries,
        'onUpdate:modelValue': (entries: string[]) => (state.entries = entries),
        typed: state.typed,
        'onUpdate:typed': (typed: string) => (state.typed = typed),
        accepts: () => false,
        suggest: (typed: string) => meantBy(typed, people),
      }),
    )
    app.mount(place)
    const input = place.querySelector('input')
    if (input) input.value = text
    input?.dispatchEvent(new InputEvent('input'))
    await nextTick()
    input?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }))
    await nextTick()
    expect(state).toEqual({ entries: taken, typed: taken.length ? '' : text })
    expect(place.querySelectorAll('li')).toHaveLength(offered)
    app.unmount()
  },
)
