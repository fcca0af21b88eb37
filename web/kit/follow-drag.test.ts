// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import { followDrag } from './follow-drag'

/**
 * It bubbles from the button to the window, whose capturing listener comes first: Escape is
 * stopped there, and the button tells no `key`.
 */
const key = (name: string) => new KeyboardEvent('keydown', { key: name, bubbles: true, cancelable: true })

test.each([
  [key('a'), ['key', 'moved', 'dropped', 'clicked', 'clicked']],
  [key('Escape'), ['given up', 'clicked']],
  [new Event('pointercancel'), ['given up', 'clicked']],
  [new Event('blur'), ['given up', 'clicked']],
])('a drag is moved, let go and clicked after %o', (met, expected) => {
  const button = document.createElement('button')
  document.body.replaceChildren(button)
  const told: string[] = []
  // Pressed at 0, while the moves come at 9: more than the 4 pixels that still pass for a click.
  const press = new PointerEvent('pointerdown')
  followDrag(press, {
    move: () => told.push('moved'),
    drop: () => told.push('dropped'),
    giveUp: () => told.push('given up'),
  })
  button.onkeydown = () => told.push('key')
  button.onclick = () => told.push('clicked')
  const act = (type: string) =>
    button.dispatchEvent(new PointerEvent(type, { bubbles: true, buttons: 1, detail: 1, clientX: 9 }))
  act('pointermove')
  // The drag is under way now; what its first move told is no part of the rows.
  told.length = 0
  ;(met.bubbles ? button : window).dispatchEvent(met)
  // After giving up, the first click is swallowed, until the second `pointerdown` lets clicks
  // through again.
  for (const type of ['pointermove', 'pointerup', 'click', 'pointerdown', 'click']) act(type)
  expect(told).toEqual(expected)
})
