// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { dragWidth } from './drag-width'

// The move asks for 100 + 60 - 100 = 60. A header that is 80 wide at the drop has given way, so 60
// is told; one still at 100 puts back 90.
test.each([
  ['that gets narrower is stored', 80, [[60]], 60],
  ['that its figures keep as wide as it was stays as it was set', 100, [], 90],
])('a column %s', (_, after, told, width) => {
  const head = document.createElement('th')
  const edge = head.appendChild(document.createElement('span'))
  document.body.append(head)
  edge.setPointerCapture = () => undefined
  const seen = vi.spyOn(head, 'offsetWidth', 'get').mockReturnValue(100)
  const column = { width: 90 }
  const done = vi.fn()
  edge.onpointerdown = (event) => dragWidth(event, column, 100, done)
  edge.dispatchEvent(new PointerEvent('pointerdown', { clientX: 100 }))
  window.dispatchEvent(new PointerEvent('pointermove', { clientX: 60, buttons: 1 }))
  // The header's width is read at the press and again at the drop, so it has to change in between.
  seen.mockReturnValue(after)
  window.dispatchEvent(new PointerEvent('pointerup', { clientX: 60 }))
  expect([done.mock.calls, column.width]).toEqual([told, width])
})
