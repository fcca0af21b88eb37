// @vitest-environment happy-dom
import { createApp, defineComponent, h, nextTick, ref } from 'vue'
import { expect, test } from 'vitest'
import { useTyping } from './use-typing'

/**
 * What a browser puts into the box one after the other. Stars mark what is still being composed, and after an equals sign
 * a script writes the record.
 */
test.each([
  ['a word deleted and written again', '松澜公司', ['松澜', '松澜g*', '松澜公司*'], '松澜公司'],
  ['a word given up that took the place of a new one', '松澜', ['松澜公司', '松澜s*', '松澜*'], '松澜'],
  ['a word deleted letter by letter, as phones do it', '松澜', ['松*', '*'], ''],
  ['a word given up while a look-up has come', '方晓彤', ['方晓彤w*', '=侯小雨', '方晓彤*'], '侯小雨'],
  ['an accent written again', 'José', ['Jos', 'Jos´*', 'José*'], 'José'],
])('%s', async (_, before, steps, after) => {
  const record = ref(before)
  const Field = defineComponent(() => {
    // `write` lets the record follow the keys, so the last column holds for the box and the record
    // alike.
    const { shown, listeners } = useTyping({
      text: () => record.value,
      write: (typed) => (record.value = typed),
      take: (typed) => (record.value = typed),
    })
    return () =>
      h('input', { value: shown(), onInput: listeners.input, onCompositionend: listeners.compositionend })
  })
  const page = document.createElement('div')
  createApp(Field).mount(page)
  const box = page.querySelector('input') as HTMLInputElement
  for (const step of steps) {
    // The box goes on showing `方晓彤w` while the record already has `侯小雨`. Once the word is given
    // up, the record shows through, and not the name from before.
    if (step.startsWith('=')) record.value = step.slice(1)
    else {
      // The value comes first, because the listener reads it from the box and not from the event.
      box.value = step.replace('*', '')
      box.dispatchEvent(new InputEvent('input', { isComposing: step.endsWith('*') }))
    }
    await nextTick()
  }
  // A plain event has no `data`: the word counts as given up if the box holds the text from before
  // it, and is written otherwise.
  box.dispatchEvent(new Event('compositionend'))
  await nextTick()
  expect([box.value, record.value]).toEqual([after, after])
})
