// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { keepSecondClicks } from './second-click'

/** A button on the page, two and a choice in a dialog, and a button in one that lies over both. */
function draw(): Record<string, HTMLElement> {
  const button = () => document.createElement('button')
  const [list, first, next, opened] = [button(), button(), button(), button()]
  const choice = document.createElement('li')
  const [dialog, later] = [document.createElement('div'), document.createElement('div')]
  for (const layer of [dialog, later]) layer.role = 'dialog'
  dialog.append(first, next, choice)
  later.append(opened)
  document.body.replaceChildren(list, dialog, later)
  return { list, first, next, choice, opened }
}

// Once for all the tests: the listeners stay on the window, and the last presses carry over from
// test to test. Each test therefore opens with a press whose `detail` is 1, which can't be a stray
// one.
keepSecondClicks()

test.each([
  ['mouse', 'first', 'first', true],
  ['mouse', 'first', 'next', false],
  ['touch', 'first', 'next', false],
  ['touch', 'first', 'choice', true],
  ['touch', 'next', 'next', true],
  ['touch', 'first', 'list', false],
  ['touch', 'list', 'opened', false],
  ['touch', 'first', 'opened', false],
])(
  'after a %s has pressed "%s" away, "%s" in its place hears the second click: %s',
  (pointerType, from, to, hears) => {
    const buttons = draw()
    const heard = vi.fn()
    document.body.onclick = heard
    // No press has coordinates, so the second falls on the spot of the first, within the 20 pixels
    // of `isElsewhere`. `detail` is the count of clicks that a browser would give.
    const press = (name: string, detail: number) => {
      for (const type of ['pointerdown', 'mousedown', 'mouseup', 'click'])
        buttons[name]?.dispatchEvent(
          new PointerEvent(type, { pointerType, detail, bubbles: true, cancelable: true }),
        )
    }
    press(from, 1)
    if (from !== to) buttons[from]?.remove()
    press(to, 2)
    expect(heard).toHaveBeenCalledTimes(hears ? 2 : 1)
  },
)

test('where a press hears no `mousedown`, no earlier one makes its click a second one', () => {
  const { first, next, list } = draw()
  const heard = vi.fn()
  document.body.onclick = heard
  const press = (button: HTMLElement | undefined, detail: number, ...types: string[]) => {
    for (const type of types) button?.dispatchEvent(new PointerEvent(type, { detail, bubbles: true }))
  }
  press(first, 1, 'pointerdown', 'mousedown', 'click')
  first?.remove()
  press(next, 2, 'pointerdown', 'mousedown', 'click')
  // The press before has left `isStray` set. With no `mousedown` here, the `pointerdown` alone
  // must lift it, or this click would be lost and one heard instead of two.
  press(list, 1, 'pointerdown', 'click')
  expect(heard).toHaveBeenCalledTimes(2)
})

test('who presses a button again that a mask had covered has pressed it once', () => {
  const { first, next } = draw()
  const mask = document.body.appendChild(document.createElement('div'))
  mask.className = 'page-mask'
  const heard = vi.fn()
  document.body.onclick = heard
  const press = (element: HTMLElement | undefined, detail: number, clientX: number) => {
    for (const type of ['pointerdown', 'mousedown', 'click'])
      element?.dispatchEvent(new PointerEvent(type, { detail, clientX, bubbles: true }))
  }
  press(first, 1, 100)
  press(mask, 1, 300)
  // The mask took the press at 300, so this one is measured against that of `first` at 100: 200
  // pixels are too far for a double tap. Against the mask's it would be 0, and the click would be
  // swallowed.
  press(next, 2, 300)
  expect(heard).toHaveBeenCalledTimes(3)
})
