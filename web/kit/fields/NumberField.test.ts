// @vitest-environment happy-dom
import { createApp, defineComponent, h, nextTick, reactive, type Component } from 'vue'
import { expect, test } from 'vitest'
import NumberField from './NumberField.vue'

/**
 * Mounts the field with an owner that starts at 50, notes in `told` whatever it hears and gives it
 * back as the value. `type` with `ends` false leaves out the `change` event, as when somebody is
 * still typing.
 */
function draw(given: Record<string, unknown>) {
  const state = reactive({ value: 50 as number | undefined })
  const told: unknown[] = []
  const change = (value: number | undefined) => void told.push((state.value = value))
  const page = document.createElement('div')
  const owner = defineComponent(
    () => () => h(NumberField as Component, { ...given, value: state.value, onChange: change }),
  )
  createApp(owner).mount(page)
  const box = page.querySelector('input') as HTMLInputElement
  async function type(text: string, ends = true): Promise<void> {
    box.value = text
    box.dispatchEvent(new InputEvent('input'))
    if (ends) box.dispatchEvent(new Event('change'))
    await nextTick()
  }
  return { box, page, told, type }
}

// Full-width digits and signs are read like plain ones: 60。6 is 60.6 and rounds to 61 without
// decimals. 1,050 is cut to the maximum of 100 and 5 raised to the minimum of 40. What can't be
// read tells nothing and brings back 50, while an emptied box tells `undefined`.
test.each([
  ['６０', [60], '60'],
  ['1,050', [100], '100'],
  ['60。6', [61], '61'],
  ['5', [40], '40'],
  ['abc', [], '50'],
  ['100%', [], '50'],
  ['', [undefined], ''],
])('%j is read as %j', async (text, expected, shown) => {
  const { box, told, type } = draw({ min: 40, max: 100, digits: 0 })
  await type(text)
  expect([told, box.value]).toEqual([expected, shown])
})

test('an owner that follows hears of no number on its way into the bounds', async () => {
  const { box, told, type } = draw({ min: 40, isFollowed: true })
  for (const text of ['7', '70', '70.']) await type(text, false)
  // 7 lies below 40 and isn't told; 70 is. "70." is the same number, so it isn't told again, and
  // the box keeps the dot for decimals to come.
  expect([told, box.value]).toEqual([[70], '70.'])
  await type('70%')
  // The owner has followed to 70 already, so an unreadable end must tell it the 50 from before the
  // typing.
  expect([told, box.value]).toEqual([[70, 50], '50'])
})

// Three steps of 0.1 from 50 must be exactly 50.3, with no remainder of binary fractions. Without
// buttons nothing is told, so the last entry is `undefined`.
test.each([
  [true, 50.3],
  [false, undefined],
])('with buttons (%s) an arrow key steps', async (hasButtons, told) => {
  const { box, told: heard } = draw({ hasButtons, step: 0.1 })
  for (let time = 0; time < 3; time++) {
    box.dispatchEvent(new KeyboardEvent('keydown', { key: 'ArrowUp' }))
    // The next step counts from the value that the owner has handed back.
    await nextTick()
  }
  expect(heard.at(-1)).toBe(told)
})
