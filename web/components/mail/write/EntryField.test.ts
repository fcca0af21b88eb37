// @vitest-environment happy-dom
import '@/lib/test-page'
import { createApp, h, nextTick, reactive, ref, type Component } from 'vue'
import { expect, test } from 'vitest'
import { meantBy, suggestPerson } from './entries'
import EntryField from './EntryField.vue'

/**
 * The first two share a name, so 李 matches two people while 王 and 奥斯 match one each. An entry
 * shows the code in brackets, as in [c]王芳, which tells the two apart.
 */
const people = [
  { code: 'a', name: '李伟' },
  { code: 'b', name: '李伟' },
  { code: 'c', name: '王芳' },
  { code: 'd', name: '奥斯卡' },
].map(suggestPerson)

/** What people do in the field: a key, or a text that is typed letter by letter, composed or pasted. */
type Step =
  'Enter' | 'Escape' | 'Backspace' | 'ArrowDown' | { type: string } | { compose: string } | { paste: string }

/**
 * Plays one step and waits for a tick after each event, so that the field has rendered the new
 * text before the next step reads `input.value`.
 */
async function play(input: HTMLInputElement, step: Step): Promise<void> {
  const send = async (event: Event) => {
    input.dispatchEvent(event)
    await nextTick()
  }
  // The value has to be set before the event goes out, since a dispatched event does not edit the
  // input. `data` and `isComposing` are put on a plain event.
  const change = (value: string, more: InputEventInit) => {
    input.value = value
    return send(Object.assign(new Event('input'), more))
  }
  if (typeof step === 'string') {
    await send(new KeyboardEvent('keydown', { key: step, bubbles: true }))
    // The key press alone deletes nothing here, so the shortened text follows as an input event of
    // its own: z,王芳x becomes z,王芳.
    if (step === 'Backspace') await change(input.value.slice(0, -1), { data: null })
  } else if ('type' in step) for (const data of step.type) await change(input.value + data, { data })
  else if ('paste' in step) await change(input.value + step.paste, { data: step.paste })
  else {
    // Kept from before the composition, because each intermediate text replaces the one before it:
    // the field holds x, first and then 奥斯, not both.
    const { value } = input
    // Half a word may hold anything.
    for (const data of ['x,', step.compose]) await change(value + data, { data, isComposing: true })
    await send(Object.assign(new Event('compositionend'), { data: step.compose }))
  }
}

// Each case gives the steps and what must be left after them. What a case leaves out is expected
// to be empty or zero: no entries, no names on offer, no `take` event.
test.each<
  [
    string,
    (Step | 'loading' | 'loaded')[],
    { entries?: string[]; typed: string; offered?: number; ended?: number },
  ]
>([
  ['Enter takes who is offered', [{ type: '王' }, 'Enter'], { entries: ['[c]王芳'], typed: '' }],
  ['also for a composed name', [{ compose: '奥斯' }, 'Enter'], { entries: ['[d]奥斯卡'], typed: '' }],
  ['but nobody of two', [{ compose: '李' }, 'Enter'], { typed: '李', offered: 2, ended: 1 }],
  ['unless one was gone to', [{ type: '李' }, 'ArrowDown', 'Enter'], { entries: ['[a]李伟'], typed: '' }],
  [
    'after the names before it',
    [{ paste: '李四、王' }, 'Enter'],
    { entries: ['[c]王芳'], typed: '李四', ended: 1 },
  ],
  [
    'but not before one that was gone to',
    [{ paste: '李四、李' }, 'ArrowDown', 'Enter'],
    { entries: ['[a]李伟'], typed: '李四' },
  ],
  ['nor for a name before', [{ paste: '王, 李四' }, 'Enter'], { typed: '王, 李四', offered: 1, ended: 2 }],
  ['Escape gives up whom it was for', [{ paste: '李四、王' }, 'Escape'], { typed: '李四' }],
  ['a comma ends a name', [{ type: 'z,王' }], { typed: 'z,王', offered: 1, ended: 1 }],
  ['a composed one, too', [{ compose: '王，' }], { typed: '王，', offered: 1, ended: 1 }],
  ['deleting ends none', [{ type: 'z,王芳x' }, 'Backspace'], { typed: 'z,王芳', offered: 1, ended: 1 }],
  ['nor a comma in a name', [{ type: 'z,"Li, An' }], { typed: 'z,"Li, An', ended: 1 }],
  [
    'Enter waits for those who are still to come',
    ['loading', { type: '王' }, 'Enter', 'loaded'],
    { entries: ['[c]王芳'], typed: '', ended: 1 },
  ],
])('%s', async (_, steps, { entries = [], typed, offered = 0, ended = 0 }) => {
  // Stands in for the parent that owns both models. The field's updates come back to it as props,
  // as they would on a page.
  const state = reactive({ entries: [] as readonly string[], typed: '' })
  const isLoading = ref(false)
  let takes = 0
  const place = document.createElement('div')
  const app = createApp(() =>
    h(EntryField as Component, {
      name: '收件人',
      modelValue: state.entries,
      'onUpdate:modelValue': (chosen: string[]) => (state.entries = chosen),
      typed: state.typed,
      'onUpdate:typed': (text: string) => (state.typed = text),
      onTake: () => takes++,
      accepts: () => false,
      isLoading: isLoading.value,
      // Nobody can be suggested until the list has come. The flag is read at each call, so the
      // same text finds people once loading is over.
      suggest: (text: string) => meantBy(text, isLoading.value ? [] : people),
    }),
  )
  app.mount(place)
  const input = place.querySelector('input')
  for (const step of steps) {
    if (step === 'loading' || step === 'loaded') isLoading.value = step === 'loading'
    else if (input) await play(input, step)
    await nextTick()
  }
  // `ended` counts the `take` events, whether or not they led to an entry.
  expect({ ...state, takes }).toEqual({ entries, typed, takes: ended })
  expect(place.querySelectorAll('li')).toHaveLength(offered)
  app.unmount()
})
